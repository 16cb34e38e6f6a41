import { useQuery } from '@tanstack/react-query'
import { Server } from 'lucide-react'
import { configQuery } from '../../navigation/desktopConfig'
import { type ConnectionStatus, ConnectionStore } from '../../state/connection'
import { SettingsRow, SettingsSection } from '../../ui/settingsBlocks'

const CONNECTION_LABELS: Record<ConnectionStatus, string> = {
  online: 'متصل',
  offline: 'لا يوجد إنترنت',
  unreachable: 'KESTAV لا يستجيب',
}

export function ConnectionSection() {
  const { data: config } = useQuery(configQuery)
  const status = ConnectionStore((s) => s.status)
  return (
    <SettingsSection title="خادم KESTAV" icon={Server}>
      <SettingsRow title="العنوان" hint="لتغيير الخادم سجّل الخروج واختر «تغيير الخادم» في شاشة الدخول.">
        <span className="k-ltr">{config?.serverUrl ?? '—'}</span>
      </SettingsRow>
      <SettingsRow title="الحالة">
        <span className={status === 'online' ? 'k-good' : 'k-bad'}>{CONNECTION_LABELS[status]}</span>
      </SettingsRow>
      <SettingsRow title="إصدار التطبيق">
        <span className="k-ltr">{config?.appVersion ?? '—'}</span>
      </SettingsRow>
    </SettingsSection>
  )
}
