import { ChoiceDialog } from '../../../ui/dialogs/ChoiceDialog'
import { modeChoices, optionChoices } from './cartEntry'
import type { useProductEntry } from './useProductEntry'

/** Asks which option of a product is meant, and whether it is sold or exchanged. */
export function ProductQuestions({ entry }: { entry: ReturnType<typeof useProductEntry> }) {
  const { question, chooseOption, confirmSaleMode, closeQuestion } = entry
  const name = question?.product.name
  const shared = { confirmLabel: 'إضافة للسلة', busy: false, onClose: closeQuestion }
  return (
    <>
      <ChoiceDialog
        {...shared}
        open={question?.about === 'option'}
        title={`اختر ${question?.product.option_axes?.length ? 'الخيار' : 'اللون'} — ${name}`}
        description="اختر الحجم أو المقاس أو اللون المطلوب. السعر والمخزون يخصّان هذا الخيار، ويظهر الاختيار في الطلب والفاتورة."
        options={question ? optionChoices(question.product) : []}
        onConfirm={chooseOption}
      />
      <ChoiceDialog
        {...shared}
        open={question?.about === 'mode'}
        title={`بيع أو استبدال — ${name}`}
        description="اختر نوع العملية لهذا الصنف؛ طريقة الدفع تختارها من نقد أو آجل أو بنك."
        options={question?.about === 'mode' ? modeChoices(question.product, question.color) : []}
        onConfirm={confirmSaleMode}
      />
    </>
  )
}
