import type { AuditLine } from '../../../shared/inventoryAudit'
import type { KestavResponse } from '../../../shared/ipc'
import type { OfflineDatabase } from '../../store/offlineDatabase'
import { localSuccess, rejected } from '../journals/journalReplies'
import type { OfflineContext } from '../offlineContext'
import type { AuditCommand } from './auditCommands'
import { AuditCopies } from './auditCopies'
import { type AuditJournal, type SavedAuditCommand, targetOf } from './auditJournal'
import { NOT_PREPARED } from './auditReads'

/** The right to save one count of a line that was prepared on this device. */
type Ticket = {
  scope: string
  sessionId: number
  line: AuditLine
  ticket: string
  version: number
  /** Only for who may see the system's figures. */
  expected?: number
}

const TICKET_LIFE_MS = 24 * 60 * 60 * 1000
const MOST_PIECES = 1_000_000_000
const LONGEST_NOTE = 2_000

/** Counts lines without the server. The counts wait in the journal until the user sends them. */
export class OfflineCounting {
  /** Lost with the process: an unfinished count is begun anew. */
  private readonly tickets = new Map<string, Ticket>()

  constructor(
    private readonly store: OfflineDatabase,
    private readonly journal: AuditJournal,
    private readonly now: () => number,
  ) {}

  /** The ticket that the command carries, when it was opened here by the same user. */
  ticketOf({ body }: AuditCommand, scope: string): Ticket | undefined {
    const ticket = this.tickets.get(String(body.ticket))
    return ticket?.scope === scope ? ticket : undefined
  }

  begin({ session_id, line_id, body }: AuditCommand, context: OfflineContext): KestavResponse {
    const copies = new AuditCopies(this.store, context)
    const session = copies.sessions().find((session) => session.id === session_id)
    if (session?.status !== 'counting') return NOT_PREPARED
    const prepared = line_id === null ? undefined : copies.line(session.id, line_id)
    if (!prepared) return NOT_PREPARED

    const { line, ticket, version, issued } = prepared
    if (this.now() - Date.parse(issued) > TICKET_LIFE_MS) {
      return rejected('لقطة الجرد انتهت؛ نزّل لقطة جديدة وأعد العد')
    }
    if (this.isSent(copies.scope, targetOf({ session_id, line_id }))) {
      return rejected('هذه العملية تحتاج حسم المزامنة أولاً؛ لا تستبدل نتيجة غير مؤكدة')
    }
    if (line.version !== body.version) return rejected('حدّث بطاقة الصنف قبل العد')

    const expected = expectedOf(line, context)
    const held = { scope: copies.scope, sessionId: session.id, line, ticket, version }
    this.tickets.set(ticket, { ...held, ...(expected !== null && { expected }) })
    return localSuccess(
      {
        session_id,
        line_id,
        version,
        ticket,
        started_at: issued,
        ...(expected !== null && { expected_quantity: expected }),
      },
      'offline',
    )
  }

  cancel(ticket: Ticket, { session_id, line_id, body }: AuditCommand): KestavResponse {
    this.tickets.delete(ticket.ticket)
    return localSuccess({ session_id, line_id, version: body.version }, 'offline')
  }

  /** One write for all three: a crash in between would count twice or not at all. */
  async save(ticket: Ticket, command: AuditCommand, context: OfflineContext): Promise<KestavResponse> {
    const { body, session_id, key } = command
    const { quantity, notes = '' } = body
    const isWholeNumber = typeof quantity === 'number' && Number.isSafeInteger(quantity)
    if (!isWholeNumber || quantity < 0 || quantity > MOST_PIECES || !isNote(notes)) {
      return rejected('أدخل عدداً صحيحاً وملاحظة ضمن الحد المسموح', 400)
    }
    const { scope, line, version, expected = null } = ticket
    const target = targetOf({ session_id, line_id: line.id })
    if (this.isSent(scope, target)) {
      return rejected('حُسم إرسال هذه العملية؛ أكّد نتيجتها قبل أي تعديل محلي')
    }
    if (session_id !== ticket.sessionId || body.version !== version || body.line_id !== line.id) {
      return rejected('تذكرة العد المحلي غير صالحة')
    }

    const now = this.now()
    const counted = countedLine(line, { quantity, notes, expected }, now, context)
    const { counted_at } = counted
    const request = { ...command.request, body: { ...body, action: 'save_offline_count', counted_at } }
    const copies = new AuditCopies(this.store, context)
    await this.store.write(() => {
      this.journal.removePending(scope, target)
      const count = { scope, key, session_id, line_id: line.id, action: 'save_offline_count', request } as const
      this.journal.add(count, 'pending', now)
      copies.changeLine(ticket.sessionId, counted)
      copies.note(ticket.sessionId, {
        line_id: line.id,
        action: 'save_offline_count',
        created: now,
        detail: { before: line.counted_quantity, after: quantity, notes, offline: true },
      })
    })
    this.tickets.delete(ticket.ticket)
    return localSuccess({ session_id, line_id: line.id, version, queued: true }, 'offline')
  }

  /** The server took a count: as long as others wait here, the session is read from the copies, which lack it. */
  showServerCount({ session_id, line_id, payload }: SavedAuditCommand, version: number, context: OfflineContext): void {
    if (session_id === null || line_id === null) return
    const copies = new AuditCopies(this.store, context)
    const line = copies.line(session_id, line_id)?.line
    if (!line) return
    const { quantity, notes = '' } = JSON.parse(payload).body
    const count = { quantity, notes, expected: expectedOf(line, context) }
    copies.renewLine(session_id, { ...countedLine(line, count, this.now(), context), version })
  }

  /** The server may know the line's last count, so that a newer one must not take its place. */
  private isSent(scope: string, target: string): boolean {
    const open = this.journal.open(scope, target)
    return open !== undefined && open.state !== 'pending'
  }
}

/** What the system says is there; null for who may not see it. */
function expectedOf(line: AuditLine, { session }: OfflineContext): number | null {
  if (!session.permissions.includes('inventory.audit.system')) return null
  return line.current_quantity ?? line.expected_quantity ?? line.baseline_quantity
}

type Count = { quantity: number; notes: string; expected: number | null }

function countedLine(line: AuditLine, { quantity, notes, expected }: Count, now: number, { session }: OfflineContext) {
  const difference = expected === null ? null : quantity - expected
  return {
    ...line,
    counted_quantity: quantity,
    notes,
    counted_at: new Date(now).toISOString(),
    counted_by: session.user.id,
    expected_quantity: expected,
    difference,
    status: statusOf(difference),
    resolution: 'unreviewed',
    resolution_note: '',
    reviewed_at: null,
    reviewed_by: null,
  } satisfies AuditLine
}

const isNote = (notes: unknown): notes is string => typeof notes === 'string' && notes.length <= LONGEST_NOTE

function statusOf(difference: number | null): AuditLine['status'] {
  if (difference === null) return 'counted'
  if (difference === 0) return 'matched'
  return difference < 0 ? 'shortage' : 'surplus'
}
