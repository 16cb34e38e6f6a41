import { readFile, rename, writeFile } from 'node:fs/promises'
import type { Dialogs } from './types'

/**
 * What a test lets the user answer, in order: the text of a message box's button, or the path of a file dialog; `null`
 * cancels either. Each dialog takes the first answer of its kind out of the file and adds its own text to `asked`.
 */
type PreparedAnswers = { asked?: string[] } & { [Kind in keyof Dialogs]?: (string | null)[] }

/** Dialogs that take their answers from a file; without one, a message box is shown and a file dialog is cancelled. */
export function preparedDialogs(file: string, real: Dialogs): Dialogs {
  // One at a time: each rewrites the file.
  let last: Promise<unknown> = Promise.resolve()
  function take(kind: keyof Dialogs, text: string) {
    const taken = last.then(async () => {
      const { asked = [], ...answers }: PreparedAnswers = JSON.parse(await readFile(file, 'utf8'))
      const answer = answers[kind]?.shift()
      // The test reads at any moment: it must never meet half a file.
      await writeFile(`${file}.new`, JSON.stringify({ ...answers, asked: [...asked, text] }, null, 2))
      await rename(`${file}.new`, file)
      return answer
    })
    last = taken.catch(() => {})
    return taken
  }
  return {
    async message(box) {
      const label = await take('message', box.message)
      if (label === undefined) return real.message(box)
      const index = label === null ? (box.cancelId ?? box.buttons.length - 1) : box.buttons.indexOf(label)
      if (index < 0) throw new Error(`"${box.message}" has no button "${label}"`)
      return index
    },
    save: async ({ title }) => (await take('save', title)) ?? null,
    open: async ({ title }) => (await take('open', title)) ?? null,
  }
}
