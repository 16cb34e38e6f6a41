import { useState } from 'react'
import { finance, type ReconciliationStatement } from '../../../api/kestav/finance'
import { formatDateTime } from '../../../format'
import { DRAFT_SCOPE } from '../../../marks'
import { BusyButton } from '../../../ui/BusyButton'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { DrawerSection, PartLoading } from '../DrawerRead'
import { FormFailure } from '../FinanceDrawer'
import { FinanceSelect } from '../FinanceSelect'
import { FinanceStatusChip } from '../FinanceStatusChip'
import { useFinanceCommand } from '../useFinanceCommand'

type Match = { id: number; line_id: number; ledger_key: string; reason: string }

/** Earlier bank statements, each line beside the movement of the account that it belongs to. */
export function ReconciliationMatching() {
  const list = useRead({ queryKey: ['finance', 'reconciliations'], queryFn: finance.reconciliations })
  const match = useFinanceCommand<Match>('unkeyed', {
    // Every press is a new command: a line that is matched already is refused.
    send: ({ body }) => finance.command('reconciliation.match', body),
  })
  return (
    <DrawerSection title="الكشوف السابقة والمطابقة اليدوية">
      <FailureNote error={list.error} missing="الكشوف السابقة" />
      <PartLoading read={list}>جارٍ تحميل الكشوف…</PartLoading>
      {list.data?.items.map((statement) => (
        <Statement
          key={statement.id}
          statement={statement}
          busy={match.isPending}
          onMatch={(line) => match.submit(() => ({ ...line, id: statement.id }))}
        />
      ))}
      <FormFailure error={match.error} says={match.says} />
    </DrawerSection>
  )
}

type StatementProps = {
  statement: ReconciliationStatement
  busy: boolean
  onMatch: (match: Omit<Match, 'id'>) => void
}

const Statement = ({ statement, busy, onMatch }: StatementProps) => (
  <section className="border-b border-line py-2" aria-label={`كشف #${statement.id}`}>
    <div className="flex items-center justify-between">
      <b>
        <Sentence text={`كشف #${statement.id} · ${statement.starts_on} — ${statement.ends_on}`} />
      </b>
      <FinanceStatusChip state={statement.status} />
    </div>
    <p className="k-soft text-xs">
      <Sentence text={`فرق الرصيد: ${formatAmount(statement.difference)}`} />
    </p>
    {statement.lines.map((line) => (
      <StatementLine key={line.id} {...{ statement, line, busy, onMatch }} />
    ))}
  </section>
)

function StatementLine({
  statement,
  line,
  busy,
  onMatch,
}: StatementProps & { line: ReconciliationStatement['lines'][number] }) {
  const [chosen, setChosen] = useState('')
  const [reason, setReason] = useState('')
  const taken = statement.lines.map(({ ledger_key }) => ledger_key)
  const candidates = statement.candidates.filter(({ key, amount }) => amount === line.amount && !taken.includes(key))
  // Another line may have taken it meanwhile.
  const isChosen = candidates.some(({ key }) => key === chosen)
  return (
    <div className="grid gap-2 py-2" {...DRAFT_SCOPE}>
      <span>
        <Sentence text={`${formatDateTime(line.date)} · ${formatAmount(line.amount)} · ${line.reference}`} />
      </span>
      {line.ledger_key ? (
        <span className="k-good">✓ مطابق</span>
      ) : (
        <>
          <FinanceSelect
            aria-label={`حركة الحساب للسطر ${line.id}`}
            placeholder="اختر حركة مطابقة للمبلغ…"
            value={isChosen ? chosen : ''}
            onChange={setChosen}
            options={candidates.map(({ key, date, note }) => ({
              value: key,
              label: `${formatDateTime(date)} · ${note}`,
            }))}
          />
          <div className="flex gap-2">
            <input
              className="k-input"
              aria-label={`سبب المطابقة للسطر ${line.id}`}
              placeholder="سبب اختيار الحركة"
              value={reason}
              onChange={(event) => setReason(event.target.value)}
            />
            <BusyButton
              className="k-btn"
              busy={busy}
              busyLabel="مطابقة السطر"
              disabled={!isChosen || !reason.trim()}
              onClick={() => onMatch({ line_id: line.id, ledger_key: chosen, reason })}
            >
              مطابقة السطر
            </BusyButton>
          </div>
        </>
      )}
    </div>
  )
}
