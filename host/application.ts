import type { Desktop, DesktopOptions } from '../platform/types'
import { createGate } from './bridge/gate'
import { createHandlers } from './bridge/handlers'
import { trustedPage } from './bridge/trustedPage'
import { flushOfflineWrites, getOfflineEngine } from './offline/offlineRuntime'
import { startSynchronisation } from './offline/offlineTimer'
import { sendKestavNetworkRequest } from './server/kestavHttp'
import { setDesktop } from './system/desktop'
import { protectWindow } from './system/lifecycle'
import { Work } from './system/work'

/** Puts the business behind the window; gives what answers the page's calls. */
export function connect(desktop: Desktop, devPage?: string): DesktopOptions['handle'] {
  setDesktop(desktop)
  // The page's first question is for the session: the local data opens while the page loads. A failure shows then.
  getOfflineEngine(sendKestavNetworkRequest).catch(() => {})

  const { main, session, dialogs } = desktop
  const work = new Work()
  const protection = protectWindow(main, dialogs, {
    isBusy: () => work.isRunning || session.writesInProgress(),
    flush: flushOfflineWrites,
  })
  session.mayWrite = () => !protection.leaving()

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
    await desktop.quit(0)
  }
  main.on('closed', end)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, end)

  return createGate(createHandlers(desktop, protection, work), {
    work,
    isLeaving: protection.leaving,
    isTrusted: trustedPage(devPage),
  })
}
