import { useTimeFormat } from '../../state/timeFormat'
import { SettingsAlert } from '../../ui/settingsBlocks'
import { useDiscardRefused, useSynchronize } from '../settings/offlineWrites'
import { DeviceQuotaCard } from './DeviceQuotaCard'
import { OfflineCopyCard } from './OfflineCopyCard'
import { SynchronizeCard } from './SynchronizeCard'
import { SyncLogCard } from './SyncLogCard'

/** What this device holds of the company's data, and what it still has to send. */
export function OfflineSyncSection() {
  useTimeFormat()
  const synchronize = useSynchronize()
  const discard = useDiscardRefused()
  return (
    <>
      <OfflineCopyCard />
      <DeviceQuotaCard />
      <SynchronizeCard synchronize={synchronize} />
      <SyncLogCard synchronize={synchronize} discard={discard} />
      <SettingsAlert message={discard.error?.message} />
    </>
  )
}
