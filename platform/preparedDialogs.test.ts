import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { preparedDialogs } from './preparedDialogs'

test('dialogs take the answers of their kind in order', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'answers-'))
  const file = join(folder, 'answers.json')
  await writeFile(file, JSON.stringify({ message: ['خروج', null], save: ['/tmp/a.pdf'] }))
  const dialogs = preparedDialogs(file, { message: async () => 7, save: async () => null, open: async () => null })
  const leave = { message: 'خروج؟', buttons: ['البقاء', 'خروج'], cancelId: 0 }
  const filter = { name: 'PDF', extensions: ['pdf'] }
  const answers = await Promise.all([
    dialogs.message(leave),
    dialogs.save({ title: 'حفظ PDF', defaultName: 'a.pdf', filter }),
    dialogs.message(leave),
    dialogs.open({ title: 'فتح', filter }),
    dialogs.message(leave),
  ])
  expect(answers).toEqual([1, '/tmp/a.pdf', 0, null, 7])
  expect(JSON.parse(await readFile(file, 'utf8')).asked).toEqual(['خروج؟', 'حفظ PDF', 'خروج؟', 'فتح', 'خروج؟'])
  await rm(folder, { recursive: true })
})
