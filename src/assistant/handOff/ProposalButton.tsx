import { ArrowLeft, FilePen } from 'lucide-react'
import { useState } from 'react'
import { draftSchemas, validateDraft } from '../../navigation/assistantDrafts'
import type { Proposal } from '../../navigation/assistantStore'
import { navigateTo } from '../../navigation/navigateTo'
import { BusyButton } from '../../ui/BusyButton'
import { arabicMessage } from '../arabicMessage'
import { draftFieldLabel } from '../engine/resultMeasures'
import { applyProposal } from './applyProposal'
import './draft.css'

/** What an answer offers to open or to prepare. */
export const ProposalButton = ({ proposal }: { proposal: Proposal }) =>
  proposal.kind === 'prepare' ? (
    <ProposalCard proposal={proposal} />
  ) : (
    <button type="button" className="k-btn sm" onClick={() => navigateTo(proposal.target)}>
      <ArrowLeft className="i" />
      {proposal.title}
    </button>
  )

type Stage = 'idle' | 'checking' | 'handed off'

function ProposalCard({ proposal }: { proposal: Extract<Proposal, { kind: 'prepare' }> }) {
  const [stage, setStage] = useState<Stage>('idle')
  const [error, setError] = useState('')
  const { fields, refusal } = checked(proposal)

  async function review() {
    setError('')
    setStage('checking')
    try {
      await applyProposal(proposal)
      setStage('handed off')
    } catch (failure) {
      setError(arabicMessage(failure, 'تعذر تجهيز النموذج'))
      setStage('idle')
    }
  }

  return (
    <section className="assistant-draft" aria-label={proposal.title}>
      <h4>
        <FilePen className="i" />
        {proposal.title}
      </h4>
      <p className="hint">
        مقترح غير محفوظ. راجع الحقول، ثم أكمل الأطراف والحسابات والخيارات داخل النموذج الأصلي. الأسعار الحالية للفاتورة
        تُقرأ من كيستاف.
      </p>
      <dl>
        {fields.map(([name, value]) => (
          <div key={name}>
            <dt>{draftFieldLabel(name)}</dt>
            <dd dir="auto">{typeof value === 'object' ? JSON.stringify(value) : String(value)}</dd>
          </div>
        ))}
      </dl>
      {(refusal || error) && (
        <p className="k-note" data-tone="danger" role="alert">
          {refusal || error}
        </p>
      )}
      <BusyButton
        className="k-btn primary sm"
        busy={stage === 'checking'}
        busyLabel="أتحقق…"
        disabled={refusal !== '' || stage === 'handed off'}
        onClick={review}
      >
        {stage === 'handed off' ? 'تم فتح المقترح للمراجعة' : 'مراجعة في النموذج الأصلي'}
      </BusyButton>
    </section>
  )
}

function checked({ action, fields }: Extract<Proposal, { kind: 'prepare' }>) {
  try {
    const valid = validateDraft(action, fields) as Record<string, unknown>
    const names = Object.keys(draftSchemas[action].shape).filter((name) => valid[name] !== undefined)
    return { fields: names.map((name): [string, unknown] => [name, valid[name]]), refusal: '' }
  } catch (error) {
    return { fields: [], refusal: arabicMessage(error, 'مسودة غير صالحة') }
  }
}
