/*
 * Reads the project's own files as text and compares them with each other. Each test gathers the
 * offenders into a list and expects it to be empty, so a failure names them.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import * as marks from '../src/marks'

/* Rules of the source that neither the compiler nor the linter sees. */

const root = join(import.meta.dirname, '..')
const read = (path: string) => readFileSync(join(root, path), 'utf8')
const filesIn = (folder: string) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file))

test('every family of windows is kept apart from the others', () => {
  const families = readdirSync(join(root, 'src/windows'), { withFileTypes: true }).filter((entry) =>
    entry.isDirectory(),
  )
  const rules = read('biome.json')
  expect(families.filter(({ name }) => !rules.includes(`"**/${name}/**",`)).map(({ name }) => name)).toEqual([])
})

test('every group of server calls has its contract', () => {
  const files = filesIn('src/api/kestav').filter((file) => !file.endsWith('.test.ts'))
  const groups = files.filter((file) => /from '(\.\.\/request|\.\/calls)'/.test(read(file)))
  // A group that nobody here imports isn't part of the client, either.
  const imports = [...files, 'test/contract/contract.test.ts'].map(read).join('\n')
  // Without this, a changed import style would leave no groups and the next check would pass on
  // nothing.
  expect(groups.length).toBeGreaterThan(20)
  expect(groups.filter((file) => !imports.includes(`/${basename(file, '.ts')}'`))).toEqual([])
})

test('the marks of typed work are written in one place', () => {
  // Only the keys of exported objects count; other exports are passed over.
  const names = Object.values(marks).flatMap((mark) => (typeof mark === 'object' ? Object.keys(mark) : []))
  const literal = new RegExp(names.join('|'))
  const sources = filesIn('src').filter((file) => /\.tsx?$/.test(file) && !file.endsWith('marks.ts'))
  expect(sources.filter((file) => literal.test(read(file)))).toEqual([])
})
