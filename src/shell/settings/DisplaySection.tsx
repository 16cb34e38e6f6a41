import { useMutation, useQueryClient } from '@tanstack/react-query'
import { Clock, SlidersHorizontal } from 'lucide-react'
import type { TimeFormat } from '../../../shared/session'
import { apiClient } from '../../api/kestav/client'
import { MotionPreferenceStore } from '../../state/motionPreference'
import { usePermission } from '../../state/session'
import { TimeFormatStore, useTimeFormat } from '../../state/timeFormat'
import { toast } from '../../state/toasts'
import { SegmentedChoice } from '../../ui/fields/SegmentedChoice'
import { SettingsRow, SettingsSection, SettingsSwitch } from '../../ui/settingsBlocks'
import { useDisplayPreferences } from './useDisplayPreferences'

const CLOCK_FORMATS: { value: TimeFormat; label: string }[] = [
  { value: '12', label: '12 ساعة — 07:30 م' },
  { value: '24', label: '24 ساعة — 19:30' },
]

export function DisplaySection() {
  const motion = MotionPreferenceStore((s) => s.motion)
  return (
    <>
      <ClockFormat />
      <SettingsSection title="الحركة" icon={SlidersHorizontal}>
        <SettingsRow
          title="تقليل الحركة"
          hint="يلغي تحريك النوافذ ويُبقي التلاشي فقط. يتبع إعداد Windows تلقائياً عند إيقافه."
        >
          <SettingsSwitch
            label="تقليل الحركة"
            on={motion === 'reduced'}
            onChange={(on) => MotionPreferenceStore.getState().update({ motion: on ? 'reduced' : 'system' })}
          />
        </SettingsRow>
      </SettingsSection>
    </>
  )
}

function ClockFormat() {
  const client = useQueryClient()
  const format = useTimeFormat()
  const canChange = usePermission('manage_settings')
  const { queryKey } = useDisplayPreferences()
  const save = useMutation({
    mutationFn: async (chosen: TimeFormat) => {
      // An older answer must not overwrite the new one.
      await client.cancelQueries({ queryKey })
      return apiClient.displayPreferences.set(chosen)
    },
    onSuccess: (preferences) => {
      client.setQueryData(queryKey, preferences)
      TimeFormatStore.getState().setFormat(preferences.time_format)
      toast.success('تم حفظ تنسيق الوقت للموقع والتطبيق والفواتير')
    },
    onError: () => toast.error('تعذر حفظ تنسيق الوقت؛ بقي الإعداد السابق'),
  })
  return (
    <SettingsSection title="تنسيق التاريخ والوقت" icon={Clock}>
      <SettingsRow
        title="تنسيق الساعة"
        hint={
          canChange
            ? 'يُحفظ للشركة ويُطبّق على الموقع والتطبيق والفواتير والتقارير والطباعة، بتوقيت بغداد.'
            : 'إعداد موحّد للشركة؛ تغييره يحتاج صلاحية إدارة الإعدادات.'
        }
      >
        <SegmentedChoice
          label="تنسيق الساعة"
          value={format}
          options={CLOCK_FORMATS}
          disabled={!canChange || save.isPending}
          onChange={(chosen) => save.mutate(chosen)}
        />
      </SettingsRow>
    </SettingsSection>
  )
}
