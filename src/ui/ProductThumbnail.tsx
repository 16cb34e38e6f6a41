import { Image } from 'lucide-react'
import { memo, useState } from 'react'

type ProductThumbnailProps = {
  /** As `mediaUrl` gives it. */
  src: string | null
  /** Its height in pixels. */
  size?: number
}

/** A product's picture, or a neutral one where there is none. */
export const ProductThumbnail = memo(function ProductThumbnail({ src, size = 44 }: ProductThumbnailProps) {
  const [failedSrc, setFailedSrc] = useState<string | null>(null)
  return (
    <span className="k-thumb" style={{ height: size, width: size * 1.35 }}>
      {src && src !== failedSrc ? (
        <img src={src} alt="" loading="lazy" decoding="async" onError={() => setFailedSrc(src)} />
      ) : (
        <Image className="i" style={{ width: size * 0.38, height: size * 0.38 }} />
      )}
    </span>
  )
})
