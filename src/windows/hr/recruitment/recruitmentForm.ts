import type { HrLookups, RecruitmentField, RecruitmentForm } from '../../../api/kestav/hr'

export const MOST_FIELDS = 40

export const newFormField = (): RecruitmentField => ({
  key: `field_${crypto.randomUUID().replaceAll('-', '').slice(0, 12)}`,
  type: 'short_text',
  label: '',
  description: '',
  required: false,
  options: [],
  max_length: 255,
  max_file_kb: 1_024,
  minimum: null,
  maximum: null,
  order: 0,
})

export const formValues = (form: RecruitmentForm | null, { branches }: HrLookups) => ({
  title: form?.title ?? '',
  description: form?.description ?? '',
  branch_id: form?.branch_id ?? branches[0]?.id ?? null,
  fields: form?.fields ?? [newFormField()],
})
export type FormValues = ReturnType<typeof formValues>

/** Which limits a question has, by its type. */
export function limitsOf(type: string): 'options' | 'size' | 'range' | 'length' {
  if (['single', 'multiple', 'dropdown'].includes(type)) return 'options'
  if (type === 'file' || type === 'image') return 'size'
  return type === 'number' ? 'range' : 'length'
}

const isWithin = (value: number, most: number) => Number.isInteger(value) && value >= 1 && value <= most

const isBound = (value: number | null) => value === null || (Number.isInteger(value) && value >= 0)

function fieldProblem({ type, label, options, ...limits }: RecruitmentField): string | null {
  if (!label.trim()) return 'اكتب اسم الحقل'
  switch (limitsOf(type)) {
    case 'options':
      return options.join('') ? null : 'اكتب الخيارات'
    case 'size':
      return isWithin(limits.max_file_kb, 4_096) ? null : 'الحد الأقصى للملف من 1 إلى 4096 كيلوبايت'
    case 'length':
      return isWithin(limits.max_length, 4_000) ? null : 'أقصى طول للنص من 1 إلى 4000'
    case 'range':
      return isBound(limits.minimum) && isBound(limits.maximum) ? null : 'القيم أرقام صحيحة من 0 فما فوق'
  }
}

export function formProblem({ title, branch_id, fields }: FormValues): string | null {
  if (!title.trim()) return 'اكتب عنوان الاستمارة'
  if (branch_id === null) return 'اختر الفرع'
  for (const [index, field] of fields.entries()) {
    const problem = fieldProblem(field)
    if (problem) return `الحقل ${index + 1}: ${problem}`
  }
  return null
}

/** The field changes places with its neighbour. */
export function moved<Item>(items: readonly Item[], index: number, step: 1 | -1): Item[] {
  const next = [...items]
  const [item] = next.splice(index, 1)
  if (item !== undefined) next.splice(index + step, 0, item)
  return next
}

/** An answer as text: an uploaded file by its name, several choices side by side. */
export function answerText(answer: unknown): string {
  if (Array.isArray(answer)) return answer.join('، ')
  if (typeof answer === 'object' && answer !== null) {
    const { filename } = answer as { filename?: unknown }
    return filename ? String(filename) : 'مرفق'
  }
  return String(answer ?? '')
}
