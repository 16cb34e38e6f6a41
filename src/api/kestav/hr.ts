/*
 * Reads the HR data and sends HR changes, checking each reply against a zod schema. Reads go
 * through `get` and name a path, a schema and mostly a query; changes share the single `command`
 * method, which checks the request before it is sent. Reports leave through the desktop bridge
 * instead. Plain object schemas drop members they don't list, while loose ones keep them, so a new
 * server field must be added to a plain schema before the app can see it. One invalid entry in a
 * list fails the whole reply.
 */
import { z } from 'zod'
import { kestavRequestSchema } from '../../../shared/ipc'
import type { ReportExportRequest, ReportQuery } from '../../../shared/reports'
import { desktopBridge } from '../bridge'
import { type ApiRequest, apiRequest } from '../request'
import { get } from './calls'
import { fileContent, freeRecord, nullableNumber, optionalList } from './schemas'

const count = z.number()
/**
 * The base of the paged replies, each of which adds its own lists with `extend`. The counts are
 * taken as sent, not derived from the rows.
 */
const pagination = z.object({ total: count, page: count, page_size: count, total_pages: count })

/**
 * An id with a name, as the lookup lists share it. Lists with more to say extend it: a shift's
 * `starts` would be dropped by the plain `ref`.
 */
const ref = z.object({ id: z.int(), name: z.string(), branch_id: nullableNumber.optional() })

/**
 * Loose, so whatever else the server tells about the shift stays on the attendance day that holds
 * it.
 */
const shift = z.looseObject({ id: z.number(), name: z.string(), version: z.number() })

/** What somebody worked on one day; `id` is null while nothing is recorded. */
const attendanceDay = z.looseObject({
  id: nullableNumber,
  date: z.string(),
  state: z.string(),
  check_in: z.string(),
  check_out: z.string(),
  worked_minutes: z.number(),
  late_minutes: z.number(),
  overtime_minutes: z.number(),
  early_minutes: z.number(),
  version: z.number(),
  shift: shift.nullable(),
})

/**
 * Used for the rows of the list and for `person` in the details, so a stricter field affects both.
 * The limit of `photo_data` counts characters, prefix included: base64 takes 4 characters for 3
 * bytes, so 150,000 characters hold about 112,000 bytes of image. A photo in another format or
 * above the limit fails the whole reply, not just the photo; null or no photo is accepted.
 */
const employeeRecord = z.object({
  id: z.int(),
  code: z.string(),
  name: z.string(),
  /** A JPEG as a data address. */
  photo_data: z
    .string()
    .max(150_000)
    .regex(/^data:image\/jpeg;base64,[A-Za-z0-9+/=]*$/)
    .nullish(),
  phone: z.string(),
  phone2: z.string(),
  email: z.string(),
  address: z.string(),
  job_title: z.string(),
  status: z.string(),
  contract_type: z.string(),
  notes: z.string(),
  branch_id: z.number(),
  branch: z.string(),
  department_id: nullableNumber,
  department: z.string(),
  /** The user account of this person. */
  employee_id: nullableNumber,
  manager_id: nullableNumber,
  joined_on: z.string(),
  contract_end: z.string(),
  updated_at: z.string(),
  version: z.number(),
  /** Pay is missing when the user may not see it. */
  salary: z.number().optional(),
  salary_type: z.string().optional(),
  overtime_hourly_bonus: z.number().optional(),
  late_minute_penalty: z.number().optional(),
  absence_daily_penalty: z.number().optional(),
  emergency_name: z.string().optional(),
  emergency_phone: z.string().optional(),
  attendance: attendanceDay.nullish(),
})
export type EmployeeRecord = z.infer<typeof employeeRecord>

const hrEmployeePage = pagination.extend({ rows: z.array(employeeRecord) })

/**
 * Choices and settings for the HR forms, fetched in one reply. Weekdays count from Monday, unlike
 * `Date.getDay()`, where Sunday is 0. Convert with `(getDay() + 6) % 7`: Monday goes from 1 to 0
 * and Sunday from 0 to 6.
 */
