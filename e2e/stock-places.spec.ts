import { expect, test } from './application'
import { colleagueOf, confirmOperation, openStock, repeat } from './stockDesk'
import { inStock, plainProducts, toastWith } from './till'

test.use({ serverOptions: { products: 60, orders: 20 } })

const STORAGE = '/api/v1/desktop/stock-operations/storage'

test('a wholesale warehouse is opened, filled from another one, and keeps its own log', async ({ page, server }) => {
  test.slow()
  const [product] = plainProducts(server)
  if (!product) throw new Error('nothing in stock')
  const stock = await openStock(page)
  const { frame } = stock
  await frame.getByRole('radio', { name: 'مخازن الجملة' }).click()

  await frame.getByRole('button', { name: 'إضافة مخزن' }).click()
  const warehouse = page.getByRole('dialog', { name: 'إضافة مخزن' })
  await warehouse.getByLabel('اسم المخزن').fill('مخزن الدورة')
  await warehouse.getByLabel('رمز المخزن').fill('WH-9')
  await confirmOperation(warehouse, 'تأكيد وحفظ')
  await expect(warehouse).toBeHidden()

  // Below its minimum, the option is proposed for order.
  await stock.act(await stock.find(product.sku), 'حد إعادة الطلب')
  const rule = page.getByRole('dialog', { name: 'حد إعادة الطلب' })
  await rule.getByRole('textbox', { name: 'حد إعادة الطلب' }).fill('5000')
  await confirmOperation(rule, 'تأكيد وحفظ')
  await expect(rule.getByRole('alert')).toContainText('لا يقل عن حد إعادة الطلب')
  await rule.getByRole('textbox', { name: 'الرصيد المستهدف' }).fill('6000')
  // Somebody else was faster: refused once, and then sent for the rule as it is by now.
  const colleague = colleagueOf(server)
  const { locations } = await colleague.read('/meta?kind=warehouse')
  const { items } = await colleague.read(`/stocks?kind=warehouse&location=${locations[0].key}&q=${product.sku}`)
  const { location_key, product_id, variant_name, rule_version } = items[0]
  const changed = { location_key, product_id, variant_name, rule_version, minimum: 3, target: 8 }
  await colleague.send('/warehouse/rules', { reason: 'من الهاتف', ...changed })
  await rule.getByRole('button', { name: 'تأكيد وحفظ' }).click()
  await expect(rule.getByText('المحفوظ الآن 8')).toBeVisible()
  await rule.getByRole('button', { name: 'تأكيد وحفظ' }).click()
  await expect(rule).toBeHidden()
  await stock.section('إعادة الطلب')
  await expect(frame.getByRole('row').filter({ hasText: product.sku })).toContainText('5,000')

  await frame.getByRole('button', { name: 'تحويل جديد' }).click()
  const transfer = page.getByRole('dialog', { name: 'تحويل مخزون جديد' })
  await transfer.getByLabel('إلى الموقع').selectOption({ label: 'مخزن الدورة · فرع الكرادة' })
  await transfer.getByRole('searchbox').fill(product.sku)
  await transfer.getByRole('button', { name: `إضافة ${product.name}` }).click()
  await transfer.getByRole('textbox', { name: /^الكمية/ }).fill('4')
  await confirmOperation(transfer, 'حفظ المسودة')
  for (const [button, title] of [
    ['اعتماد التحويل', 'اعتماد التحويل'],
    ['إرسال التحويل', 'إرسال التحويل'],
    ['استلام كامل', 'استلام التحويل'],
  ] as const) {
    await frame.getByRole('button', { name: button }).click()
    await confirmOperation(page.getByRole('dialog', { name: title }), 'تأكيد وحفظ')
  }
  await expect(stock.sheet).toContainText('المستلم 4')
  await stock.sheet.getByRole('button', { name: 'إغلاق التفاصيل' }).click()

  await stock.section('المواقع والمخازن')
  await frame.getByRole('button', { name: /مخزن الدورة/ }).click()
  const row = await stock.find(product.sku)
  await expect(row.getByRole('cell').nth(1)).toHaveText('4')
  await stock.act(row, 'عرض الحركة')
  const log = frame.getByRole('region', { name: 'حركة مخازن الجملة' })
  await expect(log.getByRole('row').filter({ hasText: product.name })).toContainText('+4')
})

