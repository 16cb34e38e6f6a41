import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { Product } from '../dev/server/company/records'
import type { DevServer } from '../dev/server/server'
import { sessionOf } from '../dev/server/shell/auth'
import { auditBase, auditContext } from '../shared/auditRequests'
import { SAME_CODE_MS } from '../src/windows/inventory/audit/countEntry'
import { expect, openWindow } from './application'
import { scan } from './gallery'

/** The stocktaking tab, as the people between the shelves use it. */
export async function openStocktaking(page: Page) {
  const frame = await openWindow(page, 'المنتجات', 'المنتجات')
  await frame.getByRole('tab', { name: 'جرد المخزون' }).click()
  const button = (name: string | RegExp) => frame.getByRole('button', { name })
  const tile = ({ name }: Product) =>
    frame.getByRole('region', { name: 'قائمة المنتجات المجردة' }).getByRole('listitem').filter({ hasText: name })
  const search = frame.getByLabel('بحث أصناف الجرد')
  const count = frame.getByLabel('العدد الفعلي')
  let lastCode = ''
  return {
    frame,
    button,
    tile,
    search,
    count,
    /** Scans as somebody who waits for his turn: a code that comes while something is under way is refused. */
    async scan(code: string) {
      // Offered once it is known that this user may count.
      await expect(button('تنزيل هذا الموقع للعد بدون إنترنت')).toBeVisible()
      await expect(search).toBeEnabled()
      // Sooner, it would count as the reader's own repetition.
      if (code === lastCode) await pause(SAME_CODE_MS)
      lastCode = code
      await scan(page, code)
    },
    async openSession(title: string) {
      await button(new RegExp(title)).click()
      await expect(frame.getByLabel('موقع العد')).toBeVisible()
    },
    async filter(label: string) {
      await frame.getByRole('region', { name: 'فلاتر الجرد' }).getByRole('button', { name: label }).click()
    },
    /** Fills in the open card and saves it. */
    async enter(pieces: number) {
      await expect(count).toBeFocused()
      await page.keyboard.type(String(pieces))
      await button('إضافة إلى الجرد').click()
      await expect(frame.getByText('محفوظ؛ القائمة السابقة تبقى كما هي')).toBeVisible()
    },
  }
}

/** What the server holds of the lines that somebody has counted. */
export async function countedLines({ url, signIn }: DevServer, sessionId: number) {
  const address = `${url}${auditBase}/${sessionId}/lines?counted=true&page_size=200`
  const reply = await fetch(address, { headers: { cookie: signIn() } })
  const { data } = (await reply.json()) as {
    data: { items: { product: { id: number }; counted_quantity: number }[] }
  }
  return new Map(data.items.map((line) => [line.product.id, line.counted_quantity]))
}

/** Somebody else with the same session, on a phone between the shelves. */
export function colleagueAtShelves({ url, company, signIn }: DevServer, sessionId = 1, name = 'hussein.m') {
  const user = company.userNamed(name)
  const headers = { cookie: signIn(name), 'content-type': 'application/json' }
  async function ask(path: string, init?: RequestInit) {
    const reply = await fetch(`${url}${auditBase}/${sessionId}${path}`, { headers, ...init })
    expect(reply.ok).toBe(true)
    // biome-ignore lint/suspicious/noExplicitAny: a test reads what it needs
    return ((await reply.json()) as { data: any }).data
  }
  const send = (action: string, fields: object) => {
    const audit_context = auditContext(sessionOf(company, user, user.branch_id))
    const body = { action, idempotency_key: crypto.randomUUID(), audit_context, ...fields }
    return ask('/commands', { method: 'POST', body: JSON.stringify(body) })
  }
  return {
    send,
    /** Counts so many pieces of a product. */
    async count({ barcode }: Product, quantity: number) {
      const { items } = await ask(`/lines?exact=true&q=${barcode}`)
      const { id: line_id, version } = items[0]
      const { ticket } = await send('begin_count', { line_id, version })
      await send('save_count', { line_id, version, ticket, quantity, notes: '' })
    },
    async turn(action: 'pause' | 'resume') {
      const { version } = await ask('')
      await send(action, { version })
    },
  }
}
