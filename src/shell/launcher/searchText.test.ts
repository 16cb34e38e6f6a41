import { describe, expect, test } from 'vitest'
import { PERMISSIONS } from '../../../shared/session'
import { WINDOW_IDS } from '../../state/windows'
import { buildPaletteCommands } from './paletteCommands'
import { permittedNavigation } from './permittedNavigation'
import { normalizeSearchText, rankCommands } from './searchText'

const { items: pages } = permittedNavigation([...PERMISSIONS])
const commands = buildPaletteCommands([...WINDOW_IDS], pages, () => {})
const ids = (found: { id: string }[]) => found.map(({ id }) => id)

test('text is compared in one written form', () => {
  expect(normalizeSearchText('  إِدَارَة الـمُؤسَّسة، ٣٥ و۷! ')).toBe('اداره الموسسه 35 و7')
  // As a Kurdish keyboard writes it.
  expect(normalizeSearchText('علی کریم')).toBe('علي كريم')
})

describe('among the pages', () => {
  test.each([
    { name: 'a word without its article', query: 'مصاريف', found: ['expenses'] },
    { name: 'label before description', query: 'حساب', found: ['finance', 'customers', 'suppliers'] },
    {
      name: 'equal scores in list order',
      query: 'متجر',
      found: ['store-analytics-center', 'store-product-links', 'catalog-center'],
    },
    { name: 'keywords', query: 'رواتب', found: ['expenses', 'employees'] },
    { name: 'a single letter by its beginning only', query: 'ك', found: ['catalog-center'] },
    {
      name: 'every word has to match',
      query: 'توصيات المتجر',
      found: ['store-product-links', 'store-analytics-center'],
    },
    { name: 'marks alone match nothing', query: '؟؟', found: [] },
  ])('$name', ({ query, found }) => {
    expect(ids(rankCommands(pages, query)).slice(0, found.length || 1)).toEqual(found)
  })
})

test('among the commands, an action is found without its hamza', () => {
  expect(ids(rankCommands(commands, 'الاعدادات'))[0]).toBe('settings')
  expect(ids(rankCommands(commands, 'فتح')).slice(0, 5)).toEqual(
    ['orders', 'purchases', 'products', 'pos', 'reports'].map((id) => `open-${id}`),
  )
})
