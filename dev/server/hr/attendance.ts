import { z } from 'zod'
import { addDays, baghdadClock } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { rowsPage, sum } from '../company/lists'
import type { Person } from '../company/records'
import { addMonths, baghdadMoment, businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { date, flag, id, number, requiredText } from '../http/input'
import { conflict, invalid, notFound } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { leaveOn } from './leave'
import {
  type AttendanceRecord,
  branchOf,
  hrOf,
  payloadOf,
  personName,
  personOf,
  remember,
  revise,
  type Shift,
  today,
  touch,
  visiblePeople,
} from './records'

const minutesBetween = (from: string, to: string) => Math.floor((Date.parse(to) - Date.parse(from)) / 60_000)
/** The clock in Baghdad, hh:mm. */
const clock = (moment: string | null) => (moment ? baghdadClock(moment) : '')
const weekday = (day: string) => (new Date(day).getUTCDay() + 6) % 7
const crossesMidnight = (shift: Shift) => shift.ends <= shift.starts

function shiftOn(company: Company, personId: number, day: string) {
  const { assignments, shifts } = hrOf(company)
  const current = assignments.findLast(
    ({ person_id, effective_from }) => person_id === personId && effective_from <= day,
  )
  return shifts.find(current?.shift_id)
}

const exceptionOn = (company: Company, branchId: number, day: string) =>
  hrOf(company).calendar.rows.find(({ branch_id, on_date }) => branch_id === branchId && on_date === day)

const dayKey = (personId: number, day: string) => `${personId} ${day}`
const recordOn = (company: Company, personId: number, day: string) =>
  hrOf(company).attendanceByDay.get(dayKey(personId, day))

export function addAttendance(company: Company, fields: Omit<AttendanceRecord, 'id' | 'version'>) {
  const { attendance, attendanceByDay } = hrOf(company)
  const record = attendance.add({ ...fields, version: 1 })
  attendanceByDay.set(dayKey(record.person_id, record.date), record)
  return record
}

/** What became of a working day. */
function stateOn(company: Company, person: Person, day: string, shift: Shift | undefined, isLate: boolean) {
  if (recordOn(company, person.id, day)) return isLate ? 'late' : 'present'
  if (leaveOn(company, person.id, day)) return 'leave'
  if (!shift) return 'unscheduled'
  const exception = exceptionOn(company, person.branch_id, day)
  if (exception ? !exception.working : !shift.weekdays.includes(weekday(day))) return 'holiday'
  const isOver = timestamp(company.now()) > baghdadMoment(day, shift.starts)
  return day < person.joined_on || !isOver ? 'scheduled' : 'absent'
}

/** Somebody's working day, with or without a record of it. */
export function attendanceOn(company: Company, person: Person, day: string) {
  const record = recordOn(company, person.id, day)
  const shift = shiftOn(company, person.id, day)
  const minutes = { worked_minutes: 0, late_minutes: 0, overtime_minutes: 0, early_minutes: 0 }
  if (record && shift) {
    const starts = baghdadMoment(day, shift.starts)
    const ends = baghdadMoment(crossesMidnight(shift) ? addDays(day, 1) : day, shift.ends)
    const late = minutesBetween(starts, record.check_in_at)
    if (late > shift.grace_minutes) minutes.late_minutes = late
    if (record.check_out_at) {
      const past = minutesBetween(ends, record.check_out_at)
      minutes.early_minutes = Math.max(0, -past)
      if (shift.overtime_enabled) minutes.overtime_minutes = Math.max(0, past)
    }
  }
  if (record?.check_out_at) {
    const present = minutesBetween(record.check_in_at, record.check_out_at)
    minutes.worked_minutes = Math.max(0, present - (shift?.break_minutes ?? 0))
  }
  return {
    id: record?.id ?? null,
    date: day,
    state: stateOn(company, person, day, shift, minutes.late_minutes > 0),
    check_in: clock(record?.check_in_at ?? null),
    check_out: clock(record?.check_out_at ?? null),
    check_in_at: record?.check_in_at ?? null,
    check_out_at: record?.check_out_at ?? null,
    ...minutes,
    version: record?.version ?? 0,
    shift: shift ?? null,
  }
}

/** The days of a month (YYYY-MM). */
export function daysOf(month: string) {
  const next = addMonths(`${month}-01`, 1)
  const days: string[] = []
  for (let day = `${month}-01`; day < next; day = addDays(day, 1)) days.push(day)
  return days
}

export function attendanceRows(call: Call, people: Person[], day: string, month: string) {
  const { company } = call
  const days = day ? [day] : daysOf(month).filter((date) => date <= today(company))
  return people.flatMap((person) =>
    days.toReversed().map((date) => ({ ...personName(company, person.id), ...attendanceOn(company, person, date) })),
  )
}

export function calendar(call: Call) {
  const { company, query } = call
  const person = personOf(call, query.number('person_id'), 'hr.attendance.view')
  const month = query.text('month') || today(company).slice(0, 7)
  return {
    month,
    person_id: person.id,
    rows: daysOf(month).map((day) => {
      const { id, date, state, check_in, check_out, worked_minutes, shift } = attendanceOn(company, person, day)
      const holiday = exceptionOn(company, person.branch_id, day)
      const leave = leaveOn(company, person.id, day)
      return {
        id,
        date,
        state,
        check_in,
        check_out,
        worked_minutes,
        shift,
        holiday: holiday && !holiday.working ? holiday.title : '',
        leave_days: leave ? (leave.half_day ? 0.5 : 1) : 0,
      }
    }),
  }
}

/** The working day that a moment belongs to: before the end of a night shift that is still the day before. */
function workingDay(company: Company, personId: number, moment: string) {
  const day = businessDate(moment)
  const before = addDays(day, -1)
  const shift = shiftOn(company, personId, before)
  return shift && crossesMidnight(shift) && clock(moment) <= shift.ends ? before : day
}

const moment = z.iso.datetime({ offset: true }).transform((value) => timestamp(Date.parse(value)))
const optionalMoment = z.union([moment, z.literal('')]).default('')

const event = z.object({
  person_id: id,
  event: z.enum(['check_in', 'check_out']),
  occurred_at: moment,
  attendance_id: id.optional(),
  check_in_command_id: z.uuid().optional(),
})

export const attendanceCommands = {
  record(call: Call) {
    const { company } = call
    const sent = payloadOf(call, event)
    const person = personOf(call, sent.person_id, 'hr.attendance.record')
    if (sent.occurred_at > timestamp(company.now().getTime() + 5 * 60_000)) throw invalid('وقت الحدث لم يأتِ بعد.')
    const day = workingDay(company, person.id, sent.occurred_at)
    let record = recordOn(company, person.id, day)
    if (sent.event === 'check_in') {
      if (record) throw conflict(`حضور ${person.name} مسجل لهذا اليوم.`)
      const { id: command_id } = call.read(z.object({ id: z.string() }))
      record = addAttendance(company, {
        person_id: person.id,
        date: day,
        check_in_at: sent.occurred_at,
        check_out_at: null,
        command_id,
      })
    } else {
      record =
        hrOf(company).attendance.rows.find(
          ({ id, person_id, command_id }) =>
            person_id === person.id && (id === sent.attendance_id || command_id === sent.check_in_command_id),
        ) ?? record
      if (!record) throw conflict(`لا يوجد حضور مسجل لـ ${person.name}.`)
      if (record.check_out_at) throw conflict(`انصراف ${person.name} مسجل لهذا اليوم.`)
      if (sent.occurred_at < record.check_in_at) throw invalid('وقت الانصراف قبل وقت الحضور.')
      record.check_out_at = sent.occurred_at
      record.version++
    }
    remember(company, person.id, `attendance.${sent.event}`, record.date)
    return { id: record.id, version: record.version, attendance: attendanceOn(company, person, record.date) }
  },

  correct(call: Call) {
    const { attendance_id, version, ...times } = payloadOf(
      call,
      z.object({
        attendance_id: id,
        version: number,
        check_in: moment,
        check_out: optionalMoment,
        reason: requiredText('اكتب سبب التصحيح.'),
      }),
    )
    const record = recordOf(call, attendance_id)
    expectCurrent(version, record.version)
    return change(call.company, record, times)
  },

  requestCorrection(call: Call) {
    const { company } = call
    const { attendance_version, ...wanted } = payloadOf(
      call,
      z.object({
        person_id: id,
        attendance_id: id,
        attendance_version: number,
        check_in: moment,
        check_out: optionalMoment,
        reason: requiredText('اكتب سبب طلب التصحيح.'),
      }),
    )
    const person = personOf(call, wanted.person_id, 'hr.attendance.record')
    const record = hrOf(company).attendance.get(wanted.attendance_id, 'سجل الدوام غير موجود.')
    if (record.person_id !== person.id) throw notFound('سجل الدوام غير موجود.')
    expectCurrent(attendance_version, record.version)
    const { id: request, version } = hrOf(company).corrections.add({
      ...wanted,
      status: 'pending',
      decision: '',
      date: timestamp(company.now()),
      version: 1,
    })
    return { id: request, version }
  },

  decideCorrection(call: Call) {
    const { company } = call
    const { correction_id, version, status, reason } = payloadOf(
      call,
      z.object({
        correction_id: id,
        version: number,
        status: z.enum(['approved', 'rejected']),
        reason: requiredText('اكتب سبب القرار.'),
      }),
    )
    const correction = hrOf(company).corrections.get(correction_id, 'طلب التصحيح غير موجود.')
    const record = recordOf(call, correction.attendance_id)
    expectCurrent(version, correction.version)
    if (correction.status !== 'pending') throw conflict('تم البت بطلب التصحيح مسبقاً.')
    if (status === 'approved') change(company, record, correction)
    return revise(correction, { status, decision: reason })
  },

  createShift(call: Call) {
    const shift = payloadOf(
      call,
      z.object({
        branch_id: id,
        name: requiredText('اكتب اسم الوردية.'),
        starts: clockTime,
        ends: clockTime,
        weekdays: z.array(z.int().min(0).max(6)).min(1, 'اختر أيام العمل.'),
        break_minutes: number,
        grace_minutes: number,
        overtime_enabled: flag,
      }),
    )
    branchOf(call, shift.branch_id)
    return { id: hrOf(call.company).shifts.add({ ...shift, version: 1 }).id }
  },

  assignShift(call: Call) {
    const { person_id, version, ...assignment } = payloadOf(
      call,
      z.object({ person_id: id, version: number, shift_id: id, effective_from: date }),
    )
    const person = personOf(call, person_id, 'hr.shifts.manage')
    return giveShift(call.company, person, assignment, version)
  },

  saveDay(call: Call) {
    const { company } = call
    const { version, ...day } = payloadOf(
      call,
      z.object({
        branch_id: id,
        on_date: date,
        title: requiredText('اكتب اسم المناسبة.'),
        working: flag,
        version: number.optional(),
      }),
    )
    branchOf(call, day.branch_id)
    const existing = exceptionOn(company, day.branch_id, day.on_date)
    if (!existing) return { id: hrOf(company).calendar.add({ ...day, version: 1 }).id }
    expectCurrent(version ?? 0, existing.version)
    return revise(existing, day)
  },
}

const clockTime = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'وقت الدوام غير صحيح.')

