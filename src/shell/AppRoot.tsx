import { QueryClientProvider } from '@tanstack/react-query'
import { useLayoutEffect, useState } from 'react'
import { createQueryClient } from '../api/queryClient'
import { MotionPreferenceStore } from '../state/motionPreference'
import { BootSwitch } from './BootSwitch'
import { ToastViewport } from './frame/ToastViewport'
import { useUiSoundWiring } from './watchers/useUiSoundWiring'

export function AppRoot() {
  useUiSoundWiring()
  const [client] = useState(createQueryClient)
  const motion = MotionPreferenceStore((s) => s.motion)
  // The style sheets leave the animations out; windows ask the preference themselves.
  useLayoutEffect(() => {
    document.documentElement.dataset.motion = motion
  }, [motion])
  return (
    <QueryClientProvider client={client}>
      <BootSwitch />
      <ToastViewport />
    </QueryClientProvider>
  )
}
