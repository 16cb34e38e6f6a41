import { openWindow, test } from './application'
import { scan } from './gallery'
const out = '/tmp/pos'
test.use({ serverOptions: { products: 100_000, orders: 300 } })
test('speed', async ({ page, server }) => {
  test.setTimeout(400_000)
  const frame = await openWindow(page, 'نقطة البيع', 'نقطة البيع')
  await page.waitForTimeout(6000)
  const rows = server.company.products.rows.filter((p) => p.active && !p.options[0]?.name)
  const picks = [5, 20_000, 40_000, 49_000, 30_000, 10_000, 45_000, 33_000, 27_000, 12_000].map((n) => rows[n]!).filter(Boolean)
  await page.evaluate(() => {
    const w = window as any
    w.times = []
    const bridge = (globalThis as any).kestavDesktop
    window.addEventListener('keydown', (e) => { if (e.key === 'Enter') { w.enter = performance.now(); w.done = 0 } }, true)
    new MutationObserver(() => {
      const n = document.querySelectorAll('.k-cart tbody tr').length
      if (n > (w.n ?? 0)) { w.n = n; const t = performance.now() - w.enter; requestAnimationFrame(() => w.times.push([Math.round(t), Math.round(performance.now() - w.enter)])) }
    }).observe(document.body, { childList: true, subtree: true })
  })
  for (const p of picks) { await scan(page, p.barcode); await page.waitForTimeout(1500) }
  const times = await page.evaluate(() => (window as any).times)
  // The same request, alone, through the same bridge.
  const bare = await page.evaluate(async (codes) => {
    const out = []
    for (const search of codes) {
      const at = performance.now()
      await (globalThis as any).kestavDesktop.kestav.request({ method: 'GET', path: '/pos/api/products', query: { page: 1, page_size: 2, search } })
      out.push(Math.round(performance.now() - at))
      await new Promise((r) => setTimeout(r, 500))
    }
    return out
  }, rows.filter((_, i) => i % 5000 === 77).map((p) => p.barcode).slice(0, 10))
  console.log('SCAN→row [dom, frame]', JSON.stringify(times), 'bare', JSON.stringify(bare), 'products', rows.length)
  await scan(page, rows[7]!.barcode)
  await frame.locator('.k-cart tbody tr').nth(picks.length).waitFor()
  await page.evaluate(() => { for (const a of document.getAnimations()) if ((a.effect as any)?.target?.className === 'flash') { a.pause(); a.currentTime = 80 } })
  await page.screenshot({ path: `${out}/flash.png` })
})
