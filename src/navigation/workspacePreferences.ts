import { z } from 'zod'
import { WINDOW_IDS } from '../state/windows'

export const HOME_SECTION_TITLES = {
  sales: 'مبيعات اليوم',
  orders: 'الطلبات',
  attention: 'المتابعة',
  receivables: 'المستحقات',
  quick: 'ابدأ العمل',
  tasks: 'يحتاج اهتمامك',
  resume: 'أكمل من حيث توقفت',
  assistant: 'المساعد الذكي (عند توفره)',
  activity: 'النشاط الأخير',
} as const
export type HomeSection = keyof typeof HOME_SECTION_TITLES
/** In default order. */
export const HOME_SECTIONS = Object.keys(HOME_SECTION_TITLES) as HomeSection[]

/** One-click starts, in default order. */
export const QUICK_ACTIONS = ['order', 'sale', 'expense', 'receipt', 'audit', 'search', 'product', 'customer'] as const
export type QuickAction = (typeof QUICK_ACTIONS)[number]

const sections = z.array(z.enum(HOME_SECTIONS)).default(() => [...HOME_SECTIONS])

/** How a user likes the home. */
export const workspacePreferencesSchema = z.object({
  compact: z.boolean().default(false),
  visible: sections,
  order: sections,
  actions: z.array(z.enum(QUICK_ACTIONS)).default(() => [...QUICK_ACTIONS]),
  /** What shows after sign-in. */
  home: z.enum(['workspace', ...WINDOW_IDS]).default('workspace'),
  /** Keep the history of places. */
  remember: z.boolean().default(true),
  /** Offer to pin the windows that are used most. */
  suggestions: z.boolean().default(true),
})
export type WorkspacePreferences = z.infer<typeof workspacePreferencesSchema>
export const defaultWorkspacePreferences = (): WorkspacePreferences => workspacePreferencesSchema.parse({})

/** The same list at either end, where there is nothing to change places with. */
export function swapWithNeighbour<Item>(list: readonly Item[], item: Item, offset: number): Item[] {
  const copy = [...list]
  const from = copy.indexOf(item)
  const neighbour = copy[from + offset]
  if (from < 0 || neighbour === undefined) return copy
  copy[from + offset] = item
  copy[from] = neighbour
  return copy
}
