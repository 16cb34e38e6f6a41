import { queryOptions } from '@tanstack/react-query'
import { DEFAULT_LOCAL_ASSISTANT, type PublicAssistantSettings } from '../../shared/localAssistant'
import { desktopBridge, isDesktop } from '../api/bridge'

/** The saved settings of the local assistant. They change only through this page. */
export const assistantSettingsQuery = queryOptions({
  queryKey: ['local-assistant', 'settings'],
  queryFn: async (): Promise<PublicAssistantSettings> =>
    isDesktop() ? desktopBridge().assistant.settings() : { settings: DEFAULT_LOCAL_ASSISTANT, hasToken: false },
  staleTime: Number.POSITIVE_INFINITY,
  refetchOnWindowFocus: false,
})
