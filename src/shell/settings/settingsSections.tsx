import { Bot, DatabaseBackup, Download, Palette, Plug, RefreshCw, ScanBarcode, UserRound, Volume2 } from 'lucide-react'
import type { ComponentType } from 'react'
import type { Permission } from '../../../shared/session'
import { LocalAssistantSection } from '../../assistant/settings/LocalAssistantSection'
import { type Icon, OrdersIcon } from '../../ui/icon'
import { OrderScanSettingsSection } from '../../windows/sales/OrderScanSettingsSection'
import { PosSettingsSection } from '../../windows/sales/PosSettingsSection'
import { OfflineSyncSection } from '../sync/OfflineSyncSection'
import { AccountSection } from './AccountSection'
import { AutoStartSection } from './AutoStartSection'
import { BackupSection } from './BackupSection'
import { ConnectionSection } from './ConnectionSection'
import { DisplaySection } from './DisplaySection'
import { ShortcutsList } from './ShortcutsList'
import { SoundSettingsSection } from './SoundSettingsSection'
import { UpdateSection } from './UpdateSection'

export type SettingsSectionId =
  | 'account'
  | 'orders'
  | 'pos'
  | 'appearance'
  | 'sounds'
  | 'assistant'
  | 'connection'
  | 'recovery'
  | 'updates'
  | 'offline'
type SettingsSectionEntry = {
  id: SettingsSectionId
  label: string
  icon: Icon
  /** Listed for everyone without one. */
  permission?: Permission
  content: ComponentType
}

const AppearanceSections = () => (
  <>
    <AutoStartSection />
    <DisplaySection />
    <ShortcutsList />
  </>
)

/** In the order of the navigation. */
export const SETTINGS_SECTIONS: [SettingsSectionEntry, ...SettingsSectionEntry[]] = [
  { id: 'account', label: 'الحساب', icon: UserRound, content: AccountSection },
  { id: 'orders', label: 'الطلبات', icon: OrdersIcon, permission: 'can_see_orders', content: OrderScanSettingsSection },
  { id: 'pos', label: 'نقطة البيع', icon: ScanBarcode, permission: 'view_pos', content: PosSettingsSection },
  { id: 'appearance', label: 'المظهر والاختصارات', icon: Palette, content: AppearanceSections },
  { id: 'sounds', label: 'الأصوات', icon: Volume2, content: SoundSettingsSection },
  { id: 'assistant', label: 'المساعد المحلي', icon: Bot, content: LocalAssistantSection },
  { id: 'connection', label: 'الاتصال', icon: Plug, content: ConnectionSection },
  { id: 'recovery', label: 'النسخ والاستعادة', icon: DatabaseBackup, content: BackupSection },
  { id: 'updates', label: 'تحديث التطبيق', icon: Download, content: UpdateSection },
  { id: 'offline', label: 'الأوفلاين والمزامنة', icon: RefreshCw, content: OfflineSyncSection },
]
