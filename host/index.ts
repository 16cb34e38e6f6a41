import { join } from 'node:path'
import { startDesktop } from '../platform/desktop'
import type { Desktop } from '../platform/types'
import { events, operations } from '../shared/channels'
import { APP_NAME, browserDirectory, developmentOptions, userDataDirectory } from './system/environment'
import { reportFailedStart } from './system/failedStart'
import { windowGeometry } from './system/windowGeometry'

async function start(): Promise<void> {
  const options = developmentOptions()
  const pageRoot = join(import.meta.dirname, 'page')
  // Brings most of the host along.
  const load = () => import('./application')
  let opened = (_: Desktop) => {}
  // The page may call before the rest of the desktop is ready.
  const connected = new Promise<Desktop>((resolve) => (opened = resolve)).then(async (desktop) =>
    (await load()).connect(desktop, options.devPage),
  )

  const desktop = await startDesktop({
    ...options,
    userData: userDataDirectory(),
    browserProfile: browserDirectory(),
    pageRoot,
    title: APP_NAME,
    icon: join(pageRoot, 'icon.png'),
    background: '#f4f4fb',
    geometry: windowGeometry,
    bridge: { name: 'kestavDesktop', operations, events },
    handle: async (...call) => (await connected)(...call),
    media: async (url) => (await import('./server/media')).resolveImage(url),
    // A failure shows when the page first calls.
    whileStarting: () => void load().catch(() => {}),
  })
  if (!desktop) return
  opened(desktop)
  await connected
}

// Work in the background that fails must not take the window and what is typed in it along.
process.on('unhandledRejection', (error) => console.error('[main] unhandled failure', error))

start().catch(async (error) => {
  console.error('[main] startup failed', error)
  await reportFailedStart(error).catch(() => {})
  process.exit(1)
})
