import type { ReactNode } from 'react'
import { ConnectionStore } from '../../../../state/connection'
import { BusyButton } from '../../../../ui/BusyButton'
import { FeatureExplainer } from '../../../../ui/FeatureExplainer'
import { FormModal } from '../../../../ui/FormModal'
import { useSubmitKey } from '../../../../ui/useSubmitKey'
import { type UnsavedQuestion, useUnsavedQuestion } from '../../../../ui/useUnsavedQuestion'
import { FormFailure } from '../../FinanceDrawer'

type PlanDialogProps = {
  title: string
  subtitle: string
  explainer: { label: string; text: string }
  closeLabel: string
  save: { isPending: boolean; error: unknown; mutate: () => void }
  /** A save whose answer was lost: only the same one can follow. */
  isFrozen: boolean
  isReloading: boolean
  isChanged: boolean
  isReady: boolean
  saveLabel: string
  reloadLabel: string
  questions: { reload: UnsavedQuestion; close: UnsavedQuestion }
  onReload: () => void
  onClose: () => void
  children: (
    /** Nothing can be changed now. */ isBusy: boolean,
    /** Runs the action, after a question if something would be lost. */ before: ReturnType<
      typeof useUnsavedQuestion
    >['before'],
  ) => ReactNode
}

/** The frame of the dialogs that work on a customer's instalments. */
export function PlanDialog({ save, isFrozen, isReloading, isChanged, isReady, questions, ...props }: PlanDialogProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const unsaved = useUnsavedQuestion(isChanged)
  const isBusy = save.isPending || isFrozen || isReloading
  const canSave = online && !save.isPending && !isReloading && (isReady || isFrozen)
  const submit = () => canSave && save.mutate()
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
        busy={isBusy}
        onClose={() => unsaved.before(questions.close, props.onClose)}
        footer={
          <>
            <span className="k-faint k-grow text-xs">{online ? 'Ctrl+Enter للحفظ' : 'يلزم الاتصال لحفظ الأقساط.'}</span>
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
              {isFrozen ? 'إعادة محاولة نفس الحفظ' : props.saveLabel}
            </BusyButton>
          </>
        }
      >
        {props.children(isBusy, unsaved.before)}
        <div className="full grid gap-2 empty:hidden">
          <FormFailure
            error={save.error}
            outcomeOpen="نتيجة الحفظ غير مؤكدة؛ أعد نفس الحفظ. بعد إعادة تشغيل البرنامج راجع طلبات الحفظ المحفوظة في صفحة العملاء."
          />
        </div>
      </FormModal>
      {unsaved.dialog}
    </>
  )
}