const hrLookups = z.object({
  calendar: optionalList(
    z.object({
      id: z.number(),
      branch_id: z.number(),
      on_date: z.string(),
      title: z.string(),
      /** Worked although it would be free; otherwise a holiday. */
      working: z.boolean(),
      version: z.number(),
    }),
  ),
  /** The user's own HR permissions. */
  permissions: z.array(z.string()),
  branches: z.array(ref),
  departments: z.array(ref.extend({ version: z.number() })),
  shifts: z.array(
    ref.extend({
      starts: z.string(),
      ends: z.string(),
      /** 0 is Monday. */
      weekdays: z.array(z.number()),
      break_minutes: z.number(),
      grace_minutes: z.number(),
      overtime_enabled: z.boolean(),
      version: z.number(),
    }),
  ),
  leave_types: z.array(ref.extend({ paid: z.boolean(), yearly_half_days: nullableNumber })),
  treasury_accounts: z.array(ref),
  accounts: z.array(ref),
  assets: z.array(ref),
  access_scopes: optionalList(
    z.object({ employee_id: z.number(), mode: z.string(), department_id: nullableNumber, version: z.number() }),
  ),
})
export type HrLookups = z.infer<typeof hrLookups>

/**
 * Attendance states are free text, so a new state doesn't fail the reply. A state that isn't in
 * the record reads as undefined and needs a fallback to 0. The money figures may be null, which is
 * not the same as 0.
 */
const hrOverview = z.object({
  employees: z.number(),
  /** Attendance state → people. */
  attendance: z.record(z.string(), z.number()),
  salaries: nullableNumber,
  salary_paid: nullableNumber,
  advances: nullableNumber,
  commissions: nullableNumber,
})

/**
 * Any of these may be missing, but null is rejected, since `partial` allows undefined and nothing
 * more.
 */
const privateInfo = z
  .object({
    birth_date: z.string(),
    national_id: z.string(),
    gender: z.string(),
    bank_name: z.string(),
    bank_account: z.string(),
  })
  .partial()

/**
 * `offboarding` and `private_info` have defaults, so a reply without them still parses, to null
 * and to an empty object. The top-level `attendance` has no default: it may be null but must be
 * there, whereas the one inside `person` may also be missing.
 */
const employeeDetails = z.object({
  offboarding: z.object({ ends_on: z.string(), reason: z.string(), settlement: freeRecord }).nullable().default(null),
  private_info: privateInfo.default({}),
  person: employeeRecord,
  attendance: attendanceDay.nullable(),
  history: z.array(z.object({ id: z.number(), action: z.string(), date: z.string(), reference: z.string() })),
  contracts: z.array(
    z.object({
      id: z.number(),
      effective_from: z.string(),
      salary: z.number(),
      salary_type: z.string(),
      contract_type: z.string(),
    }),
  ),
  documents: z.array(
    z.object({
      id: z.number(),
      title: z.string(),
      kind: z.string(),
      filename: z.string(),
      mime: z.string(),
      size: z.number(),
      expires_on: z.string(),
      date: z.string(),
      sha256: z.string(),
    }),
  ),
  /** What the person has, or had, in keeping. */
  assets: z.array(
    z.object({
      id: z.number(),
      asset_id: z.number(),
      name: z.string(),
      code: z.string(),
      version: z.number(),
      note: z.string(),
      returned_at: z.string().nullable(),
    }),
  ),
  leave_balances: z.array(z.object({ id: z.number(), name: z.string(), used: z.number(), remaining: nullableNumber })),
  adjustments: z.array(
    z.object({ id: z.number(), month: z.string(), kind: z.string(), title: z.string(), amount: z.number() }),
  ),
  commission_policies: optionalList(
    z.object({ id: z.number(), effective_from: z.string(), kind: z.string(), rules: freeRecord }),
  ),
})
/**
 * Inferred after the defaults are applied, so `offboarding` is an object or null here and needs no
 * check for undefined.
 */
