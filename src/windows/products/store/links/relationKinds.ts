import { RELATION_KINDS, type RelationKind, type RelationRequest } from '../../../../api/kestav/recommendations'

export const RelationTypeLabels: Record<RelationKind, string> = {
  accessory: 'ملحق',
  compatible: 'متوافق مع',
  upgrade: 'ترقية',
  service: 'خدمة',
}
export const RELATION_TYPE_OPTIONS = RELATION_KINDS.map((value) => ({ value, label: RelationTypeLabels[value] }))

type RelationForm = Omit<RelationRequest, 'source_product_id' | 'target_product_id'>

export const defaultRelationForm: RelationForm = {
  relation_type: 'accessory',
  compatibility_note: '',
  priority: 50,
  verified: true,
}
