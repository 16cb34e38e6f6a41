/*
 * Exercises the HR client against the dev server, with one entry for each client method it covers.
 * Changes go through a single command call that takes an action, a payload and a key, and the
 * result is read back through the client's queries or from the company's own data. Records carry a
 * version that a change must quote, so the steps of a flow depend on their order. Longer flows
 * live in a table of walks, which the entry for commands runs one after another in the same world.
 */
import { expect } from 'vitest'
import { endOrder, payOrder, sell, totalOf } from '../../dev/server/company/sales'
import { addMonths, baghdadMoment, businessDate } from '../../dev/server/company/time'
import { differences } from '../../dev/server/finance/figures'
import { addDays } from '../../shared/baghdadTime'
import { type EmployeeFilters, hr } from '../../src/api/kestav/hr'
import type { Contract, World } from './world'

/**
 * Blank filters restrict nothing, so the total of this list is the number of employees the
 * signed-in user may see.
 */
const all: EmployeeFilters = {
  search: '',
  status: '',
  branch_id: '',
  department_id: '',
  page: 1,
  page_size: 100,
  sort: 'name',
}
/**
 * A new key for every call makes each one a command of its own, even when the payload is the same.
 * A test of repeated commands has to pass its key to the client itself.
 */
const send = (action: string, payload: Record<string, unknown>) => hr.command(action, payload, crypto.randomUUID())
/**
 * The date comes from the company's clock, so expectations agree with the server and not with the
 * machine's calendar.
 */
const today = ({ company }: World) => businessDate(company.now())

/**
 * The early joining date puts the months paid below wholly within the employment, so the full
 * 600,000 counts.
 */
const newEmployee = {
  name: 'سيف رعد',
  branch_id: 1,
  joined_on: '2020-01-01',
  salary: 600_000,
  salary_type: 'monthly',
  phone: '07700000001',
}
const hire = async (more: object = {}) => (await send('employee.create', { ...newEmployee, ...more })).id

/** The row of a person in a work list. */
async function rowOf(tab: Parameters<typeof hr.workspace>[0], personId: number, month?: string) {
  const { rows } = await hr.workspace(tab, { person_id: personId, month, page_size: 100 })
  const [row] = rows
  // Throwing here spares the callers a check for a missing row and names the person and the tab.
  if (!row) throw new Error(`nobody with the id ${personId} under ${tab}`)
  return row
}

