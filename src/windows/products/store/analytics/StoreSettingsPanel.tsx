import { useState } from 'react'
import { type StoreSettings, storeAnalytics } from '../../../../api/kestav/storeAnalytics'
import { DRAFT_SCOPE } from '../../../../marks'
import { BusyButton } from '../../../../ui/BusyButton'
import { TextAreaField } from '../../../../ui/fields/TextField'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { SettingsSwitch } from '../../../../ui/settingsBlocks'
import { newestOf } from '../../../../ui/writes/overNewest'
import { useWrite } from '../../../../ui/writes/useWrite'
import { ReadState } from '../../ReadState'
import { storeSettingsQuery } from './queries'

type Texts = Pick<StoreSettings, 'about_text' | 'returns_policy'>

/** For administrators. It shows what the server has stored: a switch moves once that was read back. */
export function StoreSettingsPanel({ enabled }: { enabled: boolean }) {
  const read = useRead({ ...storeSettingsQuery, enabled })
  const stored = read.data
  const [edited, setEdited] = useState<Partial<Texts> | null>(null)
  const save = useWrite({
    async send(changed: { design_v2: boolean } | Partial<Texts>) {
      if ('design_v2' in changed) return storeAnalytics.saveSettings(changed)
      const { about_text, returns_policy } = await newestOf(storeAnalytics.settings())
      return storeAnalytics.saveSettings({ about_text, returns_policy, ...changed })
    },
    success: () => 'حُفظت إعدادات المتجر',
    refreshes: ['storeSettings'],
    endsRefreshed: true,
  })
  if (!stored) return <ReadState read={read} missing="إعدادات المتجر الإلكتروني" />

  const { about_text, returns_policy } = { ...stored, ...edited }
  const edit = (changed: Partial<Texts>) => setEdited((now) => ({ ...now, ...changed }))
  return (
    <PanelCard title="إعدادات المتجر الإلكتروني">
      <div className="grid gap-3 pb-1.5" {...DRAFT_SCOPE}>
        <div className="flex items-center gap-3">
          <SettingsSwitch
            label="التصميم الجديد للمتجر"
            on={stored.design_v2}
            disabled={save.isPending}
            onChange={(design_v2) => save.mutate({ design_v2 })}
          />
          <span>
            <b>التصميم الجديد للمتجر</b>
            {' — '}
            {stored.design_v2 ? 'مفعّل: يراه كل الزبائن' : 'متوقف: الزبائن يرون التصميم القديم'}
          </span>
        </div>
        <div className="grid gap-3 lg:grid-cols-2">
          <TextAreaField
            label="نص «عن المتجر» (اختياري — يظهر أعلى الصفحة)"
            aria-label="نص عن المتجر"
            maxLength={1_500}
            readOnly={save.isPending}
            value={about_text}
            onChange={(about_text) => edit({ about_text })}
          />
          <TextAreaField
            label="سياسة الإرجاع والاستبدال (اختياري — تحل محل النص العام في صفحة الشروط)"
            aria-label="سياسة الإرجاع"
            placeholder="مثلاً: يمكن إرجاع الجهاز خلال 3 أيام بكارتونه الأصلي إذا لم يُستعمل."
            maxLength={2_000}
            readOnly={save.isPending}
            value={returns_policy}
            onChange={(returns_policy) => edit({ returns_policy })}
          />
        </div>
        {edited && (
          <BusyButton
            className="k-btn primary justify-self-start"
            busy={save.isPending}
            // They stay until the stored ones have come back: otherwise the old ones would flash up.
            onClick={() => save.mutate(edited, { onSuccess: () => setEdited(null) })}
          >
            حفظ النصوص
          </BusyButton>
        )}
      </div>
    </PanelCard>
  )
}
