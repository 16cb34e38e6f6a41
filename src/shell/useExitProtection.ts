import { type MutationCache, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import type { WindowActivity } from '../../shared/ipc'
import { desktopBridge, isDesktop } from '../api/bridge'
import { draftScopeOf } from '../api/request'
import { CartStore } from '../state/cart'
import { fieldValue } from '../ui/fieldValue'
import { PurchaseDraftStore } from '../windows/purchases/purchaseDraftStore'
import { signOutKey } from './useSignOut'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
const FIELDS = 'input:not([type="search"], [type="password"], [type="hidden"]), select, textarea'
/** Fields that hold no document data: searches, list controls, and settings that take effect at once. */
const NO_DRAFTS = '[data-nontransactional], [role="search"], search, [role="dialog"][aria-label="الإعدادات"]'

const holdsDraft = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches(FIELDS) && !target.closest(NO_DRAFTS) && draftScopeOf(target) !== null

/** Work that is no change of a field, such as the lines of a sale: its element carries this mark. */
const UNSAVED_WORK = '[data-unsaved-work]'

/** Writes that are no save: the sign-out itself, and the local assistant's settings. */
const NO_SAVES = [signOutKey, ['workspace', 'assistant-read']].map((key) => JSON.stringify(key))

const isSaving = (writes: MutationCache) =>
  writes.findAll({ status: 'pending' }).some(({ options }) => !NO_SAVES.includes(JSON.stringify(options.mutationKey)))

/** Tells the host what it can't see: whether closing the application would lose something. */
export function useExitProtection() {
  const client = useQueryClient()
  useEffect(() => {
    return isDesktop() && desktopBridge().lifecycle ? trackUnsavedWork(client.getMutationCache()) : undefined
  }, [client])
}

function trackUnsavedWork(writes: MutationCache): () => void {
  /** What each field held when the user came to it. */
  const firstValues = new Map<Field, string>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastReport = ''

  function evaluate() {
    for (const field of firstValues.keys()) if (!field.isConnected) firstValues.delete(field)
    const isChanged = [...firstValues].some(([field, value]) => fieldValue(field) !== value)
    const holdsWork = document.querySelector(UNSAVED_WORK) !== null
    const activity: WindowActivity = {
      dirty:
        isChanged || holdsWork || [CartStore, PurchaseDraftStore].some((store) => store.getState().lines.length > 0),
      saving: isSaving(writes),
    }
    const report = JSON.stringify(activity)
    if (report === lastReport) return
    lastReport = report
    desktopBridge()
      .lifecycle.activity(activity)
      .catch((error) => {
        lastReport = ''
        console.warn('[exit] protection unavailable', error)
      })
  }

  // One evaluation for a burst of changes.
  function request() {
    clearTimeout(timer)
    timer = setTimeout(evaluate)
  }

  function track({ target }: Event) {
    if (holdsDraft(target) && !firstValues.has(target)) firstValues.set(target, fieldValue(target))
  }

  function forget(event: Event) {
    const saved = (event as CustomEvent<Element | null>).detail
    // Sent from a row or toolbar, a command has the whole window for its scope: it saved none of the fields in there.
    if (saved?.matches('[data-window]')) return
    for (const field of firstValues.keys()) if (saved?.contains(field)) firstValues.delete(field)
    request()
  }

  const listeners = new AbortController()
  const { signal } = listeners
  for (const event of ['focusin', 'beforeinput']) {
    document.addEventListener(event, track, { capture: true, signal })
  }
  for (const event of ['input', 'change']) document.addEventListener(event, request, { capture: true, signal })
  document.addEventListener('kestav:form-saved', forget, { signal })
  const content = new MutationObserver(request)
  content.observe(document.body, { childList: true, subtree: true })
  const stops = [writes.subscribe(request), CartStore.subscribe(request), PurchaseDraftStore.subscribe(request)]
  request()
  return () => {
    clearTimeout(timer)
    listeners.abort()
    content.disconnect()
    for (const stop of stops) stop()
  }
}
