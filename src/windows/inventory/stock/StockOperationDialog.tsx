import type { ReactNode } from 'react'
import { FormDialog } from '../../../ui/dialogs/FormDialog'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { TextAreaField } from '../../../ui/fields/TextField'
import type { Icon } from '../../../ui/icon'
import type { StockOperation, StockRequest } from './useStockOperation'

const SHORTEST_REASON = 3

type StockOperationDialogProps = {
  operation: StockOperation
  title: string
  /** What the operation does, in one line. */
  line: string
  icon: Icon
  submitLabel?: string
  /** The first field that can't be sent as it is; the reason is looked at here. */
  problem?: string | null
  /** What the fields lack shows in them, or is still being read. */
  disabled?: boolean
  /** The button is off until then; whoever presses Ctrl+Enter reads the problem. */
  waits?: boolean
  /** The fields below hold something that the user has typed. */
  touched?: boolean
  build: (reason: string) => StockRequest
  onClose: () => void
  children: ReactNode
}

/** What all stock operations have in common: the reason, and how a request with a lost answer goes on. */
export function StockOperationDialog(props: StockOperationDialogProps) {
  const {
    operation,
    submitLabel = 'تأكيد وحفظ',
    problem = null,
    disabled = false,
    waits = false,
    touched = false,
  } = props
  const { write, reason, setReason } = operation
  const isSaved = write.isFrozen
  const reasonProblem = reason.trim().length < SHORTEST_REASON ? 'اكتب سبب العملية بثلاثة أحرف على الأقل.' : null
  return (
    <FormDialog
      title={props.title}
      subtitle={props.line}
      icon={props.icon}
      placement="right"
      actions={
        <FeatureExplainer
          label="شرح العملية المخزنية"
          text="الحفظ يحتاج اتصالاً. يحتفظ KESTAV بطلبك مشفراً قبل الإرسال. إذا انقطع الرد راجع عمليات المخزون المحفوظة وأعد نفس الطلب؛ لا تنشئ طلباً جديداً لنفس العملية. الكلفة تؤخذ من سجل المخزون، والتصحيح يبقى موثقاً."
        />
      }
      write={write}
      problem={isSaved ? null : (problem ?? reasonProblem)}
      disabled={disabled && !isSaved}
      buttonDisabled={waits && !isSaved}
      submitLabel={isSaved ? 'إعادة نفس الطلب' : submitLabel}
      busyLabel="جارٍ حفظ العملية…"
      touched={!isSaved && (touched || reason !== '')}
      discard={{
        title: 'تعديلات غير محفوظة',
        message: 'إغلاق النموذج يلغي الإدخال الذي لم ترسله. الطلبات المرسلة محفوظة للمراجعة.',
        confirmLabel: 'إغلاق النموذج',
      }}
      onSubmit={() => write.submit(() => props.build(reason))}
      // A scanner ends its codes with Enter.
      enterSubmits={false}
      onClose={props.onClose}
    >
      {props.children}
      <TextAreaField label="السبب / الملاحظة" required maxLength={1_000} value={reason} onChange={setReason} />
    </FormDialog>
  )
}
