import type { ReactNode } from 'react'

/**
 * What reads from left to right inside Arabic: "#48215", "2026-12-24", "2026-12", "2026-1145", "0770 123 4567",
 * "-5,000". The browser would put its parts in Arabic order.
 */
const LEFT_TO_RIGHT =
  /(#[\w-]*\w|(?<![\w-])\d{4}-\d{2,}(?:-\d{2})?(?![\d-])|\+?\d{3,4}(?: \d{3,4}){2}|(?<![^\s(])[-+]\d[\d,.]*)/

/** A text whose numbers, phone numbers and dates keep their direction. Anything but a text is shown as it is. */
export function Sentence({ text }: { text: ReactNode }) {
  if (typeof text !== 'string') return text
  const parts = text.split(LEFT_TO_RIGHT)
  if (parts.length === 1) return text
  return parts.map((part, index) =>
    index % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
      <bdi key={index} dir="ltr">
        {part}
      </bdi>
    ) : (
      part
    ),
  )
}
