import type { Permission } from '../../../shared/session'
import type { Call } from './call'

/**
 * How a table of routes wraps what its handlers return:
 * `ok` → `{ok: true, …result}`, `success` → `{success: true, …result}`, `data` → `{success: true, data: result}`,
 * `raw` → the result as it is.
 */
export type Envelope = 'ok' | 'success' | 'data' | 'raw'

/** Who may call: holders of the permission, or of one of several; everybody signed in; anybody. */
export type Access = Permission | readonly Permission[] | 'signed in' | 'anybody'

/**
 * Method and path. `{id}` stands for digits, `{action:approve|cancel}` for one of the words, `{name:.+}` for whatever
 * fits the pattern. A path without such parts wins over one with them; otherwise the first in the list of groups wins.
 */
export type RouteKey = `${'GET' | 'POST'} /${string}`
export type Handler = (call: Call) => unknown

/** The routes of one API group, by the envelope of their replies. */
export type Group = { [envelope in Envelope]?: Record<RouteKey, readonly [Access, Handler]> }

interface Route {
  envelope: Envelope
  access: Access
  handler: Handler
}

const patternOf = (key: string) =>
  new RegExp(
    `^${key.replace(/\{(\w+)(?::([^}]+))?\}|\./g, (_part, name?: string, words = '\\d+') =>
      name ? `(?<${name}>${words})` : '\\.',
    )}$`,
  )

export function createRouter(groups: readonly Group[]) {
  const fixed = new Map<string, Route>()
  const patterns: { pattern: RegExp; route: Route }[] = []
  for (const group of groups)
    for (const [envelope, routes] of Object.entries(group))
      for (const [key, [access, handler]] of Object.entries(routes)) {
        const route = { envelope: envelope as Envelope, access, handler }
        if (key.includes('{')) patterns.push({ pattern: patternOf(key), route })
        else if (!fixed.has(key)) fixed.set(key, route)
      }

  return (method: string, path: string): { route: Route; parts: Record<string, string> } | undefined => {
    const key = `${method} ${path}`
    const route = fixed.get(key)
    if (route) return { route, parts: {} }
    for (const { pattern, route } of patterns) {
      const match = pattern.exec(key)
      if (match) return { route, parts: { ...match.groups } }
    }
    return undefined
  }
}
