import { join } from 'node:path'
import { z } from 'zod'
import { atomicWrite, readIfPresent } from '../../platform/atomicWrite'
import { type PublicConfig, type RememberedIdentity, serverUrlSchema } from '../../shared/ipc'
import { oneAtATime } from '../basics/oneAtATime'
import { environmentServer, userDataDirectory } from './environment'

const text = z.string().nullable().catch(null)
const storedSchema = z.object({ serverUrl: text, lastTenantSlug: text, lastUsername: text })
type Stored = z.infer<typeof storedSchema>
const EMPTY: Stored = { serverUrl: null, lastTenantSlug: null, lastUsername: null }

const configPath = () => join(userDataDirectory(), 'kestav-management.json')

/** Read once; other programs' later changes to the file are not seen. */
let loading: Promise<void> | undefined
/** `serverUrl` is the address in use, which need not be what the file holds. */
let settings = EMPTY

async function load(): Promise<Stored> {
  loading ??= readStored().then((stored) => {
    const isUsable = stored.serverUrl && serverUrlSchema.safeParse(stored.serverUrl).success
    settings = isUsable ? stored : { ...stored, serverUrl: envServerUrl() }
  })
  await loading
  return settings
}

async function readStored(): Promise<Stored> {
  try {
    const text = await readIfPresent(configPath())
    return text ? storedSchema.catch(EMPTY).parse(JSON.parse(text.toString('utf8'))) : EMPTY
  } catch {
    console.warn('[config] unreadable settings file, starting fresh')
    return EMPTY
  }
}

function envServerUrl(): string | null {
  return serverUrlSchema.safeParse(environmentServer()).data ?? null
}

/** Each change writes the whole file, so two at once would lose one. */
const inTurn = oneAtATime()

const change = (edit: Partial<Stored>): Promise<PublicConfig> =>
  inTurn(async () => {
    const next = { ...(await load()), ...edit }
    await atomicWrite(configPath(), JSON.stringify(next, null, 2))
    settings = next
    return toPublic(next)
  })

const toPublic = (stored: Stored): PublicConfig => ({ ...stored, appVersion: APP_VERSION })

export const getConfig = async (): Promise<PublicConfig> => toPublic(await load())
/** The address in use; asked anew for every operation. */
export const getServerUrl = async (): Promise<string | null> => (await load()).serverUrl
export const setServerUrl = (serverUrl: string): Promise<PublicConfig> => change({ serverUrl })
export const rememberIdentity = ({ tenantSlug, username }: RememberedIdentity): Promise<PublicConfig> =>
  change({ lastTenantSlug: tenantSlug, lastUsername: username })
