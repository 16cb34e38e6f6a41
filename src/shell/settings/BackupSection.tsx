import { useQueryClient } from '@tanstack/react-query'
import { DatabaseBackup } from 'lucide-react'
import { useState } from 'react'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { LabeledField } from '../../ui/fields/LabeledField'
import { SettingsNote, SettingsSection } from '../../ui/settingsBlocks'
import { sayAfterReload } from '../signIn/messageAfterReload'
import { useHostAction } from './useHostAction'

const MIN_PASSWORD_LENGTH = 12
const RESTORED = {
  title: 'استُعيدت النسخة.',
  body: 'افتح المزامنة لمراجعة العمليات وحصة المخزون قبل العمل دون اتصال.',
}

/** Saves and restores what this device holds for the user and branch, sealed with a password. */
export function BackupSection() {
  const client = useQueryClient()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const { busy, message, run } = useHostAction('تعذّرت العملية؛ لم تُحذف بياناتك.')
  const backup = isDesktop() ? desktopBridge().backup : undefined
  const canRun = backup && !busy && password.length >= MIN_PASSWORD_LENGTH && password === confirmation

  /** The password is asked for anew each time. */
  async function runOnce(action: () => Promise<string>) {
    await run(action)
    setPassword('')
    setConfirmation('')
  }

  const save = () =>
    runOnce(async () => {
      const { saved } = await desktopBridge().backup.export(password)
      return saved ? 'حُفظت النسخة المشفّرة. احتفظ بكلمة مرورها في مكان آمن.' : 'أُلغي حفظ النسخة.'
    })

  const restore = () =>
    runOnce(async () => {
      const { restored } = await desktopBridge().backup.restore(password)
      if (!restored) return 'أُلغيت الاستعادة.'
      // The host loads the page anew right after its answer.
      sayAfterReload(RESTORED)
      await client.resetQueries()
      return `${RESTORED.title} ${RESTORED.body}`
    })

  return (
    <SettingsSection title="النسخ الاحتياطي المحلي" icon={DatabaseBackup}>
      <SettingsNote>
        نسخة مشفّرة لبيانات الأوفلاين والعمليات المحفوظة للحساب والفرع الحاليين. تحتاج الاستعادة اتصالاً للتحقق من
        الصلاحيات، وتبقى ملفات الجهاز القديمة محفوظة. هذه النسخة لا تشمل قاعدة بيانات السيرفر.
      </SettingsNote>
      <div className="grid grid-cols-2 items-end gap-3 py-2">
        <PasswordField
          label="كلمة مرور النسخة (12 حرفاً على الأقل)"
          value={password}
          disabled={busy}
          onChange={setPassword}
        />
        <PasswordField label="تأكيد كلمة المرور" value={confirmation} disabled={busy} onChange={setConfirmation} />
      </div>
      <SettingsNote>لا تُحفظ كلمة المرور داخل التطبيق. فقدانها يمنع فتح النسخة.</SettingsNote>
      <div className="k-toolbar py-2">
        <button type="button" className="k-btn" disabled={!canRun} onClick={() => void save()}>
          {busy ? 'جارٍ التنفيذ…' : 'حفظ نسخة مشفّرة'}
        </button>
        <button type="button" className="k-btn" disabled={!canRun} onClick={() => void restore()}>
          {busy ? 'جارٍ التنفيذ…' : 'استعادة نسخة'}
        </button>
      </div>
      <p role="status" className="k-set-note">
        {message}
      </p>
    </SettingsSection>
  )
}

type PasswordFieldProps = { label: string; value: string; disabled: boolean; onChange: (value: string) => void }

const PasswordField = ({ label, value, disabled, onChange }: PasswordFieldProps) => (
  <LabeledField label={label}>
    <input
      type="password"
      className="k-input"
      dir="ltr"
      autoComplete="new-password"
      value={value}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value)}
    />
  </LabeledField>
)
