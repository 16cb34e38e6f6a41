import { expect, test } from 'vitest'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { NavigationTree } from './navigationTree'

test('the launcher leads to every window that has no button of its own', () => {
  const reached = new Set(
    NavigationTree.flatMap(({ items }) => items.map(({ target }) => target.kind === 'window' && target.window)),
  )
  const missing = Object.values(WindowRegistry).filter(({ id, moreOnly }) => moreOnly && !reached.has(id))
  expect(missing.map(({ id }) => id)).toEqual([])
})
