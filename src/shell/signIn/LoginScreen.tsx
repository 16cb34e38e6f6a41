import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { Building2, CircleAlert, Globe, Info, KeyRound, LogIn, UserRound } from 'lucide-react'
import { type SubmitEvent, useEffect, useRef, useState } from 'react'
import { toApiError } from '../../api/errors'
import { auth } from '../../api/kestav/auth'
import { ServerAddressError, config as settings } from '../../api/kestav/config'
import { configQueryKey } from '../../api/queryClient'
import { NO_DRAFT } from '../../marks'
import { configQuery } from '../../navigation/desktopConfig'
import { SessionStore, signOutMessages } from '../../state/session'
import { toast } from '../../state/toasts'
import { BrandMark } from '../BrandMark'
import { WindowControls } from '../frame/WindowControls'
import { LoginField } from './LoginField'
import { beginSession } from './sessionLifecycle'
import { WeaveBackground } from './WeaveBackground'

const EXAMPLE_ADDRESS = 'https://server.example'

/** What the user typed; a field that nobody touched follows the host's settings. */
type Typed = { server?: string; company?: string; username?: string }

export function LoginScreen() {
  const client = useQueryClient()
  const { data: config, isPending: isStarting } = useQuery(configQuery)
  const reason = SessionStore((s) => s.reason)
  const [typed, setTyped] = useState<Typed>({})
  const [password, setPassword] = useState('')
  const [changingServer, setChangingServer] = useState(false)
  const [error, setError] = useState('')
  /** The last attempt came to nothing for want of something; it is said until that is there. */
  const [tried, setTried] = useState(false)
  const form = useRef<HTMLFormElement>(null)

  const storedServer = config?.serverUrl ?? ''
  const server = typed.server ?? storedServer
  const company = typed.company ?? config?.lastTenantSlug ?? ''
  const username = typed.username ?? config?.lastUsername ?? ''
  const serverOpen = changingServer || !(isStarting || storedServer)

  async function storeServer(address: string) {
    if (!address || address === storedServer) return
    try {
      client.setQueryData(configQueryKey, await settings.setServer(address))
    } catch {
      throw new ServerAddressError(`عنوان الخادم غير صحيح. مثال: ${EXAMPLE_ADDRESS}`)
    }
    setTyped((now) => ({ ...now, server: undefined }))
    setChangingServer(false)
  }

  const signIn = useMutation({
    mutationFn: async () => {
      await storeServer(server.trim())
      return auth.signIn(company.trim().toLowerCase(), username.trim(), password)
    },
    onSuccess: (session) => {
      beginSession(client, session)
      toast.success(`أهلاً ${session.user.name}`)
    },
    onError: (failure) => {
      setError(failure instanceof ServerAddressError ? failure.message : toApiError(failure).message)
    },
    onSettled: () => setPassword(''),
  })

  const missing = !server.trim()
    ? 'أدخل عنوان خادم KESTAV.'
    : company.trim() && username.trim() && password
      ? null
      : 'أدخل معرف الشركة واسم المستخدم وكلمة المرور.'
  function submit(event: SubmitEvent) {
    event.preventDefault()
    if (signIn.isPending) return
    setError('')
    setTried(missing !== null)
    if (!missing) signIn.mutate()
  }
  const said = (tried && missing) || error

  // The user comes to type: the first field that is still empty takes the focus, the password after a failure.
  const ready = !isStarting && !signIn.isPending
  useEffect(() => {
    if (!ready || form.current?.contains(document.activeElement)) return
    const fields = [...(form.current?.querySelectorAll('input') ?? [])]
    fields.find((field) => !field.value)?.focus()
  }, [ready])

  return (
    <div className="k-signin">
      <WeaveBackground />
      <div className="strip">
        <WindowControls />
      </div>
      <form ref={form} aria-label="تسجيل الدخول إلى KESTAV" onSubmit={submit} noValidate {...NO_DRAFT}>
        <BrandMark />
        <p className="lead">سجّل الدخول بحساب KESTAV لإدارة الطلبات والمشتريات والمنتجات</p>
        {said ? (
          <div className="k-note" data-tone="danger" role="alert">
            <CircleAlert className="i" />
            <span>{said}</span>
          </div>
        ) : (
          reason && (
            <div className="k-note" role="status">
              <Info className="i" />
              <span>{signOutMessages[reason]}</span>
            </div>
          )
        )}
        {/* Until the last names are there, what is typed would get mixed up with them. */}
        <fieldset disabled={isStarting}>
          {serverOpen ? (
            <LoginField
              label="عنوان خادم KESTAV"
              icon={Globe}
              value={server}
              placeholder={EXAMPLE_ADDRESS}
              autoComplete="url"
              // The user has just asked to type here.
              autoFocus={changingServer}
              onChange={(address) => setTyped({ ...typed, server: address })}
            />
          ) : (
            <p className="k-row">
              <Globe className="i" />
              <span className="k-ltr k-soft">{storedServer}</span>
              <button type="button" className="k-link" onClick={() => setChangingServer(true)}>
                تغيير الخادم
              </button>
            </p>
          )}
          <LoginField
            label="معرف الشركة"
            icon={Building2}
            value={company}
            autoComplete="organization"
            onChange={(slug) => setTyped({ ...typed, company: slug })}
          />
          <LoginField
            label="اسم المستخدم"
            icon={UserRound}
            value={username}
            autoComplete="username"
            onChange={(name) => setTyped({ ...typed, username: name })}
          />
          <LoginField
            label="كلمة المرور"
            icon={KeyRound}
            type="password"
            value={password}
            autoComplete="current-password"
            onChange={setPassword}
          />
          <button
            type="submit"
            className="k-btn primary wide"
            disabled={isStarting || signIn.isPending}
            aria-busy={signIn.isPending}
          >
            <LogIn className="i flip" />
            {signIn.isPending ? 'جارٍ تسجيل الدخول…' : 'تسجيل الدخول'}
          </button>
        </fieldset>
      </form>
    </div>
  )
}
