import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { Power } from 'lucide-react'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { SettingsRow, SettingsSection, SettingsSwitch } from '../../ui/settingsBlocks'

const autoStartQueryKey = ['desktop', 'auto-start'] as const

export function AutoStartSection() {
  const client = useQueryClient()
  const { data = false, isFetching } = useQuery({
    queryKey: autoStartQueryKey,
    queryFn: () => desktopBridge().app.getAutoStart(),
    enabled: isDesktop(),
    staleTime: Number.POSITIVE_INFINITY,
  })
  const change = useMutation({
    mutationFn: (on: boolean) => desktopBridge().app.setAutoStart(on),
    onSuccess: (on) => client.setQueryData(autoStartQueryKey, on),
  })
  if (!isDesktop()) return null
  return (
    <SettingsSection title="بدء التشغيل" icon={Power}>
      <SettingsRow
        title="تشغيل النظام مع بدء Windows"
        hint={
          change.isError
            ? 'تعذر تغيير الإعداد، حاول مرة أخرى.'
            : 'يفتح KESTAV Management تلقائياً عند تشغيل الجهاز وتسجيل الدخول إلى Windows.'
        }
      >
        <SettingsSwitch
          label="تشغيل النظام مع بدء Windows"
          on={data}
          disabled={isFetching || change.isPending}
          onChange={(on) => change.mutate(on)}
        />
      </SettingsRow>
    </SettingsSection>
  )
}
