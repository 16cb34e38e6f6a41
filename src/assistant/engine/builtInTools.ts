import type { LocalTool } from '../../../shared/localAssistant'
import { draftSchemas } from '../../navigation/assistantDrafts'
import { visibleGuides } from '../guides/searchGuides'

type Properties = LocalTool['parameters']

const objectSchema = (required: string[], properties: Properties): Properties => ({
  type: 'object',
  properties,
  required,
  additionalProperties: false,
})
const text = { type: 'string' }

const draftFields = Object.entries(draftSchemas)
  .map(([kind, schema]) => `${kind}: ${Object.keys(schema.shape).join(', ')}`)
  .join('؛ ')

/** The application's own tools. None of them does anything: they find guides and make proposals. */
export function builtInTools(canPrepare: boolean): LocalTool[] {
  const help: LocalTool = {
    name: 'kestav_help',
    description: 'يبحث في دليل كيستاف الموثق لتعليم المستخدم وشرح خطوات الصفحات.',
    parameters: objectSchema(['query'], { query: text }),
  }
  const open: LocalTool = {
    name: 'kestav_open',
    description: 'يقترح على المستخدم فتح قسم أو سجل، ولا يفتحه تلقائياً. entityId فقط من سجلات نتائج الأدوات الحالية.',
    parameters: objectSchema(['window', 'title'], {
      window: { type: 'string', enum: [...new Set(visibleGuides().map((guide) => guide.window))] },
      title: text,
      entityId: { type: 'integer' },
    }),
  }
  const prepare: LocalTool = {
    name: 'kestav_prepare',
    description:
      'يجهّز مقترح مسودة للمراجعة داخل نموذج النافذة، بلا حفظ أو ترحيل أو دفع. اترك غير المؤكد فارغاً. المنتجات والكميات في items بصيغة {product_id, quantity} من نتائج البحث فقط.',
    parameters: objectSchema(['kind', 'fields', 'title'], {
      kind: { type: 'string', enum: Object.keys(draftSchemas) },
      fields: {
        type: 'object',
        description: `${draftFields}. items: {product_id, quantity, color?}. الحسابات والفروع والمواقع يختارها المستخدم في النموذج.`,
      },
      title: text,
    }),
  }
  return canPrepare ? [help, open, prepare] : [help, open]
}

export const BUILT_IN_NAMES = ['kestav_help', 'kestav_open', 'kestav_prepare']
