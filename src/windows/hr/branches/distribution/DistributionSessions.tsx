import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ConnectionStore } from '../../../../state/connection'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { FailureNote } from '../../../../ui/writes/FailureNote'
import { DistributionStatusLabels } from '../branchWords'
import { branchQueries } from '../queries'
import { DistributionSessionBuilder } from './DistributionSessionBuilder'
import { DistributionSessionDetails } from './DistributionSessionDetails'

/** The sessions that fill new branches with goods, money and people in one go. */
export function DistributionSessions({ active }: { active: boolean }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const list = useRead({ ...branchQueries.distributions, enabled: active })
  const [selectedId, setSelectedId] = useState<number | null>(null)
  const [building, setBuilding] = useState(false)

  if (building) {
    return (
      <DistributionSessionBuilder
        active={active}
        online={online}
        onClose={() => setBuilding(false)}
        onSaved={(id) => {
          setBuilding(false)
          setSelectedId(id)
        }}
      />
    )
  }
  const eligibility = list.data?.eligibility
  return (
    <div className="branch-sheet">
      <FailureNote error={list.error} missing="جلسات التوزيع" />
      {list.isLoading && (
        <p className="k-faint" role="status">
          جارٍ التحميل…
        </p>
      )}
      {eligibility?.eligible === false && (
        <PanelCard title="غير متاح حالياً">
          <ul className="list-disc ps-5">
            {eligibility.reasons.map((reason) => (
              <li key={reason}>{reason}</li>
            ))}
          </ul>
        </PanelCard>
      )}
      {eligibility?.eligible && (
        <button type="button" className="k-btn primary w-fit" disabled={!online} onClick={() => setBuilding(true)}>
          <Plus className="i" />
          جلسة توزيع جديدة
        </button>
      )}
      {list.data && (
        <div className="k-panel overflow-hidden">
          {list.data.rows.length === 0 && <p className="k-faint p-4">لا جلسات بعد</p>}
          {list.data.rows.map(({ id, title, number, status, done, total }) => (
            <button
              key={id}
              type="button"
              className="k-item aria-pressed:bg-violet-soft"
              aria-pressed={id === selectedId}
              onClick={() => setSelectedId(id)}
            >
              <span className="k-grow">
                <b>{title}</b>
                <small className="k-ltr w-fit">{number}</small>
              </span>
              <span className="k-soft">
                {DistributionStatusLabels[status]} · <bdi dir="ltr">{`${done}/${total}`}</bdi>
              </span>
            </button>
          ))}
        </div>
      )}
      {selectedId !== null && (
        <DistributionSessionDetails key={selectedId} id={selectedId} active={active} online={online} />
      )}
    </div>
  )
}