export type EmployeeDetails = z.infer<typeof employeeDetails>

export type HrWorkspaceTab = 'attendance' | 'payroll' | 'advances' | 'commissions' | 'leave' | 'resources'

/** A record of a work list; which fields it has depends on the list. */
const hrWorkspaceRow = z.looseObject({
  id: nullableNumber,
  person_id: z.number(),
  person_name: z.string(),
  code: z.string(),
  state: z.string().optional(),
  status: z.string().optional(),
  date: z.string().optional(),
  version: z.number().optional(),
  check_in: z.string().optional(),
  check_out: z.string().optional(),
  check_in_at: z.string().nullish(),
  check_out_at: z.string().nullish(),
  worked_minutes: z.number().optional(),
  late_minutes: z.number().optional(),
  overtime_minutes: z.number().optional(),
  starts: z.string().optional(),
  ends: z.string().optional(),
  type: z.string().optional(),
  days: z.number().optional(),
  reason: z.string().optional(),
  run_id: z.number().optional(),
  run_version: z.number().optional(),
  gross: z.number().optional(),
  deductions: z.number().optional(),
  net: z.number().optional(),
  paid: z.number().optional(),
  remaining: z.number().optional(),
  amount: z.number().optional(),
  repaid: z.number().optional(),
  instalments: z.number().optional(),
  first_month: z.string().optional(),
  invoice_id: z.number().optional(),
  entity_id: z.number().optional(),
  /** Where a commission comes from. */
  source: z.enum(['hr', 'legacy', 'change']).optional(),
  has_changes: z.boolean().optional(),
  kind: z.string().optional(),
  detail: freeRecord.optional(),
  calculation: freeRecord.optional(),
})
/**
 * As the schema is loose, the type also has an index signature: a misspelt field compiles and
 * reads as `unknown`. Most listed fields are optional because all the tabs share this one row.
 */
export type HrWorkspaceRow = z.infer<typeof hrWorkspaceRow>

const hrWorkspacePage = pagination.extend({ rows: z.array(hrWorkspaceRow) })
export type HrWorkspacePage = z.infer<typeof hrWorkspacePage>

/**
 * `tone` is a closed list, so an unknown tone fails all the notifications. `tab` is any text and
 * must be checked before it is used as an `HrWorkspaceTab`.
 */
const hrNotification = z.object({
  key: z.string(),
  type: z.string(),
  title: z.string(),
  body: z.string(),
  date: z.string(),
  tone: z.enum(['info', 'warning', 'success']),
  /** The tab of the HR window that it is about. */
  tab: z.string(),
  person_id: nullableNumber,
  month: z.string().nullable(),
})
export type HrNotification = z.infer<typeof hrNotification>
const hrNotifications = z.object({ total: z.number(), items: z.array(hrNotification) })

const statementDocument = z.object({
  kind: z.string(),
  id: z.number(),
  number: z.string(),
  reference_type: z.string(),
  reference_id: z.number(),
  description: z.string(),
  /** The accounts' names. */
  debit: z.string(),
  credit: z.string(),
  amount: z.number(),
})
export type StatementDocument = z.infer<typeof statementDocument>

/**
 * Has its own page fields, as the reply carries no `page_size` and `pagination` would reject it.
 * Opening, totals and the balance of each row come from the server; nothing here adds up the rows.
 */
const employeeStatement = z.object({
  person_id: z.number(),
  name: z.string(),
  code: z.string(),
  opening: z.number(),
  balance: z.number(),
  due: z.number(),
  paid: z.number(),
  adjustment: z.number(),
  total: z.number(),
  page: z.number(),
  total_pages: z.number(),
  advance_remaining: z.number(),
  advances: z.array(
    z.object({
      id: z.number(),
      amount: z.number(),
      repaid: z.number(),
      remaining: z.number(),
      reason: z.string(),
      status: z.string(),
    }),
  ),
  rows: z.array(
    z.object({
      key: z.string(),
      date: z.string(),
      label: z.string(),
      due: z.number(),
      paid: z.number(),
      adjustment: z.number(),
      balance: z.number(),
      document: statementDocument,
    }),
  ),
})
export type EmployeeStatement = z.infer<typeof employeeStatement>

