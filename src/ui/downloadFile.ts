const RELEASE_MS = 1_000

/** Hands the user a file. */
export function downloadFile(name: string, type: string, content: BlobPart): void {
  const address = URL.createObjectURL(new Blob([content], { type }))
  const link = document.createElement('a')
  link.href = address
  link.download = name
  document.body.append(link)
  link.click()
  link.remove()
  // The browser reads the content after the click.
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS)
}

/** Saves the text of a CSV file as it is. */
export const downloadCsv = (name: string, text: string): void => downloadFile(name, 'text/csv;charset=utf-8', text)

export const bytesOfBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
