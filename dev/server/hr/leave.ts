/*
 * Handles leave from request to decision and cancellation, and keeps the yearly balance per person
 * and type. No balance is stored: it is worked out from the approved leaves each time, so a change
 * of status is enough to take days or give them back. Limits are kept in half days and shown in
 * days. Dates are compared as text, which works because they are written year first.
 */
import { z } from 'zod'
import { DAY_MS } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import type { Person } from '../company/records'
import type { Call } from '../http/call'
import { date, flag, id, number, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import {
  hrOf,
  type Leave,
  type LeaveType,
  payloadOf,
  personName,
  personOf,
  remember,
  revise,
  today,
  touch,
} from './records'

/**
 * Both ends belong to the leave, and a half day is found like a whole one.
 */
export const leaveOn = (company: Company, personId: number, day: string) =>
  hrOf(company).leaves.rows.find(
    ({ person_id, status, starts, ends }) =>
      person_id === personId && status === 'approved' && starts <= day && day <= ends,
  )

/**
 * The 1 counts the first day too: from the 1st to the 3rd is a difference of 2, so 3 days.
 */
const daysOf = ({ starts, ends, half_day }: Pick<Leave, 'starts' | 'ends' | 'half_day'>) =>
  half_day ? 0.5 : (Date.parse(ends) - Date.parse(starts)) / DAY_MS + 1

/** Days taken in a year, and days left; null where there is no limit. */
function balanceOf(company: Company, personId: number, type: LeaveType, year: string) {
  const { leaves, entitlements } = hrOf(company)
  // Only approved leaves use up days. A leave over New Year counts wholly in the year it starts.
  const taken = leaves.rows.filter(
    (leave) =>
      leave.person_id === personId &&
      leave.type_id === type.id &&
      leave.status === 'approved' &&
      leave.starts.startsWith(year),
  )
  const used = sum(taken, daysOf)
  // A person's own entitlement goes before the type's, and an entitlement of 0 holds, as only a
  // missing one falls through.
  const halfDays = entitlements.get(`${personId} ${type.id}`) ?? type.yearly_half_days
  // With 21 half days and 3 days used, 10.5 - 3 leaves 7.5.
  return { used, remaining: halfDays === null ? null : halfDays / 2 - used }
}

export const leaveBalances = (company: Company, person: Person) =>
  hrOf(company).leaveTypes.rows.map((type) => ({
    id: type.id,
    name: type.name,
    ...balanceOf(company, person.id, type, today(company).slice(0, 4)),
  }))

export const showLeave = (company: Company, leave: Leave) => ({
  ...personName(company, leave.person_id),
  id: leave.id,
  version: leave.version,
  status: leave.status,
  type: hrOf(company).leaveTypes.get(leave.type_id).name,
  starts: leave.starts,
  ends: leave.ends,
  days: daysOf(leave),
  reason: leave.reason,
})

/** Refuses what the person has no days left for. */
function expectBalance(company: Company, leave: Pick<Leave, 'person_id' | 'type_id' | 'starts' | 'ends' | 'half_day'>) {
  const type = hrOf(company).leaveTypes.get(leave.type_id, 'نوع الإجازة غير موجود.')
  // The year comes from the leave's start, so a request for next January is held against next
  // year's days.
  const { remaining } = balanceOf(company, leave.person_id, type, leave.starts.slice(0, 4))
  // Using up the balance exactly is allowed: 2 days pass when 2 remain, 2.5 would not.
  if (remaining !== null && daysOf(leave) > remaining) throw conflict(`المتبقي من ${type.name} ${remaining} يوم فقط.`)
}

/**
 * The common gate for decide and cancel: the leave exists, the caller may approve for this person,
 * the version is current, and the status is the expected one.
 */
function decided(call: Call, leaveId: number, version: number, state: Leave['status']) {
  const leave = hrOf(call.company).leaves.get(leaveId, 'طلب الإجازة غير موجود.')
  personOf(call, leave.person_id, 'hr.leave.approve')
  expectCurrent(version, leave.version)
  if (leave.status !== state) throw conflict('حالة الإجازة لا تسمح بهذا الإجراء.')
  return leave
}

export const leaveCommands = {
  request(call: Call) {
    const { company } = call
    const leave = payloadOf(
      call,
      z.object({ person_id: id, type_id: id, starts: date, ends: date, half_day: flag, reason: text }),
    )
    const person = personOf(call, leave.person_id, 'hr.leave.manage')
    if (leave.ends < leave.starts) throw invalid('تاريخ نهاية الإجازة قبل بدايتها.')
    if (leave.half_day && leave.ends !== leave.starts) throw invalid('نصف اليوم يكون ليوم واحد.')
    // Ranges that share even one day overlap, so a second half day on the same date is refused.
    // Rejected and cancelled leaves no longer stand in the way.
    const overlaps = hrOf(company).leaves.rows.some(
      (other) =>
        other.person_id === person.id &&
        ['pending', 'approved'].includes(other.status) &&
        other.starts <= leave.ends &&
        other.ends >= leave.starts,
    )
    if (overlaps) throw conflict('توجد إجازة أخرى ضمن هذه الفترة.')
    // Other pending requests are not deducted here, so several may each fit alone; decide checks
    // again for that reason.
    expectBalance(company, leave)
    remember(company, person.id, 'leave.request', leave.starts)
    const { id: leaveId, version } = hrOf(company).leaves.add({ ...leave, status: 'pending', version: 1 })
    return { id: leaveId, version }
  },

  decide(call: Call) {
    const { leave_id, version, status } = payloadOf(
      call,
      z.object({ leave_id: id, version: number, status: z.enum(['approved', 'rejected']) }),
    )
    const leave = decided(call, leave_id, version, 'pending')
    // Days may have been used since the request. This leave is still pending, so it is not yet
    // among the used days and is not counted twice.
    if (status === 'approved') expectBalance(call.company, leave)
    return revise(leave, { status })
  },

  cancel(call: Call) {
    const { leave_id, version } = payloadOf(
      call,
      z.object({ leave_id: id, version: number, reason: requiredText('اكتب سبب الإلغاء.') }),
    )
    // Only an approved leave can be cancelled; its days return to the balance because balanceOf no
    // longer finds it.
    const leave = decided(call, leave_id, version, 'approved')
    return revise(leave, { status: 'cancelled' })
  },

  setEntitlement(call: Call) {
    const { company } = call
    const { person_id, version, type_id, yearly_half_days } = payloadOf(
      call,
      z.object({ person_id: id, version: number, type_id: id, yearly_half_days: halfDays }),
    )
    const person = personOf(call, person_id, 'hr.settings.manage')
    // Looked up before touch, so an unknown type is refused while the person's file is still
    // unchanged.
    hrOf(company).leaveTypes.get(type_id, 'نوع الإجازة غير موجود.')
    // The version sent and returned is that of the person's file; the entitlement has none of its
    // own.
    const file = touch(company, person, version)
    // The key must be built the same way as in balanceOf, or the entitlement would never be found.
    hrOf(company).entitlements.set(`${person.id} ${type_id}`, yearly_half_days)
    return { id: person.id, version: file.version }
  },

  createType(call: Call) {
    const type = payloadOf(
      call,
      z.object({ name: requiredText('اكتب اسم نوع الإجازة.'), paid: flag, yearly_half_days: halfDays }),
    )
    const { leaveTypes } = hrOf(call.company)
    // Names are compared exactly, so a difference in spelling or case makes a new type.
    if (leaveTypes.rows.some(({ name }) => name === type.name)) throw conflict('نوع الإجازة موجود مسبقاً.')
    return { id: leaveTypes.add(type).id }
  },
}

/**
 * Counts halves, so 1 stands for half a day. Declared below its users, which works because they
 * read it only when a command runs.
 */
const halfDays = number.refine((value) => Number.isInteger(value) && value >= 0, 'عدد أنصاف الأيام غير صحيح.')