/**
 * A day's `shift` needs no more than a name here, while `attendanceDay` also asks for its id and
 * version. The two shift types are therefore not interchangeable.
 */
const attendanceCalendar = z.object({
  month: z.string(),
  person_id: z.number(),
  rows: z.array(
    z.object({
      id: nullableNumber,
      date: z.string(),
      state: z.string(),
      check_in: z.string(),
      check_out: z.string(),
      worked_minutes: z.number(),
      /** Its name, or empty. */
      holiday: z.string(),
      leave_days: z.number(),
      shift: z.looseObject({ name: z.string() }).nullable(),
    }),
  ),
})
export type AttendanceCalendar = z.infer<typeof attendanceCalendar>

const attendanceCorrection = z.object({
  id: z.number(),
  person_id: z.number(),
  person_name: z.string(),
  code: z.string(),
  status: z.string(),
  version: z.number(),
  date: z.string(),
  /** The reviewer's words. */
  decision: z.string(),
  detail: z.object({ check_in: z.string(), check_out: z.string(), reason: z.string() }),
})
export type AttendanceCorrection = z.infer<typeof attendanceCorrection>
/**
 * This reply is read without `page_size`; keeping the field required would reject a reply that
 * lacks it.
 */
const attendanceCorrections = pagination.omit({ page_size: true }).extend({ rows: z.array(attendanceCorrection) })

/**
 * Describes one question of a form. Forms and applications both carry such fields, so a change
 * here affects the reading of both.
 */
const recruitmentField = z.object({
  key: z.string(),
  type: z.string(),
  label: z.string(),
  description: z.string(),
  required: z.boolean(),
  options: z.array(z.string()),
  max_length: z.number(),
  max_file_kb: z.number(),
  minimum: nullableNumber,
  maximum: nullableNumber,
  order: z.number(),
})
export type RecruitmentField = z.infer<typeof recruitmentField>

const recruitmentForm = z.object({
  id: z.number(),
  branch_id: z.number(),
  title: z.string(),
  description: z.string(),
  fields: z.array(recruitmentField),
  version: z.number(),
})
export type RecruitmentForm = z.infer<typeof recruitmentForm>

/**
 * Brings its own `fields` beside the `answers`, so the answers can be shown without looking up the
 * form. The answers themselves are a free record and need checking before use.
 */
const recruitmentApplication = z.object({
  id: z.number(),
  link_id: z.number(),
  status: z.string(),
  note: z.string(),
  version: z.number(),
  /** Set once the applicant became an employee. */
  person_id: nullableNumber,
  answers: freeRecord,
  fields: z.array(recruitmentField),
  date: z.string(),
  files: z.array(z.object({ id: z.number(), filename: z.string(), field_key: z.string() })),
})
export type RecruitmentApplication = z.infer<typeof recruitmentApplication>

/**
 * `active` is sent as its own flag; it isn't worked out here from `expires_at` or from `received`
 * and `max_submissions`.
 */
const recruitmentLink = z.object({
  id: z.number(),
  form_id: z.number(),
  expires_at: z.string(),
  received: z.number(),
  max_submissions: z.number(),
  active: z.boolean(),
  version: z.number(),
  private: z.boolean(),
})
export type RecruitmentLink = z.infer<typeof recruitmentLink>

/**
 * Forms, applications and links arrive together, so one invalid link also keeps the applications
 * from loading.
 */
const recruitmentPage = pagination.extend({
  forms: z.array(recruitmentForm),
  rows: z.array(recruitmentApplication),
  links: z.array(recruitmentLink),
})
export type RecruitmentPage = z.infer<typeof recruitmentPage>

/**
 * `success` must be exactly true, so a reply with `success: false` is rejected even when it has an
 * id. Look at `pending` before using the id: 0 belongs to no record yet.
 */
