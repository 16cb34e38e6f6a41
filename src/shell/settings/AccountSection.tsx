import { LogOut, ShieldCheck } from 'lucide-react'
import { SessionStore } from '../../state/session'
import { SettingsRow, SettingsSection } from '../../ui/settingsBlocks'
import { useSignOut } from '../signIn/useSignOut'

export function AccountSection() {
  const session = SessionStore((s) => s.session)
  const signOut = useSignOut()
  if (!session) return null
  const { user, tenant, branch, roles, permissions } = session
  return (
    <>
      <header className="flex items-center gap-3">
        <span className="k-avatar">{[...user.name][0]}</span>
        <div className="min-w-0">
          <b className="k-cut block text-lg">{user.name}</b>
          <span className="k-ltr k-faint">@{user.username}</span>
        </div>
      </header>
      <SettingsSection title="الشركة والصلاحيات" icon={ShieldCheck}>
        <SettingsRow title="الشركة">{tenant.name || tenant.slug}</SettingsRow>
        <SettingsRow title="الفرع">{branch?.name ?? 'كل الفروع'}</SettingsRow>
        <SettingsRow title="الدور">{roles.join('، ') || '—'}</SettingsRow>
        <SettingsRow title="الصلاحيات المفعّلة" hint="تُحدَّث من KESTAV تلقائياً">
          <span className="k-count">{permissions.length}</span>
        </SettingsRow>
      </SettingsSection>
      <button
        type="button"
        className="k-btn danger-quiet wide"
        disabled={signOut.isPending}
        onClick={() => signOut.mutate()}
      >
        <LogOut className="i flip" />
        {signOut.isPending ? 'جارٍ تسجيل الخروج…' : 'تسجيل الخروج'}
      </button>
    </>
  )
}
