/*
 * Keeps job forms, the links made from them and the applications filed under those links, and
 * turns an accepted applicant into an employee. The tables hang together by id: a file names its
 * application, an application its link, a link its form. Of these records only the form names a
 * branch, so what a user may see is decided at the form and passed down. Commands look a record up
 * through that filter, compare the version the client last saw and only then change it. The usual
 * order is saveForm, createLink, decide until the status is accepted, then convert.
 */
import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { rowsPage } from '../company/lists'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { flag, id, number, requiredText, text } from '../http/input'
import { conflict, notFound } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { printPage } from '../output/printPage'
import { hire } from './people'
import { branchOf, payloadOf, revise } from './records'

/**
 * The literal list lets z.enum refuse other types and makes the type of a field a union of these
 * words.
 */
const FIELD_TYPES = [
  'short_text',
  'long_text',
  'number',
  'phone',
  'email',
  'date',
  'single',
  'multiple',
  'dropdown',
  'file',
  'image',
  'heading',
  'description',
  'consent',
] as const

const nullableNumber = number.nullable()
const field = z.object({
  key: z.string().min(1),
  type: z.enum(FIELD_TYPES),
  label: requiredText('اكتب اسم كل حقل.'),
  description: text,
  required: z.boolean(),
  options: z.array(z.string()),
  max_length: number,
  max_file_kb: number,
  minimum: nullableNumber,
  maximum: nullableNumber,
  order: number,
})
/**
 * Derived from the schema, so the stored fields and the check on incoming ones cannot drift apart.
 */
type Field = z.infer<typeof field>

interface Form {
  id: number
  branch_id: number
  title: string
  description: string
  fields: Field[]
  version: number
}

interface Link {
  id: number
  form_id: number
  /** As they were when the link was made. */
  fields: Field[]
  /** The last part of its public address. */
  token: string
  /**
   * Empty when the link has none. readRecruitment reports only whether one is set.
   */
  pin: string
  expires_at: string
  max_submissions: number
  active: boolean
  version: number
}

interface Application {
  id: number
  link_id: number
  status: string
  note: string
  version: number
  /**
   * Null until convert fills it in. From then on both decide and convert refuse the application.
   */
  person_id: number | null
  answers: Record<string, unknown>
  date: string
}

export const recruitmentOf = partOf(() => ({
  forms: new Table<Form>(),
  links: new Table<Link>(),
  applications: new Table<Application>(),
  files: new Table<{
    /**
     * Lists name these files without their content, which readApplicantFile hands out one at a
     * time.
     */
    id: number
    application_id: number
    field_key: string
    filename: string
    mime: string
    content: string
  }>(),
}))

const visibleForms = (call: Call) => recruitmentOf(call.company).forms.rows.filter((form) => call.sees(form.branch_id))

/**
 * A link has no branch of its own and follows its form: when the form's branch is out of the
 * user's sight, so are its links and, through applicationOf, their applications.
 */
function visibleLinks(call: Call) {
  const forms = new Set(visibleForms(call).map((form) => form.id))
  return recruitmentOf(call.company).links.rows.filter((link) => forms.has(link.form_id))
}

/**
 * Counts applications whatever their status, so rejected ones are included.
 */
const receivedBy = (company: Company, link: Link) =>
  recruitmentOf(company).applications.rows.filter((application) => application.link_id === link.id).length

export function newApplicants(call: Call) {
  const links = new Set(visibleLinks(call).map((link) => link.id))
  return recruitmentOf(call.company).applications.rows.filter(
    ({ link_id, status }) => links.has(link_id) && status === 'new',
  )
}

export function readRecruitment(call: Call) {
  const { company, query } = call
  const { applications, files } = recruitmentOf(company)
  const formId = query.number('form_id')
  const status = query.text('status')
  const links = visibleLinks(call)
  const shown = new Map(links.map((link) => [link.id, link]))
  // Applications of links the user may not see drop out first. A missing form or status leaves
  // that filter off. Since filter builds a new array, the reverse below puts later rows first
  // without disturbing the table.
  const found = applications.rows.filter((application) => {
    const link = shown.get(application.link_id)
    return link && (!formId || link.form_id === formId) && (!status || application.status === status)
  })
  return {
    ...rowsPage(query, found.reverse(), {
      show: (application) => ({
        ...application,
        fields: shown.get(application.link_id)?.fields ?? [],
        files: files.rows
          .filter((file) => file.application_id === application.id)
          .map(({ id, filename, field_key }) => ({ id, filename, field_key })),
      }),
    }),
    forms: visibleForms(call),
    links: links.map(({ token, pin, fields, ...link }) => ({
      ...link,
      received: receivedBy(company, shown.get(link.id) as Link),
      private: pin !== '',
    })),
  }
}

export function readApplicantFile(call: Call) {
  const file = recruitmentOf(call.company).files.get(call.id(), 'الملف غير موجود.')
  // Called only for its refusal: a file may be read when its application is visible to the user.
  applicationOf(call, file.application_id)
  return { filename: file.filename, mime: file.mime, content: file.content }
}