export const hrContract: Contract<typeof hr> = {
  async notifications({ signIn }) {
    const { items } = await hr.notifications()
    expect(new Set(items.map((item) => item.type))).toContain('leave')
    await signIn('ali.h')
    // Someone without a say in these matters gets an empty list, not an error.
    expect(await hr.notifications()).toEqual({ total: 0, items: [] })
  },

  async export({ pages, company }) {
    await hr.export('payroll', 'xlsx', { period: 'this_month', month: '2026-01' })
    // Opened pages are collected in order, so the index follows the calls above and below.
    expect(pages[0]?.path).toBe('/hr/api/reports/payroll/xlsx?period=this_month&month=2026-01')
    await hr.export('employees', 'pdf', { period: 'this_month' })
    expect(pages[1]?.text).toContain(company.people.get(1).name)
    await hr.export('statement', 'print', { period: 'custom', person_id: 2 })
    expect(pages[2]?.text).toContain(company.people.get(2).name)
  },

  async statement(world) {
    const personId = await hire()
    const month = addMonths(today(world), 1).slice(0, 7)
    const prepared = await send('payroll.prepare', { branch_id: 1, month })
    // A decision quotes the version it was based on and raises it by one: the review takes version
    // 1, the approval version 2. Payment comes after both.
    await send('payroll.decide', { run_id: prepared.id, version: 1, status: 'reviewed' })
    await send('payroll.decide', { run_id: prepared.id, version: 2, status: 'approved' })
    const { id: item_id, net = 0 } = await rowOf('payroll', personId, month)
    await send('payroll.pay', { item_id, treasury_account_id: 4, amount: 100_000, reference: '' })
    const found = await hr.statement({ person_id: personId, page: 1 })
    // Only part of the salary is paid out, and the rest stays owed to the employee. A net of
    // 600,000 would leave a balance of 500,000.
    expect(found).toMatchObject({ balance: net - 100_000, paid: 100_000, opening: 0 })
    expect(found.rows.at(-1)?.balance).toBe(found.balance)
    // A statement that starts tomorrow has no rows of its own and carries the whole balance over
    // as its opening.
    const later = { person_id: personId, date_from: addDays(today(world), 1), page: 1 }
    expect(await hr.statement(later)).toMatchObject({ opening: found.balance, rows: [] })
  },

  async list({ company, signIn }) {
    // The user signed in at the start sees the people of branch 1 and no others.
    const inBranch = company.people.rows.filter((person) => person.branch_id === 1)
    const { rows, total } = await hr.list(all)
    expect(total).toBe(inBranch.length)
    expect(rows[0]?.salary).toBeGreaterThan(0)
    const found = await hr.list({ ...all, search: rows[3]?.code ?? '' })
    expect(found.rows.map((row) => row.id)).toEqual([rows[3]?.id])
    // Who holds only the self-service sees himself.
    await signIn('ali.h')
    expect((await hr.list(all)).rows).toMatchObject([{ name: 'علي حسن', salary: expect.any(Number) }])
  },

  async lookups() {
    const { branches, shifts, permissions, leave_types } = await hr.lookups()
    expect(branches).toEqual([{ id: 1, name: 'فرع الكرادة' }])
    expect([shifts.length, leave_types.length]).toEqual([2, 3])
    expect(permissions).toContain('hr.payroll.prepare')
  },

  async overview({ signIn }) {
    const { total } = await hr.list(all)
    const { attendance, employees } = await hr.overview()
    expect(employees).toBe(total)
    // Each employee falls under exactly one attendance state, so the counts add up to the number
    // of employees.
    expect(Object.values(attendance).reduce((sum, count) => sum + count, 0)).toBe(total)
    await signIn('ali.h')
    // Salaries are null for a user who may not see them, which keeps them apart from a sum of
    // zero.
    expect(await hr.overview()).toMatchObject({ employees: 1, salaries: null })
  },

  async details({ signIn }) {
    // The single empty object stands for exactly one asset with whatever content.
    expect(await hr.details(2)).toMatchObject({ person: { id: 2 }, leave_balances: { length: 3 }, assets: [{}] })
    await expect(hr.details(999)).rejects.toMatchObject({ kind: 'not_found' })
    await signIn('ali.h')
    // Another person's file is reported as missing, not as forbidden, so the answer doesn't give
    // away that it exists.
    await expect(hr.details(3)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async calendar(world) {
    const month = today(world).slice(0, 7)
    const { rows } = await hr.calendar(2, month)
    expect(rows[0]?.date).toBe(`${month}-01`)
    const holiday = addDays(today(world), 9)
    // Nine days ahead can fall in the next month, so the calendar is read again for the month of
    // the holiday.
    const { rows: later } = await hr.calendar(2, holiday.slice(0, 7))
    expect(later.find((day) => day.date === holiday)).toMatchObject({ state: 'holiday', holiday: 'عطلة رسمية' })
  },

  async corrections(world) {
    const person_id = await hire()
    const date = addDays(today(world), -1)
    // Baghdad is three hours ahead of UTC, so 09:00 there is sent as 06:00Z.
    const nine = new Date(baghdadMoment(date, '09:00')).toISOString()
    await send('attendance.record', { person_id, event: 'check_in', occurred_at: nine })
    // Read twice, before the correction for the id and version, and afterwards for the result.
    const recorded = async () => (await hr.workspace('attendance', { person_id, date })).rows[0]
    const day = await recorded()
    const check_in = baghdadMoment(date, '08:30')
    // The request names the version of the day it wants to correct. The empty check-out asks for
    // no time there.
    const request = { person_id, attendance_id: day?.id, attendance_version: day?.version, check_in, check_out: '' }
    const { id: correction_id } = await send('attendance.correction_request', { ...request, reason: 'نسيت' })
    expect((await hr.corrections(1)).rows[0]).toMatchObject({ id: correction_id, status: 'pending' })
    const decision = { correction_id, version: 1, status: 'approved', reason: 'صحيح' }
    await send('attendance.correction_decide', decision)
    // Approval is what writes the new time into the day, and it raises the day's version.
    expect(await recorded()).toMatchObject({ check_in: '08:30', version: 2 })
    // The quoted version is current this time. The conflict comes from the correction having been
    // decided already.
    const again = send('attendance.correction_decide', { ...decision, version: 2 })
    await expect(again).rejects.toMatchObject({ kind: 'conflict' })
  },

  async document() {
    const content = btoa('%PDF')
    const file = { filename: 'a.pdf', mime: 'application/pdf', content }
    await send('document.create', { person_id: 2, title: 'عقد', kind: 'contract', expires_on: '', ...file })
    const [document] = (await hr.details(2)).documents
    // The size counts the decoded bytes: four for %PDF, though its base64 text has eight
    // characters.
    expect(document).toMatchObject({ title: 'عقد', size: 4 })
    expect(await hr.document(document?.id ?? 0)).toEqual(file)
  },

  async applicantFile() {
    const { rows } = await hr.recruitment({ form_id: '', status: '', page: 1 })
    const file = rows[0]?.files[0]
    expect(await hr.applicantFile(file?.id ?? 0)).toMatchObject({ filename: file?.filename })
  },

  async recruitment({ server }) {
    const { forms, rows } = await hr.recruitment({ form_id: '', status: 'accepted', page: 1 })
    const [application] = rows
    const form_id = forms[0]?.id
    const link = { form_id, pin: '', private: false, expires_at: '2099-06-30T23:59:00+03:00', max_submissions: 5 }
    const { id: link_id, url } = await send('recruitment.link', link)
    // This fetch sends no cookie, because applicants open the link without an account. Once the
    // link is switched off, the same address answers 404.
    expect((await fetch(server.url + url)).status).toBe(200)
    await send('recruitment.link_state', { link_id, version: 1, active: false })
    expect((await fetch(server.url + url)).status).toBe(404)

    const { name, branch_id, joined_on } = newEmployee
    const employee = { name, phone: '', email: '', branch_id, job_title: 'بائع', joined_on }
    const conversion = { application_id: application?.id, version: 1, employee }
    const { id } = await send('recruitment.convert', conversion)
    expect((await hr.details(id)).person.job_title).toBe('بائع')
    // An application becomes an employee once. Quoting the newer version doesn't allow a second
    // conversion, which would create the same person twice.
    await expect(send('recruitment.convert', { ...conversion, version: 2 })).rejects.toMatchObject({ kind: 'conflict' })
  },

  async workspace({ signIn }) {
    const { total } = await hr.list(all)
    // The attendance tab has a row for each employee on the list, so the totals agree.
    expect((await hr.workspace('attendance')).total).toBe(total)
    for (const tab of ['payroll', 'advances', 'commissions', 'leave', 'resources'] as const)
      expect((await hr.workspace(tab, { page_size: 10 })).page_size).toBe(10)
    await signIn('ali.h')
    expect((await hr.workspace('attendance')).rows).toMatchObject([{ person_name: 'علي حسن' }])
    expect((await hr.workspace('resources')).rows).toEqual([])
  },

  // One way through each kind of change; the calls above use the others.
  async command(world) {
    // The walks share one world and run in turn, so people, money and orders left by one are still
    // there for the next. Each walk therefore hires its own person or compares with a figure it
    // has just read.
    for (const walk of Object.values(WALKS)) await walk(world)
    // After all this money has moved, the books must still agree with the records they were made
    // from. An empty object means that no figure differs.
    expect(differences(world.company)).toEqual({})
    await world.signIn('ali.h')
    await expect(send('employee.create', newEmployee)).rejects.toMatchObject({ kind: 'forbidden' })
    const asked = { type_id: 1, starts: '2099-02-01', ends: '2099-02-01', half_day: true, reason: '' }
    // Person 3 is somebody else to ali.h, so the request fails as not found. Person 2 is himself,
    // and the same request goes through.
    await expect(send('leave.request', { ...asked, person_id: 3 })).rejects.toMatchObject({ kind: 'not_found' })
    await expect(send('leave.request', { ...asked, person_id: 2 })).resolves.toMatchObject({ version: 1 })
  },
}

/**
 * The keys only name the walks. The table may stand below its use because it is read when the
 * command entry runs, after the module has loaded.
 */
const WALKS: Record<string, (world: World) => Promise<void>> = {
  async 'the same command twice is one'({ server }) {
    const key = crypto.randomUUID()
    const hireOnce = () => hr.command('employee.create', { ...newEmployee, name: 'مرة واحدة' }, key)
    // The reply to the next command is lost, so the client can't tell whether the hire went
    // through. Sending it again with the same key must leave one employee.
    server.next('/hr/api/commands', { after: 'drop' })
    await expect(hireOnce()).rejects.toMatchObject({ kind: 'network' })
    await hireOnce()
    expect((await hr.list({ ...all, search: 'مرة واحدة' })).total).toBe(1)
    // The key is already tied to another payload, so using it for a different hire is refused
    // instead of being answered with the first result.
    await expect(hr.command('employee.create', newEmployee, key)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async files(world) {
    const person_id = await hire({ name: 'رائد سالم' })
    await send('employee.update', { person_id, version: 1, name: 'رائد سالم الطائي', salary: 700_000 })
    // The update above has moved the file to version 2, so a change based on version 1 must not
    // overwrite it.
    const stale = send('employee.update', { person_id, version: 1, notes: 'متأخر' })
    await expect(stale).rejects.toMatchObject({ kind: 'conflict' })
    await send('employee.update', { person_id, version: 2, bank_name: 'مصرف التنمية', national_id: '123' })
    const { person, contracts, private_info } = await hr.details(person_id)
    expect(person).toMatchObject({ name: 'رائد سالم الطائي', salary: 700_000, version: 3 })
    // A new salary adds a contract instead of rewriting the old one, and the newest comes first.
    // The bank details of the second update add none.
    expect(contracts.map((contract) => contract.salary)).toEqual([700_000, 600_000])
    expect(private_info).toMatchObject({ bank_name: 'مصرف التنمية', national_id: '123' })

    const { assets, shifts } = await hr.lookups()
    const custody = await send('asset.assign', { person_id, asset_id: assets[0]?.id, note: 'جديد' })
    await send('asset.return', { custody_id: custody.id, version: 1, reason: 'سليم' })
    await send('resource.record', { person_id, kind: 'goal', title: 'هدف', note: '', period: '', score: 0 })
    // Still version 3, since custody and goals don't touch the version of the person. The change
    // of shift raises it to 4, which the termination then quotes.
    const people = [{ person_id, version: 3 }]
    const effective_from = today(world)
    await send('employee.bulk', { mode: 'shift', people, shift_id: shifts[1]?.id, effective_from, reason: 'تدوير' })
    expect((await hr.details(person_id)).attendance?.shift?.name).toBe('ليلي')
    // No advance is open, so the settlement has nothing left to recover and the termination needs
    // no agreement about it.
    const end = { person_id, version: 4, ends_on: effective_from, reason: 'استقالة', advance_agreement: false }
    await send('employee.terminate', end)
    expect((await hr.details(person_id)).offboarding?.settlement).toMatchObject({ advance_remaining: 0 })
  },

  async attendance(world) {
    const person_id = await hire({ joined_on: addDays(today(world), -9) })
    const day = addDays(today(world), -3)
    const { shifts } = await hr.lookups()
    // The shift takes effect the day before the one tested, so that it already applies at the
    // check-in.
    const night = { person_id, version: 1, shift_id: shifts[1]?.id, effective_from: addDays(day, -1) }
    await send('shift.assign', night)
    const event = (name: string, at: string) =>
      send('attendance.record', { person_id, event: name, occurred_at: new Date(at).toISOString() })
    await event('check_in', baghdadMoment(day, '20:30'))
    // The night shift ends on the next morning, yet belongs to the day before.
    await event('check_out', baghdadMoment(addDays(day, 1), '03:30'))
    const { rows } = await hr.workspace('attendance', { person_id, date: day })
    // Arriving at 20:30 is 30 minutes late, so the shift starts at 20:00. From 20:30 to 03:30 is
    // 420 minutes, of which 360 count as worked.
    expect(rows[0]).toMatchObject({ state: 'late', late_minutes: 30, worked_minutes: 360, check_out: '03:30' })
    // The day already has its check-in and check-out, so another check-in for it is a conflict.
    await expect(event('check_in', baghdadMoment(day, '21:00'))).rejects.toMatchObject({ kind: 'conflict' })
  },

  async leave(world) {
    const person_id = await hire()
    const starts = `${Number(today(world).slice(0, 4)) + 1}-03-01`
    // Both ends count: 1 March plus four days ends on 5 March, which gives the five leave days
    // expected below.
    const request = { person_id, type_id: 1, starts, ends: addDays(starts, 4), half_day: false, reason: '' }
    const { id: leave_id } = await send('leave.request', request)
    // The first request is still undecided, yet it already blocks a second one for the same days.
    await expect(send('leave.request', request)).rejects.toMatchObject({ kind: 'conflict' })
    await send('leave.decide', { leave_id, version: 1, status: 'approved' })
    const { rows } = await hr.calendar(person_id, starts.slice(0, 7))
    expect(rows.filter((day) => day.state === 'leave')).toHaveLength(5)
    await send('leave.cancel', { leave_id, version: 2, reason: 'عاد مبكراً' })
    expect((await rowOf('leave', person_id)).status).toBe('cancelled')
  },

  async 'an advance comes off the salary'(world) {
    const { company } = world
    const person_id = await hire({ branch_id: 1, name: 'مستلف' })
    const month = addMonths(today(world), 2).slice(0, 7)
    // Three instalments of 300,000 take 100,000 off each month, beginning with the month of the
    // payroll below.
    const wanted = { person_id, amount: 300_000, instalments: 3, first_month: month, reason: '' }
    const { id: advance_id } = await send('advance.request', wanted)
    await send('advance.decide', { advance_id, version: 1, status: 'approved' })
    await send('advance.pay', { advance_id, version: 2, treasury_account_id: 4 })
    await send('payroll.adjustment', { person_id, month, kind: 'allowance', title: 'مكافأة', amount: 50_000 })
    // The advance and the allowance must be in place before the run is prepared, because its items
    // are worked out from them.
    const { id: run_id } = await send('payroll.prepare', { branch_id: 1, month })
    const item = await rowOf('payroll', person_id, month)
    // Gross is 600,000 salary plus 50,000 allowance. Taking off the instalment of 100,000 leaves
    // 550,000.
    expect(item).toMatchObject({ gross: 650_000, deductions: 100_000, net: 550_000, status: 'draft' })
    await send('payroll.decide', { run_id, version: 1, status: 'reviewed' })
    await send('payroll.decide', { run_id, version: 2, status: 'approved' })
    // The instalment counts as repaid once the run is approved, before the salary itself is paid.
    expect(await rowOf('advances', person_id)).toMatchObject({ status: 'repaying', repaid: 100_000 })
    // Read after the advance was paid from this same account, so the difference below is the
    // salary alone.
    const bank = company.books.balance({ treasury: 4 })
    const payment = { item_id: item.id, treasury_account_id: 4, amount: 550_000, reference: '' }
    expect(await send('payroll.pay', payment)).toMatchObject({ remaining: 0 })
    expect(company.books.balance({ treasury: 4 })).toBe(bank - 550_000)
    // Nothing remains on the item, so paying it a second time is a conflict.
    await expect(send('payroll.pay', payment)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async 'a commission is earned, paid and taken back'({ company }) {
    const items = [{ product_id: 1, quantity: 1, price: 200_000 }]
    // The sale is made by user 2, who is also the person whose commission is read below.
    const order = sell(company, { customer_id: 1, branch_id: 1, user_id: 2, items })
    payOrder(company, order, [{ treasury_account_id: 1, amount: totalOf(order) }], { user_id: 2 })
    const newest = async () => {
      const { rows } = await hr.workspace('commissions', { person_id: 2, page_size: 5 })
      return rows[0]
    }
    const earned = await newest()
    // The commission here is one percent: 200,000 gives 2,000.
    expect(earned).toMatchObject({ invoice_id: order.id, amount: 2_000, status: 'pending' })
    const commission_id = earned?.entity_id
    await send('commission.approve', { commission_id, version: 1 })
    await send('commission.pay', { commission_id, version: 2, treasury_account_id: 1 })
    // The commission has been paid out by now, so ending the order can't simply drop it. A
    // separate entry of -2,000 records what has to come back.
    endOrder(company, order, 'راجع', { user_id: 1 })
    const change = await newest()
    expect(change).toMatchObject({ source: 'change', amount: -2_000, status: 'adjustment' })
    const terms = { reason: 'راجع', first_month: '2099-01', instalments: 2 }
    await send('commission.change', { change_id: change?.entity_id, version: 1, ...terms })
    // The 2,000 is recovered in two instalments of 1,000. They appear as positive amounts among
    // the person's adjustments.
    expect((await hr.details(2)).adjustments.map((entry) => entry.amount)).toEqual([1_000, 1_000])
  },
}
