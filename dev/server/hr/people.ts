/*
 * Keeps the personnel records: it lists and shows people, hires, changes and terminates them, and
 * handles their departments, assets and documents. What belongs to a person is split between the
 * shared person record and an HR file, and `write` puts each field in its place. Commands parse
 * the payload, find the person under a permission and compare versions where one was sent, before
 * they change the record and leave an entry with `remember`. Reading is graded: pay, bank data,
 * personal data and documents appear only for those with the right or for the person concerned.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import type { Company } from '../company/company'
import { rowsPage, search } from '../company/lists'
import type { Person } from '../company/records'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { date, flag, id, number, optionalDate, optionalId, requiredText, text } from '../http/input'
import { conflict, forbidden, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { advancesOf, showAdvance } from './advances'
import { attendanceOn, giveShift } from './attendance'
import { commissionsDue, policiesOf } from './commissions'
import { leaveBalances } from './leave'
import { salaryDue, workedUntil } from './payroll'
import {
  branchOf,
  changeScope,
  fileOf,
  hrOf,
  ownPerson,
  type PersonFile,
  payloadOf,
  personOf,
  remember,
  revise,
  today,
  touch,
  visiblePeople,
} from './records'

/**
 * People may see their own pay without the permission. The comparison is by object, so it depends
 * on both lookups returning the same record.
 */
const maySeePay = (call: Call, person: Person) => call.can('hr.payroll.view') || ownPerson(call) === person

/**
 * Flattens the person, the file and today's attendance into one record for the lists and the
 * detail view. The pay fields are left out entirely, not blanked, when the user may not see them.
 */
export function employeeRecord(call: Call, person: Person) {
  const { company } = call
  const file = fileOf(company, person)
  const { salary_type, overtime_hourly_bonus, late_minute_penalty, absence_daily_penalty } = file
  return {
    id: person.id,
    code: person.code,
    name: person.name,
    photo_data: file.photo_data,
    phone: person.phone,
    phone2: file.phone2,
    email: file.email,
    address: file.address,
    job_title: person.job_title,
    status: file.status,
    contract_type: file.contract_type,
    notes: file.notes,
    branch_id: person.branch_id,
    branch: company.branches.get(person.branch_id).name,
    department_id: file.department_id,
    department: person.department,
    employee_id: person.employee_id,
    manager_id: file.manager_id,
    joined_on: person.joined_on,
    contract_end: file.contract_end,
    updated_at: file.updated_at,
    version: file.version,
    ...(maySeePay(call, person) && {
      salary: person.salary,
      salary_type,
      overtime_hourly_bonus,
      late_minute_penalty,
      absence_daily_penalty,
    }),
    emergency_name: file.emergency_name,
    emergency_phone: file.emergency_phone,
    attendance: attendanceOn(company, person, today(company)),
  }
}

/** Those that pass the filters which all lists of the window share. */
export function filtered(call: Call, people: Person[]) {
  // A filter that is empty or zero is off. The rest must all match, and the text search runs last,
  // over the people that are left.
  const { company, query } = call
  const status = query.text('status')
  const branchId = query.number('branch_id')
  const departmentId = query.number('department_id')
  const found = people.filter((person) => {
    const file = fileOf(company, person)
    if (branchId && person.branch_id !== branchId) return false
    return (!status || file.status === status) && (!departmentId || file.department_id === departmentId)
  })
  return search(
    found,
    query.text('search'),
    ({ name, phone, code, department, job_title }) => `${name} ${phone} ${code} ${department} ${job_title}`,
  )
}

export function directory(call: Call) {
  // Sorts by name unless told otherwise; `recent` puts the files changed last at the top.
  const sort = call.query.text('sort')
  const order =
    sort === 'recent'
      ? { by: (person: Person) => fileOf(call.company, person).updated_at, descending: true }
      : { by: (person: Person) => (sort === 'code' ? person.code : person.name) }
  return rowsPage(call.query, filtered(call, visiblePeople(call)), {
    order,
    // Passed as a function, so that `rowsPage` decides for which people a full record is built.
    show: (person) => employeeRecord(call, person),
  })
}

export const details = (call: Call) => employeeDetails(call, personOf(call, call.id()))

