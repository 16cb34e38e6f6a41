import { z } from 'zod'
import { errorText } from './httpCore'
import { fetchKestavImage } from './kestavHttp'

/** Server images only, with plain names: anything else is answered without asking the server. */
const mediaPathSchema = z
  .string()
  .max(400)
  .regex(/^\/(?:static|uploads|media)\/[A-Za-z0-9\-._~/%]+\.(?:png|jpe?g|webp|gif|avif)$/i)
  .refine((path) => !/\.\.|\/\/|%2e/i.test(path), 'path traversal')

type Image = { type: string; data: Uint8Array; headers: Record<string, string> }

/** Answers the page's image addresses, which all lie on the configured server whatever host they name. */
export async function resolveImage(address: URL): Promise<Image | null> {
  const path = mediaPathSchema.safeParse(decoded(address.pathname))
  if (!path.success) return null
  try {
    const image = await fetchKestavImage(path.data)
    return image && { ...image, headers: { 'cache-control': 'private, max-age=3600' } }
  } catch (error) {
    console.warn('[media] fetch failed', errorText(error))
    return null
  }
}

/** Escapes of reserved characters stay, as in a whole address. */
function decoded(path: string): string | null {
  try {
    return decodeURI(path)
  } catch {
    return null
  }
}
