import { join } from 'node:path'
import { startDesktop } from '../platform/desktop'
import type { DesktopOptions } from '../platform/types'
import { events, operations } from '../shared/channels'
import { createGate } from './bridge/gate'
import { createHandlers } from './bridge/handlers'
import { trustedPage } from './bridge/trustedPage'
import { setDesktop } from './desktop'
import { APP_NAME, developmentOptions, userDataDirectory } from './environment'
import { protectWindow } from './lifecycle'
import { resolveImage } from './media'
import { flushOfflineWrites } from './offlineRuntime'
import { startSynchronisation } from './offlineTimer'
import { windowGeometry } from './windowGeometry'
import { Work } from './work'

async function start(): Promise<void> {
  const options = developmentOptions()
  const pageRoot = join(import.meta.dirname, 'page')
  let handle: DesktopOptions['handle'] = async () => {
    throw new Error('the host is starting')
  }

  const desktop = await startDesktop({
    ...options,
    userData: userDataDirectory(),
    pageRoot,
    title: APP_NAME,
    icon: join(pageRoot, 'icon.png'),
    background: '#f4f4fb',
    geometry: windowGeometry,
    bridge: { name: 'kestavDesktop', operations, events },
    handle: (...call) => handle(...call),
    media: resolveImage,
  })
  if (!desktop) return
  setDesktop(desktop)

  const { main, session, dialogs } = desktop
  const work = new Work()
  const protection = protectWindow(main, dialogs, {
    isBusy: () => work.isRunning || session.writesInProgress(),
    flush: flushOfflineWrites,
  })
  session.mayWrite = () => !protection.leaving()
  handle = createGate(createHandlers(desktop, protection, work), {
    work,
    isLeaving: protection.leaving,
    isTrusted: trustedPage(options.devPage),
  })

  desktop.allowMedia = async () => {
    const answer = await dialogs.message({
      kind: 'question',
      message: 'السماح لصفحة KESTAV باستخدام الكاميرا أو الميكروفون؟',
      detail: 'اسمح فقط عند بدء المسح أو التسجيل بنفسك.',
      buttons: ['رفض', 'سماح'],
      defaultId: 0,
      cancelId: 0,
    })
    return answer === 1
  }
  main.on('state', (state) => main.push('window', 'onState', state))

  const stopSynchronisation = startSynchronisation(work, () => protection.leaving() || protection.asking())
  // A crashed window and an ending system session negotiate nothing: what is waiting must reach the disk all the same.
  async function end(): Promise<void> {
    stopSynchronisation()
    await flushOfflineWrites()
    await desktop?.quit(0)
  }
  main.on('closed', end)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, end)
}

// Work in the background that fails must not take the window and what is typed in it along.
process.on('unhandledRejection', (error) => console.error('[main] unhandled failure', error))

start().catch((error) => {
  console.error('[main] startup failed', error)
  process.exit(1)
})
