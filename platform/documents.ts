import { randomUUID } from 'node:crypto'
import { DOCUMENT_ORIGIN } from './addresses'
import type { Answer } from './pages'

/** Documents of this process that a window shows or saves, each at an address of its own. */
export type Documents = {
  /** The browser shows the name and suggests it for the file, and remembers a window's size under it. */
  publish(document: Answer, name?: string): string
  withdraw(url: string): void
  answer(url: URL): Answer
}

export function createDocuments(icon: Uint8Array): Documents {
  const documents = new Map<string, Answer>([[`${DOCUMENT_ORIGIN}/favicon.ico`, { type: 'image/png', data: icon }]])
  return {
    publish(document, name = 'document') {
      const { href: url } = new URL(`${encodeURIComponent(name)}?${randomUUID()}`, DOCUMENT_ORIGIN)
      documents.set(url, document)
      return url
    },
    withdraw: (url) => void documents.delete(url),
    answer: ({ href }) => documents.get(href) ?? { status: 404, type: 'text/plain', data: '' },
  }
}
