import { keepPreviousData, skipToken, useInfiniteQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { type AuditLineQuery, inventoryAudit } from '../../../api/kestav/inventoryAudit'
import { ConnectionStore } from '../../../state/connection'
import { useRead } from '../../../ui/lists/useRead'

/* All cache keys carry the scope: what one signed-in context has read is never shown in another. */

const LOCAL_STATUS_MS = 5_000
const BACK_TO_SERVER_MS = 10_000

const auditKey = (part: string, scope: string, ...record: unknown[]) =>
  ['inventory-audit', part, scope, ...record] as const
export const auditKeys = {
  all: ['inventory-audit'] as const,
  local: (scope: string) => auditKey('local', scope),
  details: (scope: string, sessionId: number, lineId: number) => auditKey('details', scope, sessionId, lineId),
}

/** What the host keeps of audits on this device. */
export const useAuditLocal = (scope: string, active: boolean) =>
  useRead({
    queryKey: auditKeys.local(scope),
    queryFn: () => inventoryAudit.localStatus(),
    enabled: active,
    refetchInterval: active && LOCAL_STATUS_MS,
  })

/**
 * After one lost answer the host shows its copies until a read gets through. The page takes them for answers and its
 * connection for sound, so nothing else would ask again.
 */
export function useBackToServer(showsCopies: boolean) {
  const client = useQueryClient()
  const online = ConnectionStore((s) => s.status === 'online')
  useEffect(() => {
    if (!showsCopies || !online) return
    const askAgain = () => void client.invalidateQueries({ queryKey: auditKeys.all }, { cancelRefetch: false })
    const timer = setInterval(askAgain, BACK_TO_SERVER_MS)
    return () => clearInterval(timer)
  }, [showsCopies, online, client])
}

export const useAuditMeta = (scope: string, active: boolean) =>
  useRead({ queryKey: auditKey('meta', scope), queryFn: () => inventoryAudit.meta(), enabled: active })

export const useAuditSessions = (scope: string, page: number, pageSize: number, active: boolean) =>
  useRead({
    queryKey: auditKey('sessions', scope, page, pageSize),
    queryFn: () => inventoryAudit.sessions(page, '', pageSize),
    enabled: active,
  })

/** Shows nothing of another session while this one loads. */
export const useAuditSession = (scope: string, id: number | null, active: boolean) =>
  useRead({
    queryKey: auditKey('session', scope, id),
    queryFn: id === null ? skipToken : () => inventoryAudit.get(id),
    enabled: active,
    placeholderData: undefined,
  })

/** Any change of the session may change what posting does to the cost layers. */
export const useAuditValuation = (scope: string, id: number, version: number, active: boolean) =>
  useRead({
    queryKey: auditKey('valuation', scope, id, version),
    queryFn: () => inventoryAudit.valuation(id),
    enabled: active,
    staleTime: 0,
    placeholderData: undefined,
  })

export const LINE_FILTERS = ['all', 'matched', 'shortage', 'surplus', 'unreviewed', 'uncounted', 'excluded'] as const
export type LineFilter = (typeof LINE_FILTERS)[number]
export type LinePlace = { location: string; filter: LineFilter; page: number; pageSize: number }

/** "All" are those that somebody has counted: the others would bury them. */
const lineQuery = ({ location, filter, page, pageSize }: LinePlace): AuditLineQuery => ({
  location_key: location || undefined,
  status: filter,
  counted: filter === 'uncounted' || filter === 'excluded' ? undefined : true,
  page,
  page_size: pageSize,
})

export const useAuditLines = (scope: string, sessionId: number | null, place: LinePlace, active: boolean) =>
  useRead({
    queryKey: auditKey('lines', scope, sessionId, place.location, place.filter, place.page, place.pageSize),
    queryFn: sessionId === null ? skipToken : () => inventoryAudit.lines(sessionId, lineQuery(place)),
    enabled: active,
    // Lines of another place or state would be counted as those asked for.
    placeholderData: (previous, query) => {
      const [, , , session, location, filter] = query?.queryKey ?? []
      return session === sessionId && location === place.location && filter === place.filter ? previous : undefined
    },
  })

const FOUND_LINES = 20

/** The lines of the location that match what was typed. */
export const useAuditSearch = (scope: string, sessionId: number, location: string, text: string, active: boolean) =>
  useRead({
    queryKey: auditKey('search', scope, sessionId, location, text),
    queryFn: () =>
      inventoryAudit.lines(sessionId, { q: text, location_key: location || undefined, page_size: FOUND_LINES }),
    enabled: active && text !== '',
    placeholderData: keepPreviousData,
  })

export const useAuditLineDetails = (scope: string, sessionId: number, lineId: number) =>
  useRead({
    queryKey: auditKeys.details(scope, sessionId, lineId),
    queryFn: () => inventoryAudit.detail(sessionId, lineId),
    placeholderData: undefined,
  })

/** Newest first. Each page says where the next begins. */
export const useAuditMovements = (scope: string, sessionId: number, lineId: number, allowed: boolean) =>
  useInfiniteQuery({
    queryKey: auditKey('movements', scope, sessionId, lineId),
    queryFn: ({ pageParam }) => inventoryAudit.movements(sessionId, lineId, pageParam),
    initialPageParam: undefined as number | undefined,
    getNextPageParam: ({ next_before_id }) => next_before_id,
    enabled: allowed,
    placeholderData: undefined,
  })

export const useAuditHistory = (scope: string, sessionId: number, lineId: number, page: number) =>
  useRead({
    queryKey: auditKey('history', scope, sessionId, lineId, page),
    queryFn: () => inventoryAudit.history(sessionId, lineId, page),
  })
