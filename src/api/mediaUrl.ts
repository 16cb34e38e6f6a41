import { MEDIA_SCHEME } from '../../shared/ipc'

/**
 * Where the page loads a server image from. Null when there is none, and for images of any other server. The server's
 * address stands in the host's configuration (`configQueryKey`).
 */
export function mediaUrl(address: string | null | undefined, serverUrl: string | null): string | null {
  if (!address) return null
  const path = /^https?:/i.test(address) ? pathOnServer(address, serverUrl) : address
  return path && `${MEDIA_SCHEME}://media${path.startsWith('/') ? '' : '/'}${path}`
}

function pathOnServer(address: string, serverUrl: string | null): string | null {
  if (!serverUrl || !URL.canParse(address)) return null
  const { origin, pathname } = new URL(address)
  return origin === new URL(serverUrl).origin ? pathname : null
}
