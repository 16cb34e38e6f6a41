import { memo, useEffect, useRef, useState } from 'react'
import { type ProductRelation, type RelationRequest, recommendations } from '../../../../api/kestav/recommendations'
import { DRAFT_SCOPE, UNSAVED_WORK } from '../../../../marks'
import { BusyButton } from '../../../../ui/BusyButton'
import { CheckField } from '../../../../ui/fields/CheckField'
import { SelectField } from '../../../../ui/fields/SelectField'
import { pressedOnce } from '../../../../ui/keys/pressedOnce'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { newestOf } from '../../../../ui/writes/overNewest'
import { useWrite } from '../../../../ui/writes/useWrite'
import { type PickedProduct, ProductPicker } from '../../ProductPicker'
import { ReadState } from '../../ReadState'
import { LongList } from '../LongList'
import { PanelStack } from '../PanelStack'
import { relationsQuery } from './queries'
import { defaultRelationForm, RELATION_TYPE_OPTIONS, RelationTypeLabels } from './relationKinds'

/** Which products go with which. Customers see only what somebody has made sure of. */
export function ProductRelations({ enabled }: { enabled: boolean }) {
  const [source, setSource] = useState<PickedProduct | null>(null)
  const [target, setTarget] = useState<PickedProduct | null>(null)
  const [form, setForm] = useState(defaultRelationForm)
  const [filter, setFilter] = useState<PickedProduct | null>(null)
  const read = useRead({ ...relationsQuery(filter?.id), enabled })
  const relations = read.data

  const save = useWrite({
    send: (relation: RelationRequest) => recommendations.saveRelation(relation),
    success: () => 'حُفظت العلاقة',
    refreshes: ['productLinks'],
  })
  const verify = useWrite({
    send: async (shown: ProductRelation) => {
      const { rows } = await newestOf(recommendations.relations(shown.source_product_id))
      const newest = rows.find(({ id }) => id === shown.id) ?? shown
      return recommendations.saveRelation({ ...requestOf(newest), verified: !shown.verified })
    },
    success: () => 'حُفظت العلاقة',
    refreshes: ['productLinks'],
  })
  const remove = useWrite({
    send: (relation: ProductRelation) => recommendations.deleteRelation(relation.id),
    success: () => 'حُذفت العلاقة',
    refreshes: ['productLinks'],
  })

  const targetField = useRef<HTMLDivElement>(null)
  const [added, setAdded] = useState(0)
  // Recommendations are often added one after another: the field is ready for the next.
  useEffect(() => {
    if (added) targetField.current?.querySelector('input')?.focus()
  }, [added])

  function add() {
    if (!source || !target) return
    const relation = { ...form, source_product_id: source.id, target_product_id: target.id }
    save.mutate(relation, {
      onSuccess: () => {
        setTarget(null)
        setForm(({ relation_type }) => ({ ...defaultRelationForm, relation_type }))
        setAdded((count) => count + 1)
      },
    })
  }

  return (
    <PanelStack>
      <PanelCard title="إضافة علاقة">
        {/* What is typed while a relation is saved would be lost with the emptied form. */}
        <fieldset
          className="grid min-w-0 grid-cols-1 gap-2.5 pb-1.5"
          disabled={save.isPending}
          {...DRAFT_SCOPE}
          {...(target && UNSAVED_WORK)}
        >
          <div className="grid grid-cols-1 gap-2.5 lg:grid-cols-2">
            <ProductPicker label="المنتج الأساسي" value={source} onPick={setSource} className="min-h-9" />
            <div ref={targetField}>
              <ProductPicker label="المنتج المقترح" value={target} onPick={setTarget} className="min-h-9" />
            </div>
          </div>
          <div className="flex flex-wrap items-center gap-x-4 gap-y-2.5">
            <span className="flex items-center gap-2">
              <span className="k-soft" aria-hidden="true">
                النوع
              </span>
              <SelectField
                aria-label="نوع العلاقة"
                className="w-36"
                value={form.relation_type}
                options={RELATION_TYPE_OPTIONS}
                onChange={(relation_type) => setForm({ ...form, relation_type })}
              />
            </span>
            <input
              className="k-input min-w-52 flex-1"
              aria-label="ملاحظة التوافق"
              placeholder="ملاحظة التوافق (مثلاً: VESA 400)"
              autoComplete="off"
              value={form.compatibility_note}
              onChange={(event) => setForm({ ...form, compatibility_note: event.target.value })}
            />
            <CheckField
              label="تأكدت من التوافق (يظهر للزبون)"
              checked={form.verified}
              onChange={(verified) => setForm({ ...form, verified })}
            />
            <BusyButton className="k-btn primary" busy={save.isPending} disabled={!source || !target} onClick={add}>
              حفظ العلاقة
            </BusyButton>
          </div>
        </fieldset>
      </PanelCard>
      <PanelCard
        title="العلاقات المسجلة"
        actions={
          <ProductPicker label="تصفية بمنتج" value={filter} onPick={setFilter} className="w-72 max-w-full text-sm" />
        }
      >
        <ReadState read={read} />
        {relations?.length === 0 && <p className="k-faint py-1.5">لا علاقات بعد.</p>}
        {relations && (
          <RelationList
            relations={relations}
            verifying={verify.isPending}
            removing={remove.isPending}
            onVerify={verify.mutate}
            onRemove={remove.mutate}
          />
        )}
      </PanelCard>
    </PanelStack>
  )
}

type RelationListProps = {
  relations: readonly ProductRelation[]
  verifying: boolean
  removing: boolean
  /** Makes sure of it, or takes that back. */
  onVerify: (relation: ProductRelation) => void
  onRemove: (relation: ProductRelation) => void
}

/** Drawn apart from the form: there may be thousands, and each key typed there would draw them all again. */
const RelationList = memo(function RelationList(list: RelationListProps) {
  return (
    <LongList label="العلاقات المسجلة" className="-mx-4">
      {list.relations.map((relation) => (
        <li
          key={relation.id}
          className="flex flex-wrap items-center gap-x-4 gap-y-1 border-line border-t px-4 py-1.5 first:border-t-0"
        >
          <RelationText relation={relation} />
          <span className={relation.verified ? 'k-good' : 'k-warn'}>
            {relation.verified ? 'مؤكدة — تظهر للزبون' : 'غير مؤكدة — مخفية'}
          </span>
          <span className="flex gap-1.5">
            <button
              type="button"
              className="k-btn sm min-w-24"
              disabled={list.verifying}
              onClick={pressedOnce(() => list.onVerify(relation))}
            >
              {relation.verified ? 'إلغاء التأكيد' : 'تأكيد'}
            </button>
            <button
              type="button"
              className="k-btn sm danger-quiet"
              aria-label={`حذف علاقة ${relation.target_name}`}
              disabled={list.removing}
              onClick={pressedOnce(() => list.onRemove(relation))}
            >
              حذف
            </button>
          </span>
        </li>
      ))}
    </LongList>
  )
})

const requestOf = ({ id: _, source_name: __, target_name: ___, ...relation }: ProductRelation): RelationRequest =>
  relation

const RelationText = ({ relation }: { relation: ProductRelation }) => (
  <span className="min-w-60 flex-1">
    <b>
      <bdi dir="rtl">{relation.source_name}</bdi>
    </b>
    {` ← ${RelationTypeLabels[relation.relation_type]}: `}
    <b>
      <bdi dir="rtl">{relation.target_name}</bdi>
    </b>
    {relation.compatibility_note && (
      <span className="k-soft">
        {' ('}
        <bdi dir="rtl">{relation.compatibility_note}</bdi>)
      </span>
    )}
  </span>
)
