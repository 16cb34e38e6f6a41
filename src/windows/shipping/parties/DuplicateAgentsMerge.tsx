import { useState } from 'react'
import { type DuplicateAgentGroup, shipping } from '../../../api/kestav/shipping'
import { formatNumber } from '../../../format'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog'
import { useRead } from '../../../ui/lists/useRead'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { useWrite } from '../../../ui/writes/useWrite'

/** Agents entered more than once; nothing shows while there are none. */
export function DuplicateAgentsMerge({ active }: { active: boolean }) {
  const { data = [], error } = useRead({
    queryKey: ['shipping', 'agents', 'duplicates'],
    queryFn: async () => (await shipping.duplicateAgents()).rows,
    enabled: active,
    retry: false,
  })
  const [asked, setAsked] = useState<DuplicateAgentGroup | null>(null)
  const merge = useWrite({
    send: ({ primary_id, duplicates }: DuplicateAgentGroup) =>
      shipping.mergeAgents(
        primary_id,
        duplicates.map(({ id }) => id),
      ),
    success: (_group, { invoices_moved }) => `تم الدمج — نُقل ${formatNumber(invoices_moved)} طلب إلى السجل الأساسي`,
    refreshes: ['shipping'],
  })
  if (!data.length) return <FailureNote error={error} missing="سجلات المندوبين المكررة" className="flex-none" />
  return (
    <section className="k-note flex-none flex-col" data-tone="warning" aria-label="مناديب مكررون">
      <h2 className="font-semibold">سجلات مندوبين مكررة داخل نفس الفرع</h2>
      {data.map((group) => {
        const blocker = group.duplicates.find((agent) => agent.blocker)?.blocker
        return (
          <div key={`${group.branch_id} ${group.primary_id}`} className="flex w-full items-center gap-3">
            <span className="k-grow">
              {group.name} — {formatNumber(group.duplicates.length)} نسخة مكررة
              {blocker && <span className="k-bad"> · {blocker}</span>}
            </span>
            <button type="button" className="k-btn sm" disabled={!group.can_merge} onClick={() => setAsked(group)}>
              دمج
            </button>
          </div>
        )
      })}
      <ConfirmDialog
        open={asked !== null}
        title="دمج مناديب مكررين"
        message="ستُنقل طلبات النسخ المكررة وسجل مواقعها إلى السجل الأساسي وتُعطَّل النسخ المكررة (لا شيء يُحذف). تُؤخذ نسخة من قاعدة البيانات قبل الدمج حيث يمكن."
        confirmLabel="دمج"
        busy={merge.isPending}
        onConfirm={() => asked && merge.mutate(asked, { onSettled: () => setAsked(null) })}
        onClose={() => setAsked(null)}
      />
    </section>
  )
}