export function giveShift(
  company: Company,
  person: Person,
  { shift_id, effective_from }: { shift_id: number; effective_from: string },
  version?: number,
) {
  const { assignments, shifts } = hrOf(company)
  const shift = shifts.get(shift_id, 'الوردية غير موجودة.')
  if (shift.branch_id !== person.branch_id) throw conflict('الوردية لفرع آخر.')
  const file = touch(company, person, version)
  assignments.push({ person_id: person.id, shift_id, effective_from })
  assignments.sort((a, b) => (a.effective_from < b.effective_from ? -1 : a.effective_from > b.effective_from ? 1 : 0))
  remember(company, person.id, 'shift.assign', shift.name)
  return { id: person.id, version: file.version }
}

function recordOf(call: Call, attendanceId: number) {
  const record = hrOf(call.company).attendance.get(attendanceId, 'سجل الدوام غير موجود.')
  personOf(call, record.person_id, 'hr.attendance.approve')
  return record
}

function change(company: Company, record: AttendanceRecord, times: { check_in: string; check_out: string }) {
  if (times.check_out && times.check_out < times.check_in) throw invalid('وقت الانصراف قبل وقت الحضور.')
  record.check_in_at = times.check_in
  record.check_out_at = times.check_out || null
  record.version++
  remember(company, record.person_id, 'attendance.correct', record.date)
  return { id: record.id, version: record.version }
}

export function corrections(call: Call) {
  const { company, query } = call
  const people = new Set(visiblePeople(call, 'hr.attendance.approve').map((person) => person.id))
  const found = hrOf(company).corrections.rows.filter(({ person_id }) => people.has(person_id))
  const { page_size, ...page } = rowsPage(query, found.toReversed(), {
    show: ({ person_id, check_in, check_out, reason, attendance_id, ...correction }) => ({
      ...correction,
      ...personName(company, person_id),
      detail: { check_in, check_out, reason },
    }),
  })
  return page
}

/** How a month went, for the payroll. */
export function monthOf(company: Company, person: Person, month: string) {
  const now = today(company)
  const days = daysOf(month)
    .filter((day) => day < now && day >= person.joined_on)
    .map((day) => attendanceOn(company, person, day))
  return {
    days: days.filter((day) => day.id !== null).length,
    absences: days.filter((day) => day.state === 'absent').length,
    late_minutes: sum(days, (day) => day.late_minutes),
    overtime_minutes: sum(days, (day) => day.overtime_minutes),
    worked_minutes: sum(days, (day) => day.worked_minutes),
  }
}
