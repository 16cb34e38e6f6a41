// Whether long lists stay as fast as short ones: node scripts/bench.mjs lists
// The pages of each list are turned and a text is searched, in a small and in a large company. Only the page's own work
// counts: the development server's time grows with the company.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { hrOf } from '../dev/server/hr/records'
import { createDevServer, type DevServer } from '../dev/server/server'
import { allPrepared, buildApplication, openSignedIn } from './signedIn'

const TURNS = 6

type Size = { products: number; orders: number; people: number; expenses: number }
const SMALL: Size = { products: 500, orders: 500, people: 100, expenses: 500 }
const LARGE: Size = { products: 100_000, orders: 50_000, people: 2_000, expenses: 50_000 }

const LISTS = ['الطلبات', 'المنتجات', 'المصاريف', 'الموظفون']
/** Stands in enough names for more than a page everywhere. */
const SEARCH = 'ال'

/** Adds copies until there are so many. */
function fill<Row extends { id: number }>(table: { rows: Row[]; add(row: Omit<Row, 'id'>): Row }, count: number) {
  const models = [...table.rows]
  for (let at = 0; table.rows.length < count; at++) {
    const { id, ...fields } = structuredClone(models[at % models.length] as Row)
    table.add(fields)
  }
}

async function startServer({ people, expenses, ...size }: Size): Promise<DevServer> {
  const server = await createDevServer(size)
  fill(server.company.people, people)
  const { files } = hrOf(server.company)
  const [file] = files.values()
  for (const { id } of server.company.people.rows) if (file && !files.has(id)) files.set(id, file)
  fill(server.company.expenses, expenses)
  return server
}

/** How long the page's thread worked from the action until the list stood still again, in milliseconds. */
async function workOf(page: Page, action: () => Promise<void>): Promise<number> {
  const client = await page.context().newCDPSession(page)
  await client.send('Performance.enable')
  const worked = async () => {
    const { metrics } = await client.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1_000
  }
  const before = await worked()
  await action()
  await wait(1_500)
  await page.locator('[data-state="open"] [aria-busy="true"]').waitFor({ state: 'detached' })
  const after = await worked()
  await client.detach()
  return after - before
}

async function measure(size: Size): Promise<number[][]> {
  const server = await startServer(size)
  const { page, close } = await openSignedIn(server)
  try {
    await allPrepared(page)
    const found: number[][] = []
    for (const name of LISTS) {
      await page.keyboard.press('Control+k')
      await page.getByRole('combobox', { name: 'بحث', exact: true }).fill(name)
      await page.getByRole('option', { name }).first().click()
      const frame = page.locator('[data-state="open"]')
      await frame.getByRole('row').nth(1).waitFor()
      const turns = ['الصفحة التالية', 'الصفحة السابقة'].map((label) => frame.getByRole('button', { name: label }))
      const turned = await workOf(page, async () => {
        for (let turn = 0; turn < TURNS; turn++) {
          await turns[turn % 2]?.click()
          await wait(1_000)
        }
      })
      const searched = await workOf(page, () => frame.getByRole('searchbox').first().pressSequentially(SEARCH))
      found.push([turned / TURNS, searched])
    }
    return found
  } finally {
    await close()
  }
}

buildApplication()
const [small, large] = [await measure(SMALL), await measure(LARGE)]
const compare = (one = 0, other = 0) => `${one.toFixed()} and ${other.toFixed()} ms (${(other / one).toFixed(2)})`
console.log("the page's work in a small and in a large company:")
for (const [place, name] of LISTS.entries()) {
  const [[turn, search], [turnOfMany, searchOfMany]] = [small[place] ?? [], large[place] ?? []]
  console.log(`${name}: a page ${compare(turn, turnOfMany)}, a search ${compare(search, searchOfMany)}`)
}