test('inside a branch pieces change their place, and the branch keeps them all', async ({ page, server }) => {
  test.slow()
  const product = plainProducts(server).find((product) => inStock(product) > 8)
  if (!product) throw new Error('nothing in stock')
  const held = inStock(product)
  const stock = await openStock(page)
  const { frame } = stock
  await stock.section('المواقع والمخازن')

  // Refused, the form may be corrected; it is another request then.
  await frame.getByRole('button', { name: 'إضافة مخزن' }).click()
  const place = page.getByRole('dialog', { name: 'إضافة مخزن' })
  await place.getByLabel('اسم المخزن').fill('مخزن الطابق الثاني')
  await place.getByLabel('رمز المخزن').fill('S-1')
  await place.getByRole('button', { name: 'حفظ المخزن' }).click()
  await expect(place.getByRole('alert')).toContainText('رمز الموقع مستخدم في هذا الفرع.')
  await place.getByLabel('رمز المخزن').fill('S-2')
  await place.getByRole('button', { name: 'حفظ المخزن' }).click()
  await expect(toastWith(page, 'تم حفظ المخزن')).toBeVisible()
  const [refused, saved] = server
    .received(`POST ${STORAGE}/locations`)
    .map(({ body }) => body as { operation_id: string })
  expect(saved?.operation_id).not.toBe(refused?.operation_id)

  // Changed by two at once, a place keeps what each of them has changed.
  await frame.getByRole('tab', { name: 'إدارة المواقع' }).click()
  await frame.getByRole('button', { name: 'تعديل المخزن المخزن الخلفي' }).click()
  const edited = page.getByRole('dialog', { name: 'تعديل المخزن' })
  await edited.getByLabel('رمز المخزن').fill('B-2')
  const colleague = colleagueOf(server)
  const { places } = await colleague.read('/storage/meta')
  const { id, ...back } = places.find(({ code }: { code: string }) => code === 'B-1')
  await colleague.send(`/storage/locations/${id}`, { ...back, name: 'مخزن الباحة' })
  await edited.getByRole('button', { name: 'حفظ المخزن' }).click()
  await expect(edited.getByLabel('اسم المخزن')).toHaveValue('مخزن الباحة')
  await edited.getByRole('button', { name: 'حفظ المخزن' }).click()
  await expect(frame.getByRole('listitem').filter({ hasText: 'مخزن الباحة' })).toContainText('B-2')
  await frame.getByRole('tab', { name: 'الأرصدة' }).click()

  await stock.act(await stock.find(product.sku), 'نقل')
  const transfer = page.getByRole('dialog', { name: 'تحويل داخلي جديد' })
  await transfer.getByLabel('المخزن المقصود').selectOption({ label: 'مخزن الطابق الثاني' })
  await transfer.getByRole('textbox', { name: 'كمية القطع' }).fill('2')
  server.next(`POST ${STORAGE}/transfers`, { after: 'drop' })
  await confirmOperation(transfer, 'حفظ المسودة')
  await repeat(page)
  await expect(transfer).toBeHidden()
  await expect(frame.getByRole('region', { name: 'تحويلات مخازن الفرع' }).getByText(/^ST-/)).toHaveCount(1)

  // The same step once more, not a second one.
  await stock.sheet.getByRole('button', { name: 'إرسال القطع' }).click()
  server.next(`POST ${STORAGE}/transfers/1/send`, { after: 'drop' })
  await page.getByRole('button', { name: 'تأكيد العملية' }).click()
  await repeat(page)
  await stock.sheet.getByRole('button', { name: 'استلام القطع' }).click()
  await page.getByRole('button', { name: 'تأكيد العملية' }).click()
  await expect(stock.sheet).toContainText('مستلم')
  await stock.sheet.getByRole('button', { name: 'إغلاق التفاصيل' }).click()

  await frame.getByLabel('المخزن الفرعي').selectOption({ label: 'فرع الكرادة · مخزن الطابق الثاني' })
  await frame.getByRole('tab', { name: 'الأرصدة' }).click()
  const row = frame.getByRole('row').filter({ hasText: product.sku })
  await expect(row.getByRole('cell').nth(1)).toHaveText('2')
  expect(inStock(product)).toBe(held)
})