export function employeeDetails(call: Call, person: Person) {
  const { company } = call
  const { history, contracts, documents, custody, assets, adjustments } = hrOf(company)
  // Picks the person's rows, latest added first. The filter returns a new array, so the table
  // keeps its order.
  const own = <Row extends { person_id: number }>(rows: readonly Row[]) =>
    rows.filter((row) => row.person_id === person.id).reverse()
  const { offboarding, private_info } = fileOf(company, person)
  const isOwn = ownPerson(call) === person
  // Names the private fields this user may see. Personal data follows the document right and bank
  // data the pay right, so someone may get one group without the other.
  const shown = new Set([
    ...(isOwn || call.can('hr.documents.view') ? PERSONAL : []),
    ...(maySeePay(call, person) ? BANK : []),
  ])
  const record = employeeRecord(call, person)
  return {
    offboarding,
    private_info: Object.fromEntries(Object.entries(private_info).filter(([name]) => shown.has(name))),
    person: record,
    attendance: record.attendance,
    history: own(history.rows).slice(0, 20),
    contracts: maySeePay(call, person) ? own(contracts.rows) : [],
    documents:
      isOwn || call.can('hr.documents.view')
        ? own(documents.rows).map(({ content, ...document }) => {
            // The content itself stays out of the details; the size and hash are computed from the
            // decoded bytes. `readDocument` hands out the content.
            const bytes = Buffer.from(content, 'base64')
            return { ...document, size: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
          })
        : [],
    assets: own(custody.rows).map((record) => {
      // `name` and `code` are those of the asset and are spread after the custody row, whose id is
      // kept.
      const { name, code } = assets.get(record.asset_id)
      return { ...record, name, code }
    }),
    leave_balances: leaveBalances(company, person),
    adjustments: maySeePay(call, person) ? own(adjustments.rows) : [],
    commission_policies: isOwn || call.can('hr.commission.view') ? own(policiesOf(company).rows) : [],
  }
}

export function readDocument(call: Call) {
  const { person_id, filename, mime, content } = hrOf(call.company).documents.get(call.id(), 'المستند غير موجود.')
  const person = personOf(call, person_id)
  // Being allowed to see a person is not enough to read that person's documents; only one's own
  // need no further right.
  if (ownPerson(call) !== person) call.need('hr.documents.view')
  return { filename, mime, content }
}

const PERSONAL = ['birth_date', 'national_id', 'gender']
const BANK = ['bank_name', 'bank_account']

const words = z
  .string()
  .max(1_000)
  .transform((value) => value.trim())
/**
 * Amounts are whole and not negative. `payOf` builds on this: a negative penalty would raise the
 * net.
 */
const money = number.refine((value) => Number.isInteger(value) && value >= 0, 'المبلغ غير صحيح.')

/** A field that is missing stays as it is. */
const fields = z.object({
  name: words.refine(Boolean, 'اكتب اسم الموظف.').optional(),
  code: words.optional(),
  phone: words.optional(),
  phone2: words.optional(),
  email: words.optional(),
  address: words.optional(),
  emergency_name: words.optional(),
  emergency_phone: words.optional(),
  notes: words.optional(),
  job_title: words.optional(),
  branch_id: id.optional(),
  department_id: id.nullish(),
  manager_id: id.nullish(),
  joined_on: date.optional(),
  contract_type: words.optional(),
  contract_end: z.union([date, z.literal('')]).optional(),
  salary: money.optional(),
  salary_type: words.optional(),
  overtime_hourly_bonus: money.optional(),
  late_minute_penalty: money.optional(),
  absence_daily_penalty: money.optional(),
  effective_from: date.optional(),
})
type Fields = z.infer<typeof fields>

/**
 * Fields stored on the person record; `write` puts every other name into the HR file. A new person
 * field must be added here, or it lands in the file.
 */
const PERSON_FIELDS = ['name', 'code', 'phone', 'job_title', 'branch_id', 'joined_on', 'salary', 'employee_id']

/** Writes the given fields where they belong, and keeps the terms of pay that were valid until now. */
function write(call: Call, person: Person, file: PersonFile, sent: Fields & { employee_id?: number }) {
  const { company } = call
  // `effective_from` describes the change and is not a field of the person, so it is taken out
  // before the loop. Without it the change counts from today.
  const { effective_from = today(company), ...given } = sent
  const isPayChange = ['salary', 'salary_type', 'contract_type'].some((name) => name in given)
  // Taken before the loop overwrites the values. Comparing the two texts shows whether the terms
  // really changed, since a form may send the same salary again.
  const before = JSON.stringify([person.salary, file.salary_type, file.contract_type])
  for (const [name, value] of Object.entries(given))
    if (value !== undefined) Object.assign(PERSON_FIELDS.includes(name) ? person : file, { [name]: value })
  // The person carries a copy of the department's name, so it is looked up again after each write;
  // without a department it becomes empty.
  person.department = hrOf(company).departments.find(file.department_id)?.name ?? ''
  const { contract_type, salary_type } = file
  // The row takes the values after the write, with the day they start to apply. Raising 500,000 to
  // 600,000 adds a row with 600,000; sending 500,000 again adds none.
  if (isPayChange && before !== JSON.stringify([person.salary, salary_type, contract_type]))
    hrOf(company).contracts.add({
      person_id: person.id,
      effective_from,
      salary: person.salary,
      salary_type,
      contract_type,
    })
}

/**
 * Checks what a change refers to, and writes nothing. Callers run it before the first change, and
 * missing fields are passed over.
 */
function expectFits(call: Call, { branch_id, department_id, manager_id, code }: Fields, person?: Person) {
  const { company } = call
  if (branch_id) branchOf(call, branch_id)
  if (department_id) hrOf(company).departments.get(department_id, 'القسم غير موجود.')
  // Nobody can be their own manager. On hiring there is no person yet, so only the existence of
  // the manager is checked.
  if (manager_id && (manager_id === person?.id || !company.people.find(manager_id))) throw invalid('المدير غير صحيح.')
  // A code may be held by one person only; an empty code is not compared, and a person may keep
  // their own.
  const other = code && company.people.rows.find((other) => other !== person && other.code === code)
  if (other) throw conflict(`الرقم الوظيفي مستخدم للموظف ${other.name}.`)
}

const PAY_FIELDS = [
  'salary',
  'salary_type',
  'overtime_hourly_bonus',
  'late_minute_penalty',
  'absence_daily_penalty',
] as const
/**
 * A zero counts as sent, so setting a salary to zero also needs the pay right.
 */
const needsPayRights = (sent: Fields) => PAY_FIELDS.some((name) => sent[name] !== undefined)

export const newFile = (company: Company): PersonFile => ({
  phone2: '',
  email: '',
  address: '',
  emergency_name: '',
  emergency_phone: '',
  notes: '',
  photo_data: null,
  status: 'active',
  contract_type: 'full_time',
  contract_end: '',
  department_id: null,
  manager_id: null,
  salary_type: 'monthly',
  overtime_hourly_bonus: 0,
  late_minute_penalty: 0,
  absence_daily_penalty: 0,
  private_info: {},
  offboarding: null,
  updated_at: timestamp(company.now()),
  version: 1,
})

/**
 * Creates the person with blank values and lets `write` fill in what was sent, so hiring and
 * updating store fields in the same way. A salary above zero differs from the blank terms and so
 * produces the first contract row.
 */
export function hire(call: Call, sent: Fields) {
  const { company } = call
  if (!sent.name) throw invalid('اكتب اسم الموظف.')
  if (!sent.branch_id || !sent.joined_on) throw invalid('اختر الفرع وتاريخ التعيين.')
  // Rights and references are checked before anything is added, so a refusal leaves no person
  // without a file.
  if (needsPayRights(sent)) call.need('hr.payroll.prepare')
  expectFits(call, sent)
  const person = company.people.add({
    code: '',
    name: sent.name,
    phone: '',
    job_title: '',
    branch_id: sent.branch_id,
    department: '',
    joined_on: sent.joined_on,
    salary: 0,
    employee_id: null,
  })
  const file = newFile(company)
  // The file shares the person's id and must exist before `fileOf` is asked for it.
  hrOf(company).files.set(person.id, file)
  // The default code needs the id, which is known only after the person was added: id 7 gives
  // E-007, and an id above 999 is simply longer.
  write(call, person, file, { ...sent, code: sent.code || `E-${String(person.id).padStart(3, '0')}` })
  remember(company, person.id, 'employee.create', person.code)
  return person
}

const privateFields = z
  .object({ birth_date: optionalDate, national_id: text, gender: text, bank_name: text, bank_account: text })
  .partial()

export const peopleCommands = {
  create(call: Call) {
    const person = hire(call, payloadOf(call, fields))
    return { id: person.id, version: 1 }
  },

  update(call: Call) {
    const { company } = call
    const { person_id, version, ...sent } = payloadOf(
      call,
      fields.extend({ person_id: id, version: number, employee_id: id.optional() }),
    )
    const person = personOf(call, person_id, 'hr.employees.edit')
    if (needsPayRights(sent)) call.need('hr.payroll.prepare')
    // The schema drops keys it does not know, so private fields would vanish from `sent`. The raw
    // payload shows which of them were really sent; `Object` turns a missing body into an empty
    // object.
    const asked = Object(Object(call.request.body).payload) as Record<string, unknown>
    const hidden = [...PERSONAL, ...BANK].filter((name) => name in asked)
    // Private data and the link to a login need a further right on top of editing. Bank data also
    // needs the pay right, because it decides where a salary goes.
    if (hidden.length || sent.employee_id) call.need('hr.resources.manage')
    if (hidden.some((name) => BANK.includes(name))) call.need('hr.payroll.prepare')
    if (sent.employee_id) {
      call.need('manage_employees')
      company.users.get(sent.employee_id, 'حساب الدخول غير موجود.')
      // A login belongs to one person at most. `ownPerson` is what lets people see their own pay
      // and documents, so a shared account would blur whose data that is.
      const holder = company.people.rows.find((other) => other !== person && other.employee_id === sent.employee_id)
      if (holder) throw conflict(`الحساب مرتبط بالموظف ${holder.name}.`)
    }
    expectFits(call, sent, person)
    // Compares the version the user saw and returns the file for the changes below.
    const file = touch(company, person, version)
    write(call, person, file, sent)
    const secrets = payloadOf(call, privateFields)
    // Only names that were sent are written, so the others keep their values; a field without a
    // value becomes an empty string.
    for (const name of hidden) file.private_info[name] = String(secrets[name as keyof typeof secrets] ?? '')
    remember(company, person.id, 'employee.update')
    return { id: person.id, version: file.version }
  },

  setState(call: Call) {
    const { person_id, version, status, reason, change_login } = payloadOf(
      call,
      z.object({
        person_id: id,
        version: number,
        status: z.enum(['active', 'suspended', 'leave']),
        reason: requiredText('اكتب سبب التغيير.'),
        change_login: flag,
      }),
    )
    // `employed` refuses terminated people, so this command cannot bring someone back after the
    // end of service.
    const person = employed(call, person_id, 'hr.employees.state')
    const file = touch(call.company, person, version)
    file.status = status
    // The login follows the status only on request: active switches it on, suspended or on leave
    // switches it off.
    if (change_login) setLogin(call, person, status === 'active')
    remember(call.company, person.id, 'employee.update', reason)
    return { id: person.id, version: file.version }
  },

  terminate(call: Call) {
    const { company } = call
    const sent = payloadOf(
      call,
      z.object({
        person_id: id,
        version: number,
        ends_on: date,
        reason: requiredText('اكتب سبب إنهاء الخدمة.'),
        settlement_note: text,
        advance_agreement: flag,
        disable_login: flag,
      }),
    )
    const person = employed(call, sent.person_id, 'hr.employees.state')
    // Both are dates in text form, so the comparison follows the calendar. Leaving on the day of
    // joining is allowed.
    if (sent.ends_on < person.joined_on) throw invalid('آخر يوم عمل قبل تاريخ التعيين.')
    const advances = advancesOf(company).filter(({ person_id }) => person_id === person.id)
    const advance_remaining = advances.reduce((sum, advance) => sum + showAdvance(company, advance).remaining, 0)
    // An open advance blocks the termination until the user confirms that its settlement was
    // agreed. The amount is then kept in the settlement below.
    if (advance_remaining && !sent.advance_agreement) throw conflict('على الموظف سلفة متبقية؛ وثّق اتفاق تسويتها أولاً.')
    const file = touch(company, person, sent.version)
    file.status = 'terminated'
    // Holds the figures as they stand at this moment; later payments do not alter them. Payroll
    // reads `ends_on` from here to pay the last month in part.
    file.offboarding = {
      ends_on: sent.ends_on,
      reason: sent.reason,
      settlement: {
        approved_salary_due: salaryDue(company, person.id),
        advance_remaining,
        ...commissionsDue(company, new Set([person.id])),
        earned_payroll: { net: workedUntil(company, person, sent.ends_on) },
        note: sent.settlement_note,
      },
    }
    if (sent.disable_login) setLogin(call, person, false)
    remember(company, person.id, 'employee.update', sent.reason)
    return { id: person.id, version: file.version }
  },

  /** One change for many people; nothing changes when one of them has changed meanwhile. */
  bulk(call: Call) {
    const { company } = call
    const sent = payloadOf(
      call,
      z.object({
        mode: z.enum(['department', 'branch', 'state', 'shift']),
        people: z.array(z.object({ person_id: id, version: number })).min(1),
        department_id: optionalId,
        branch_id: optionalId,
        status: z.enum(['active', 'suspended', 'leave']).optional(),
        shift_id: optionalId,
        effective_from: date.optional(),
        reason: requiredText('اكتب سبب الإجراء الجماعي.'),
      }),
    )
    // Each mode has its own right, which is also used to look up each person below.
    const permission = BULK_PERMISSIONS[sent.mode]
    call.need(permission)
    // First pass: everyone is found and their version compared before anyone is changed. One
    // outdated entry thus stops the whole action.
    const people = sent.people.map(({ person_id, version }) => {
      const person = employed(call, person_id, permission)
      expectCurrent(version, fileOf(company, person).version)
      return person
    })
    const shift = sent.mode === 'shift' ? hrOf(company).shifts.get(sent.shift_id, 'اختر الوردية.') : null
    // A shift belongs to a branch, so all chosen people must work there; one from elsewhere stops
    // the action.
    if (shift && people.some((person) => person.branch_id !== shift.branch_id)) throw conflict('الوردية لفرع آخر.')
    // A new branch clears the department, since null is written as a value. State and shift have
    // nothing for `write` and are handled in the loop.
    const change = {
      department: { department_id: sent.department_id },
      branch: { branch_id: sent.branch_id ?? 0, department_id: null },
      state: {},
      shift: {},
    }[sent.mode]
    if (sent.mode === 'branch' || sent.department_id) expectFits(call, change as Fields)
    if (sent.mode === 'state' && !sent.status) throw invalid('اختر الحالة.')
    for (const person of people) {
      // Shifts are kept with a starting day by `giveShift` and not as a field of the file, so this
      // mode skips the file.
      if (shift) {
        giveShift(company, person, { shift_id: shift.id, effective_from: sent.effective_from ?? today(company) })
        continue
      }
      // No version is passed, because the first pass has already compared them all.
      const file = touch(company, person)
      if (sent.mode === 'state') file.status = sent.status ?? file.status
      else write(call, person, file, change)
      remember(company, person.id, 'employee.update', sent.reason)
    }
    return { id: people[0]?.id ?? 0 }
  },

  /** Whom a user of the HR window may see. */
  setScope(call: Call) {
    const { company } = call
    const { employee_id, version, mode, department_id } = payloadOf(
      call,
      z.object({
        employee_id: id,
        version: number,
        mode: z.enum(['all', 'department', 'manager', 'self']),
        department_id: optionalId,
      }),
    )
    const user = company.users.get(employee_id, 'حساب الدخول غير موجود.')
    const { scopes, departments } = hrOf(company)
    // A user without a stored scope counts as version 1, so the first change has to send 1 and
    // stores 2.
    expectCurrent(version, scopes.get(user.id)?.version ?? 1)
    if (mode === 'department') departments.get(department_id, 'اختر القسم.')
    // A department is kept only in the mode that uses it, so no old choice remains when the mode
    // changes.
    scopes.set(user.id, { mode, department_id: mode === 'department' ? department_id : null, version: version + 1 })
    changeScope(company, user.id)
    return { id: user.id, version: version + 1 }
  },

  createDepartment(call: Call) {
    const { branch_id, name } = payloadOf(call, z.object({ branch_id: id, name: requiredText('اكتب اسم القسم.') }))
    branchOf(call, branch_id)
    const { departments } = hrOf(call.company)
    // The same name may exist in two branches. A department without a branch counts for all of
    // them, so its name is taken everywhere.
    if (departments.rows.some((other) => other.name === name && (!other.branch_id || other.branch_id === branch_id)))
      throw conflict('القسم موجود مسبقاً.')
    return { id: departments.add({ branch_id, name, version: 1 }).id }
  },

  addRecord(call: Call) {
    const { company } = call
    const { person_id, kind, ...detail } = payloadOf(
      call,
      z.object({
        person_id: id,
        kind: z.enum(['review', 'goal', 'warning', 'note']),
        title: requiredText('اكتب العنوان.'),
        note: text,
        period: text,
        score: number.pipe(z.int().min(0).max(100)).default(0),
      }),
    )
    const person = personOf(call, person_id, 'hr.resources.manage')
    remember(company, person.id, 'resource.create', detail.title)
    return {
      id: hrOf(company).resources.add({ person_id: person.id, kind, date: timestamp(company.now()), detail }).id,
    }
  },

  assignAsset(call: Call) {
    const { company } = call
    const { person_id, asset_id, note } = payloadOf(
      call,
      z.object({ person_id: id, asset_id: id, note: requiredText('اكتب حالة الأصل.') }),
    )
    const person = employed(call, person_id, 'hr.resources.manage')
    const { assets, custody } = hrOf(company)
    const asset = assets.get(asset_id, 'الأصل غير موجود.')
    // An asset can be with one person at a time; it becomes free again once `returnAsset` fills in
    // `returned_at`.
    if (isInKeeping(company, asset.id)) throw conflict(`${asset.name} بعهدة موظف آخر.`)
    remember(company, person.id, 'resource.assign', asset.name)
    const record = { person_id: person.id, asset_id: asset.id, note, returned_at: null, version: 1 }
    return { id: custody.add(record).id, version: 1 }
  },

  returnAsset(call: Call) {
    const { company } = call
    const { custody_id, version, reason } = payloadOf(
      call,
      z.object({ custody_id: id, version: number, reason: requiredText('اكتب حالة الأصل.') }),
    )
    const record = hrOf(company).custody.get(custody_id, 'العهدة غير موجودة.')
    personOf(call, record.person_id, 'hr.resources.manage')
    expectCurrent(version, record.version)
    // A second return would overwrite the time and the condition noted at the first.
    if (record.returned_at) throw conflict('العهدة مُرجعة مسبقاً.')
    // The row stays as history. The condition at the return replaces the note written when the
    // asset was handed over.
    return revise(record, { returned_at: timestamp(company.now()), note: reason })
  },

  addDocument(call: Call) {
    const { company } = call
    const document = payloadOf(
      call,
      z.object({
        person_id: id,
        title: requiredText('اكتب عنوان المستند.'),
        kind: z.enum(['contract', 'identity', 'certificate', 'medical', 'other', 'photo']),
        expires_on: optionalDate,
        filename: requiredText('اختر المستند أولاً'),
        mime: z.enum(['application/pdf', 'image/png', 'image/jpeg'], 'اختر PDF أو صورة، بحجم أقصى 4 ميغابايت'),
        content: z.base64('تعذّرت قراءة الملف').min(1),
      }),
    )
    const person = personOf(call, document.person_id, 'hr.resources.manage')
    // A photo is kept twice: as a document like the others, and in this form on the file, where
    // lists can show it directly.
    const photo = `data:image/jpeg;base64,${document.content}`
    if (document.kind === 'photo') {
      // The limit counts characters of the encoded text, not bytes. Base64 uses four characters
      // for three bytes, so the picture may have roughly 112,000 bytes. The type must be JPEG
      // because the prefix above says so.
      if (document.mime !== 'image/jpeg' || photo.length > 150_000) throw invalid('اختر صورة JPEG صغيرة للموظف.')
      touch(company, person).photo_data = photo
    }
    remember(company, person.id, 'resource.create', document.title)
    return { id: hrOf(company).documents.add({ ...document, date: timestamp(company.now()) }).id }
  },
}

const BULK_PERMISSIONS = {
  department: 'hr.employees.edit',
  branch: 'hr.employees.edit',
  state: 'hr.employees.state',
  shift: 'hr.shifts.manage',
} as const satisfies Record<string, Permission>

/**
 * Looks for a custody row that is still open; returned ones do not count, however many there are.
 */
export const isInKeeping = (company: Company, assetId: number) =>
  hrOf(company).custody.rows.some((record) => record.asset_id === assetId && !record.returned_at)

/**
 * Like `personOf`, but refuses people whose service has ended. Commands that must still work for
 * them, such as returning an asset, call `personOf` directly.
 */
function employed(call: Call, personId: number, permission: Permission) {
  const person = personOf(call, personId, permission)
  if (fileOf(call.company, person).status === 'terminated') throw conflict(`خدمة ${person.name} منتهية.`)
  return person
}

/**
 * Switches the linked login on or off, which needs its own right even when the caller may change
 * the person's state.
 */
function setLogin(call: Call, person: Person, active: boolean) {
  call.need('manage_employees')
  const user = call.company.users.find(person.employee_id)
  // Stops users from locking themselves out. It applies to switching on as well, since the check
  // does not look at `active`.
  if (user === call.user) throw forbidden('لا يمكنك إيقاف حسابك.')
  // A person without a login is passed over silently, so the command that called this still goes
  // through.
  if (user) user.active = active
}
