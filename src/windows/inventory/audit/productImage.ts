import { isDesktop } from '../../../api/bridge'
import { mediaUrl } from '../../../api/mediaUrl'

/** Where the page loads a product's picture from; a plain browser takes it only from the page's own server. */
export function productImage(address: string, serverUrl: string | null): string | null {
  if (isDesktop()) return mediaUrl(address, serverUrl)
  if (!address || !URL.canParse(address, location.origin)) return null
  const { origin, href } = new URL(address, location.origin)
  return origin === location.origin ? href : null
}
