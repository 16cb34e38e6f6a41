import { useEffect } from 'react'
import { baghdadMoment } from '../../../shared/baghdadTime'
import { useHrNotifications } from '../../navigation/hrNotifications'
import { NotificationStore } from '../../state/notifications'

/** Puts the HR notices behind the bell. */
export function useHrNotificationsFeed() {
  const { query, identity } = useHrNotifications()
  const { data } = query

  // biome-ignore lint/correctness/useExhaustiveDependencies: another identity has other notices
  useEffect(() => () => NotificationStore.getState().replaceHR([]), [identity])

  useEffect(() => {
    if (!data) return
    NotificationStore.getState().replaceHR(
      data.items.map(({ key, tone, title, body, date, tab, person_id, month }) => ({
        group: 'hr',
        key,
        tone,
        title,
        body,
        at: momentOf(date),
        target: { tab, person_id, date, month },
      })),
    )
  }, [data])
}

/** A plain date is that day's midnight in Baghdad. */
function momentOf(date: string): number {
  const at = date.length === 10 ? baghdadMoment(date).getTime() : Date.parse(date)
  return Number.isNaN(at) ? Date.now() : at
}