const hrCommandResult = z.object({
  success: z.literal(true),
  /** 0 when the command was saved on the device. */
  id: z.number(),
  version: z.number().optional(),
  remaining: z.number().optional(),
  /** Saved on the device and not yet confirmed. */
  pending: z.boolean().optional(),
  /** Without the server's address. */
  url: z.string().optional(),
})
export type HrCommandResult = z.infer<typeof hrCommandResult>

/**
 * The report names without their prefix, taken from the shared sections: 'hr_x' would give 'x'. A
 * new `hr_` section is picked up by itself, and `export` puts the prefix back.
 */
type HrReport = Extract<ReportExportRequest['section'], `hr_${string}`> extends `hr_${infer Report}` ? Report : never

/**
 * The ids are text here, unlike the numbers in the replies. `list` passes the filters on
 * unchanged, empty ones included.
 */
export type EmployeeFilters = {
  search: string
  status: string
  branch_id: string
  department_id: string
  page: number
  page_size: number
  sort: string
}
/**
 * Every member is optional, as each tab needs different ones. `sort` is taken out, so the type
 * doesn't offer it for the workspace.
 */
export type HrWorkspaceQuery = Partial<Omit<EmployeeFilters, 'sort'>> & {
  month?: string
  date?: string
  person_id?: number
}
export type HrStatementQuery = { person_id: number; date_from?: string; date_to?: string; page: number }
export type RecruitmentQuery = { form_id: string; status: string; page: number }

export const hr = {
  notifications: () => get('/hr/api/notifications', hrNotifications),

  // The template must add the same `hr_` that `HrReport` strips, or the section would no longer
  // match the shared type.
  export: (report: HrReport, format: ReportExportRequest['format'], query: ReportQuery) =>
    desktopBridge().reports.export({ section: `hr_${report}`, format, title: 'KESTAV الموارد البشرية', query }),

  statement: (query: HrStatementQuery) => get('/hr/api/statement', employeeStatement, query),

  list: (query: EmployeeFilters) => get('/hr/api/page', hrEmployeePage, query),

  lookups: () => get('/hr/api/lookups', hrLookups),

  overview: () => get('/hr/api/overview', hrOverview),

  details: (personId: number) => get(`/hr/api/people/${personId}`, employeeDetails),

  /** `month` is YYYY-MM. */
  calendar: (personId: number, month: string) =>
    get('/hr/api/calendar', attendanceCalendar, { person_id: personId, month }),

  corrections: (page: number) => get('/hr/api/corrections', attendanceCorrections, { page }),

  // Shares its schema with `applicantFile` but not its path, so ids of employee documents and of
  // applicants' files must be kept apart.
  document: (id: number) => get(`/hr/api/documents/${id}`, fileContent),

  applicantFile: (id: number) => get(`/hr/api/applicant-files/${id}`, fileContent),

  recruitment: (query: RecruitmentQuery) => get('/hr/api/recruitment', recruitmentPage, query),

  // The query may be left out, and then just the tab is sent. `HrWorkspaceQuery` has no `tab`, so
  // by its type the spread doesn't replace the one given.
  workspace: (tab: HrWorkspaceTab, query: HrWorkspaceQuery = {}) =>
    get('/hr/api/workspace', hrWorkspacePage, { tab, ...query }),

  /** The id stays the same however often the command is sent. Throws when the payload is no JSON. */
  command: async (action: string, payload: Record<string, unknown>, id: string) => {
    // Turns the unknown payload into a checked request before anything is sent. As the method is
    // async, a failed check arrives as a rejected promise, not as a throw at the call. To repeat a
    // command, pass the same `id` again; a new one makes it a different command. The time limit is
    // 30 seconds.
    const request = kestavRequestSchema.parse({
      method: 'POST',
      path: '/hr/api/commands',
      body: { id, action, payload },
      timeoutMs: 30_000,
    })
    // The cast is for the compiler and checks nothing at run time; the `parse` above did that.
    return apiRequest(request as ApiRequest, hrCommandResult)
  },
}