function applicationOf(call: Call, applicationId: number, version?: number) {
  const application = recruitmentOf(call.company).applications.find(applicationId)
  // An unknown id and one outside the user's branches get the same answer, so the reply does not
  // tell them apart.
  if (!application || !visibleLinks(call).some((link) => link.id === application.link_id))
    throw notFound('طلب التوظيف غير موجود.')
  if (version !== undefined) expectCurrent(version, application.version)
  return application
}

function formOf(call: Call, formId: number) {
  const form = visibleForms(call).find(({ id }) => id === formId)
  if (!form) throw notFound('الاستمارة غير موجودة.')
  return form
}

const reviewed = z.object({ application_id: id, version: number })

export const recruitmentCommands = {
  saveForm(call: Call) {
    const { form_id, version, ...sent } = payloadOf(
      call,
      z.object({
        form_id: id.optional(),
        version: number.optional(),
        title: requiredText('اكتب عنوان الاستمارة.'),
        description: text,
        branch_id: id,
        fields: z.array(field).min(1, 'أضف حقلاً واحداً على الأقل.').max(40),
      }),
    )
    // Checked for edits as well as new forms, although an edit does not move the form.
    branchOf(call, sent.branch_id)
    if (!form_id) return { id: recruitmentOf(call.company).forms.add({ ...sent, version: 1 }).id, version: 1 }
    const form = formOf(call, form_id)
    // New forms start at version 1 and revise only raises it, so an edit sent without a version
    // counts as 0 and never matches.
    expectCurrent(version ?? 0, form.version)
    // The form keeps its old branch whatever was sent, because its links and applications are seen
    // through that branch.
    return revise(form, { ...sent, branch_id: form.branch_id })
  },

  createLink(call: Call) {
    const { form_id, ...link } = payloadOf(
      call,
      z.object({
        form_id: id,
        pin: text,
        expires_at: z.iso.datetime({ offset: true, error: 'اختر تاريخ انتهاء الرابط.' }),
        max_submissions: number.pipe(z.int().min(1).max(10_000)),
      }),
    )
    const form = formOf(call, form_id)
    // The link takes the form's present field array. A later saveForm puts a new array on the form
    // instead of altering this one, so the link keeps its questions. The expiry may arrive with
    // any offset and is rewritten by timestamp, the format publicForm compares with. Twelve random
    // bytes give a token of 24 hex characters.
    const made = recruitmentOf(call.company).links.add({
      ...link,
      expires_at: timestamp(Date.parse(link.expires_at)),
      form_id: form.id,
      fields: form.fields,
      token: randomBytes(12).toString('hex'),
      active: true,
      version: 1,
    })
    return { id: made.id, version: 1, url: `/careers/${made.token}` }
  },

  setLinkState(call: Call) {
    const { link_id, version, active } = payloadOf(call, z.object({ link_id: id, version: number, active: flag }))
    const link = visibleLinks(call).find((link) => link.id === link_id)
    if (!link) throw notFound('الرابط غير موجود.')
    expectCurrent(version, link.version)
    return revise(link, { active })
  },

  decide(call: Call) {
    const { application_id, version, ...decision } = payloadOf(
      call,
      reviewed.extend({
        status: z.enum(['new', 'reviewing', 'interview', 'accepted', 'rejected', 'deferred']),
        note: text,
      }),
    )
    const application = applicationOf(call, application_id, version)
    // Once an employee exists the decision is closed, so the status stays accepted.
    if (application.person_id) throw conflict('تم تحويل المتقدم إلى موظف.')
    return revise(application, decision)
  },

  /** The applicant becomes an employee; the answer names the new file. */
  convert(call: Call) {
    const { application_id, version, employee } = payloadOf(
      call,
      reviewed.extend({
        employee: z.object({
          name: requiredText('اكتب اسم الموظف.'),
          phone: text,
          email: text,
          branch_id: id,
          job_title: text,
          joined_on: z.iso.date('اختر تاريخ التعيين.'),
          salary: number.optional(),
          salary_type: z.string().optional(),
        }),
      }),
    )
    const application = applicationOf(call, application_id, version)
    if (application.person_id) throw conflict('تم تحويل المتقدم إلى موظف مسبقاً.')
    if (application.status !== 'accepted') throw conflict('اقبل الطلب قبل تحويله إلى موظف.')
    // Hiring comes before the application is marked. If it throws, the application stays accepted
    // and unconverted and can be tried again.
    const person = hire(call, employee)
    Object.assign(application, { person_id: person.id, version: application.version + 1 })
    // This id is the new person's, not the application's.
    return { id: person.id, version: 1 }
  },
}

/** Where applicants fill in the form; this server only shows it. */
export function publicForm({ company, request }: Call) {
  // The slash before the token makes the whole last part of the path match; a path that merely
  // ends in the same characters does not.
  const link = recruitmentOf(company).links.rows.find(({ token }) => request.path.endsWith(`/${token}`))
  // Both times are compared as text, which works because both come from timestamp. An inactive,
  // expired or unknown link gets the same answer.
  if (!link?.active || link.expires_at < timestamp(company.now())) throw notFound('رابط التقديم غير متاح.')
  const form = recruitmentOf(company).forms.get(link.form_id)
  return printPage(company, {
    title: form.title,
    table: { columns: ['الحقل', 'الوصف'], rows: link.fields.map(({ label, description }) => [label, description]) },
  })
}
