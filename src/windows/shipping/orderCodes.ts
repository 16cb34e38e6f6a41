const withoutHash = (code: string) => code.trim().replace(/^#/, '')

/** Typed or pasted order codes, in the order of the text; a code may occur more than once. */
export const splitOrderCodes = (text: string): string[] =>
  text
    .split(/[\s,;،]+/)
    .map(withoutHash)
    .filter(Boolean)

/** The order numbers in the first column of a manifest file, as text: leading zeros count. */
export function parseManifestCsv(text: string): string[] {
  const lines = text
    .replace(/^\uFEFF/, '')
    .split(/\r?\n/)
    .filter((line) => line.trim())
  const numbers: string[] = []
  for (const [index, line] of lines.entries()) {
    const [first = ''] = line.split(/[,;\t]/)
    const field = first.replace(/^"/, '').replace(/"$/, '').trim()
    const isHeading = index === 0 && !/\d/.test(field)
    const number = withoutHash(field)
    if (number && !isHeading) numbers.push(number)
  }
  return numbers
}
