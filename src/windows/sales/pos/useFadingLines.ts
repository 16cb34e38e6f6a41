import { useState } from 'react'
import type { CartLine } from '../../../state/cart'

type DrawnLine = { line: CartLine; isGone: boolean }

/** The lines as they are drawn: a removed one keeps its place until the next change, so that it can fade away. */
export function useFadingLines(lines: CartLine[]): DrawnLine[] {
  const [shown, setShown] = useState({ lines, drawn: lines.map((line): DrawnLine => ({ line, isGone: false })) })
  if (shown.lines === lines) return shown.drawn
  const keys = new Set(lines.map(({ key }) => key))
  const drawn = lines.map((line): DrawnLine => ({ line, isGone: false }))
  for (const [place, { line, isGone }] of shown.drawn.entries()) {
    if (!isGone && !keys.has(line.key)) drawn.splice(place, 0, { line, isGone: true })
  }
  setShown({ lines, drawn })
  return drawn
}
