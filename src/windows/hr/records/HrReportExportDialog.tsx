import { useMutation } from '@tanstack/react-query'
import { FileOutput } from 'lucide-react'
import { useState } from 'react'
import { toApiError } from '../../../api/errors'
import { hr } from '../../../api/kestav/hr'
import { ConnectionStore } from '../../../state/connection'
import { FormDialog } from '../../../ui/dialogs/FormDialog'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SelectField } from '../../../ui/fields/SelectField'

type Report = Parameters<typeof hr.export>[0]
type Format = Parameters<typeof hr.export>[1]
type HrReportRequest = { report: Report; query: Parameters<typeof hr.export>[2] }

const FORMATS: { value: Format; label: string }[] = [
  { value: 'pdf', label: 'ملف PDF' },
  { value: 'xlsx', label: 'ملف Excel' },
  { value: 'print', label: 'معاينة وطباعة' },
]

const EXPLANATIONS: Partial<Record<Report, string>> = {
  settlement:
    'كشف نهاية الخدمة يُطبع من النسخة المحفوظة وقت إنهاء الخدمة. المبالغ تحتاج اعتماداً وصرفاً منفصلين من الخزينة.',
  statement:
    'الكشف يجمع القيود والدفعات ضمن الفترة، مع رصيد أول الفترة. السلف تُعرض بذمة مستقلة وبالرصيد الحالي وقت التصدير.',
}
const USUAL_EXPLANATION =
  'يشمل التقرير كل السجلات المطابقة للفلاتر والفترة المحددة، ضمن نطاق صلاحياتك. الرواتب تُعرض من نسخة المسير المحفوظة.'

/** The host's own texts are Arabic where they are meant for the user. */
function exportFailure(error: unknown): string {
  const text = error instanceof Error ? error.message : ''
  return /[\u0600-\u06ff]/.test(text) ? text : toApiError(error).message
}

/** Prints or saves one of the server's HR reports. */
export function HrReportExportDialog({ report, query, onClose }: HrReportRequest & { onClose: () => void }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const [format, setFormat] = useState<Format>('pdf')
  const prepare = useMutation({
    mutationFn: () => hr.export(report, format, query),
    // Also when the user saved nothing in the end: he has decided.
    onSuccess: onClose,
  })
  return (
    <FormDialog
      title="طباعة وتصدير التقرير"
      icon={FileOutput}
      write={prepare}
      refusal={prepare.error && exportFailure(prepare.error)}
      warning={online ? null : 'تصدير التقرير الكامل يحتاج اتصالاً بالسيرفر.'}
      submitLabel="تجهيز التقرير"
      busyLabel="تجهيز التقرير…"
      disabled={!online}
      onSubmit={() => prepare.mutate()}
      onClose={onClose}
    >
      <p className="text-ink-soft">{EXPLANATIONS[report] ?? USUAL_EXPLANATION}</p>
      <LabeledField label="الصيغة">
        <SelectField value={format} onChange={setFormat} options={FORMATS} disabled={prepare.isPending} />
      </LabeledField>
    </FormDialog>
  )
}
