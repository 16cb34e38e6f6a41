import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { launchApplication } from '../scripts/launch.mjs'
import { test as base } from './application'

type Answers = {
  /** Message boxes by their buttons, file dialogs by paths. */
  prepare(answers: Record<string, (string | null)[]>): Promise<void>
  /** What the dialogs have said so far. */
  asked(): Promise<string[]>
}

/** The host's dialogs take their answers from a file of the test's. */
export const test = base.extend<{ answers: Answers }>({
  answers: async ({ userData }, use) => {
    const file = join(userData, 'answers.json')
    const prepare = (answers: object) => writeFile(file, JSON.stringify(answers))
    await prepare({})
    await use({ prepare, asked: async () => JSON.parse(await readFile(file, 'utf8')).asked ?? [] })
  },
  app: async ({ userData, answers: _ }, use) => {
    const env = { KESTAV_DIALOG_ANSWERS: join(userData, 'answers.json') }
    const app = await launchApplication({ userData, env, dist: process.env.KESTAV_DIST })
    await use(app)
    await app.close()
  },
})
