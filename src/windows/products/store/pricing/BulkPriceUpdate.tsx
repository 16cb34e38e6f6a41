import { FileSpreadsheet, Percent } from 'lucide-react'
import { useState } from 'react'
import { type PriceBatch, pricing } from '../../../../api/kestav/pricing'
import { readUpload } from '../../../../api/readUpload'
import { DRAFT_SCOPE } from '../../../../marks'
import { BusyButton } from '../../../../ui/BusyButton'
import { FileButton } from '../../../../ui/fields/FileButton'
import { PanelCard } from '../../../../ui/PanelCard'
import { useWrite } from '../../../../ui/writes/useWrite'
import { PriceBatchPreview } from './PriceBatchPreview'

/** Many prices at once: the server proposes them, and nothing changes before somebody has approved. */
export function BulkPriceUpdate() {
  const [batch, setBatch] = useState<PriceBatch | null>(null)
  const [supplier, setSupplier] = useState('')
  const propose = useWrite({
    send: () => pricing.fromRules(),
    report: (_nothing, { batch }) => setBatch(batch),
    refreshes: [],
  })
  const upload = useWrite({
    send: async (file: File) => pricing.fromFile(await readUpload(file, 'text/csv'), supplier),
    report: (_file, { batch }) => setBatch(batch),
    refreshes: [],
  })
  return (
    <>
      <PanelCard title="مصدر الاقتراحات">
        <div className="flex flex-wrap items-center gap-2.5" {...DRAFT_SCOPE}>
          <BusyButton className="k-btn" busy={propose.isPending} onClick={() => propose.mutate()}>
            <Percent className="i" />
            اقترح من قواعد الهامش
          </BusyButton>
          <input
            className="k-input w-60"
            aria-label="اسم المورد (لملف الكلف)"
            placeholder="اسم المورد (لملف الكلف)"
            autoComplete="off"
            value={supplier}
            onChange={(event) => setSupplier(event.target.value)}
          />
          <FileButton accept=".xlsx,.csv" disabled={upload.isPending} onFile={(file) => upload.mutate(file)}>
            <FileSpreadsheet className="i" />
            {upload.isPending ? 'جارٍ التحليل…' : 'رفع ملف أسعار أو كلف (Excel / CSV)'}
          </FileButton>
        </div>
        <p className="k-faint pt-2 text-xs">
          أعمدة الملف: الباركود أو الموديل، مع «سعر البيع» أو «سعر الشراء/الكلفة». لا يُطبَّق شيء قبل الموافقة.
        </p>
      </PanelCard>
      {batch && (
        <PriceBatchPreview
          key={batch.id}
          batch={batch}
          // Another batch may have arrived meanwhile; what was decided is this one.
          onApplied={() => setBatch((now) => (now?.id === batch.id ? { ...now, status: 'applied' } : now))}
          onRejected={() => setBatch((now) => (now?.id === batch.id ? null : now))}
        />
      )}
    </>
  )
}
