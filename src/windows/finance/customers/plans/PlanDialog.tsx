import { type ReactNode, useRef } from 'react'
import { ConnectionStore } from '../../../../state/connection'
import { BusyButton } from '../../../../ui/BusyButton'
import type { FormWrite } from '../../../../ui/dialogs/FormDialog'
import { FormModal } from '../../../../ui/dialogs/FormModal'
import { useUnfinishedField } from '../../../../ui/dialogs/useUnfinishedField'
import { type UnsavedQuestion, useUnsavedQuestion } from '../../../../ui/dialogs/useUnsavedQuestion'
import { FeatureExplainer } from '../../../../ui/FeatureExplainer'
import { useSubmitKey } from '../../../../ui/keys/useSubmitKey'
import { isOutcomeOpen, Refusal } from '../../../../ui/writes/failures'
import { FormFailure } from '../../FinanceDrawer'

type PlanDialogProps = {
  title: string
  subtitle: string
  explainer: { label: string; text: string }
  closeLabel: string
  save: FormWrite & { isFrozen: boolean }
  isReloading: boolean
  isChanged: boolean
  isReady: boolean
  saveLabel: string
  reloadLabel: string
  questions: { reload: UnsavedQuestion; close: UnsavedQuestion }
  onSubmit: () => void
  onReload: () => void
  onClose: () => void
  children: (form: PlanForm) => ReactNode
}

type PlanForm = {
  /** Nothing can be changed now. */
  isBusy: boolean
  /** Runs the action, after a question if something would be lost. */
  before: ReturnType<typeof useUnsavedQuestion>['before']
}

/** The frame of the dialogs that work on a customer's instalments. */
export function PlanDialog({ save, isReloading, isChanged, isReady, questions, ...props }: PlanDialogProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const unsaved = useUnsavedQuestion(isChanged)
  const isBusy = save.locked === true || isReloading
  // Somebody may have lost the right to repeat it. The request stays among the saved ones.
  const isStuck = save.isFrozen && !save.isPending && !isOutcomeOpen(save.error)
  const canSave = online && !save.isPending && !isReloading && (isReady || save.isFrozen)
  const place = useRef<HTMLDivElement>(null)
  const unfinished = useUnfinishedField(place)
  const submit = () => canSave && !unfinished.refuse() && props.onSubmit()
  useSubmitKey(submit)
  return (
    <>
      <FormModal
        wide
        title={props.title}
        subtitle={props.subtitle}
        actions={<FeatureExplainer {...props.explainer} />}
        closeLabel={props.closeLabel}
        firstFocus="close"
        busy={isBusy && !isStuck}
        onClose={() => (isStuck ? props.onClose() : unsaved.before(questions.close, props.onClose))}
        footer={
          <>
            <span className="k-faint k-grow text-xs">{!online && 'يلزم الاتصال لحفظ الأقساط.'}</span>
            <button
              type="button"
              className="k-btn form"
              disabled={isBusy || !online}
              onClick={() => unsaved.before(questions.reload, props.onReload)}
            >
              {props.reloadLabel}
            </button>
            <BusyButton
              className="k-btn form primary"
              busy={save.isPending}
              busyLabel="جارٍ الحفظ…"
              disabled={!canSave}
              onClick={submit}
            >
              {save.isFrozen ? 'إعادة محاولة نفس الحفظ' : props.saveLabel}
            </BusyButton>
          </>
        }
      >
        {props.children({ isBusy, before: unsaved.before })}
        <div ref={place} className="full grid gap-2 empty:hidden">
          <FormFailure error={unfinished.message ? new Refusal(unfinished.message) : save.error} says={save.says} />
        </div>
      </FormModal>
      {unsaved.dialog}
    </>
  )
}
