import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { ConnectionStore } from './connection'
import { NotificationStore, type RefreshedNotification } from './notifications'
import { SessionStore } from './session'
import { ShellPanelStore } from './shellPanels'
import { SoundSettingsStore } from './soundSettings'
import { storedSettings } from './storedSettings'
import { TimeFormatStore } from './timeFormat'
import { ToastStore, toast } from './toasts'
import { WindowStore } from './windows'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('four toasts stand at once, each for its own time', () => {
  const first = toast.info('1')
  vi.advanceTimersByTime(1_000)
  for (const text of ['2', '3', '4', '5']) toast.error(text)
  const standing = () => ToastStore.getState().toasts.map(({ message }) => message)
  expect(standing()).toEqual(['2', '3', '4', '5'])
  ToastStore.getState().dismiss(first + 2)
  vi.advanceTimersByTime(4_199)
  expect(standing()).toEqual(['2', '4', '5'])
  vi.advanceTimersByTime(1)
  expect(standing()).toEqual([])
})

test('a toast waits while the user points at it, though not for a pointer that was left there', () => {
  const id = toast.error('1')
  const { hold } = ToastStore.getState()
  const isShown = () => ToastStore.getState().toasts.length === 1
  hold(id, true)
  vi.advanceTimersByTime(15_000)
  expect(isShown()).toBe(true)
  hold(id, false)
  vi.advanceTimersByTime(4_000)
  expect(isShown()).toBe(true)
  hold(id, true)
  vi.advanceTimersByTime(20_000)
  expect(isShown()).toBe(false)
})

test('the same connection status again keeps its time', () => {
  const { setStatus } = ConnectionStore.getState()
  setStatus('unreachable')
  const { since } = ConnectionStore.getState()
  vi.advanceTimersByTime(5_000)
  setStatus('unreachable')
  expect(ConnectionStore.getState().since).toBe(since)
})

test('refreshed notifications take the place of the older ones and stay read', () => {
  const { add, replaceOperations, replaceHR, markAllRead } = NotificationStore.getState()
  const titles = () => NotificationStore.getState().items.map(({ title }) => title)
  const item = (title: string, group: 'operations' | 'hr', key?: string): RefreshedNotification => ({
    title,
    group,
    key,
    at: 5,
    tone: 'info',
    body: '',
  })
  add({ title: 'new order', group: 'operations', tone: 'info', body: '' })
  replaceHR([item('leave', 'hr', 'a'), item('unkeyed', 'hr')])
  replaceOperations([item('low stock', 'operations', 'stock')])
  markAllRead()
  const { id } = NotificationStore.getState().items[0] ?? {}
  replaceOperations([item('lower stock', 'operations', 'stock'), item('debts', 'operations', 'debts')])
  expect(titles()).toEqual(['lower stock', 'debts', 'leave', 'unkeyed', 'new order'])
  expect(NotificationStore.getState().items[0]).toMatchObject({ id, read: true, at: 5 })
  expect(NotificationStore.getState().unread).toBe(1)
  replaceOperations([])
  replaceHR([])
  expect(titles()).toEqual(['new order'])
  for (let count = 0; count < 50; count += 1) add({ title: `${count}`, tone: 'info', body: '' })
  expect(titles()).not.toContain('new order')
})

test('what a user has left to do about a sale is not told to the next one', () => {
  const { add, clearSales } = NotificationStore.getState()
  add({ title: 'unpaid', group: 'sales', orderId: 7, tone: 'warning', body: '' })
  add({ title: 'connected', tone: 'success', body: '' })
  clearSales()
  const titles = NotificationStore.getState().items.map(({ title }) => title)
  expect(titles[0]).toBe('connected')
  expect(titles).not.toContain('unpaid')
})

test('windows: only a change of the active window counts', () => {
  const { open, minimize, toggle, toggleExpanded, reset } = WindowStore.getState()
  minimize()
  open('orders')
  open('orders')
  minimize()
  expect(WindowStore.getState()).toMatchObject({ active: null, previous: 'orders', revision: 2 })
  open('pos')
  expect(WindowStore.getState().minimized).toEqual(new Set(['orders']))
  open('orders')
  toggleExpanded()
  toggle('orders')
  expect(WindowStore.getState()).toMatchObject({ active: null, previous: 'orders', revision: 5, expanded: true })
  expect(WindowStore.getState().minimized).toEqual(new Set())
  reset()
  expect(WindowStore.getState()).toMatchObject({ previous: null, revision: 0, expanded: false })
})

test('the palette and a panel are never open together', () => {
  const { togglePanel, setPaletteOpen, openOfflineSettings } = ShellPanelStore.getState()
  togglePanel('notifications')
  setPaletteOpen(true)
  expect(ShellPanelStore.getState()).toMatchObject({ panel: null, paletteOpen: true })
  openOfflineSettings()
  expect(ShellPanelStore.getState()).toMatchObject({
    panel: 'settings',
    paletteOpen: false,
    settingsTarget: 'offline',
  })
  togglePanel('settings')
  expect(ShellPanelStore.getState().panel).toBeNull()
})

test('the time format follows the session', () => {
  const session = { display_time_format: '24' } as never
  SessionStore.getState().signedIn(session)
  expect(TimeFormatStore.getState().format).toBe('24')
  SessionStore.getState().signedOut('expired')
  expect(TimeFormatStore.getState().format).toBe('12')
})

test.each([
  { stored: '{"volume":0,"typing":"no"}', settings: { volume: 0, typing: true } },
  { stored: 'null', settings: { volume: 30, typing: true } },
  { stored: 'not JSON', settings: { volume: 30, typing: true } },
])('stored settings $stored', ({ stored, settings }) => {
  vi.stubGlobal('localStorage', { getItem: () => stored })
  const fields = { volume: z.number(), typing: z.boolean() }
  expect(storedSettings('any', { volume: 30, typing: true }, fields).getState()).toMatchObject(settings)
})

test('sound settings take only well-typed values', () => {
  const { update } = SoundSettingsStore.getState()
  update({ volume: 12.6 })
  update({ volume: '80', enabled: 'no' } as never)
  expect(SoundSettingsStore.getState()).toMatchObject({ volume: 13, enabled: true })
  update({ volume: 150 })
  expect(SoundSettingsStore.getState().volume).toBe(100)
})
