import type { OpenChild } from './childWindows'
import type { MainPage } from './mainWindow'
import showMessageBox from './messageBox.page.js'
import { pageScript } from './pageScript'
import type { Dialogs, MessageBox } from './types'

/** Questions over the main page, or in a window of their own while that page can't show any. */
export function messageBoxes(main: MainPage, openChild: OpenChild, title: string): Dialogs['message'] {
  return async ({ holdsBridge, ...box }: MessageBox) => {
    const question = { defaultId: 0, cancelId: box.buttons.length - 1, ...box }
    const script = pageScript(showMessageBox, question)
    const answer = main.canShow() ? askInPage(main, script) : askInWindow(openChild, script, title)
    const index = answer.then(Number, () => question.cancelId)
    if (holdsBridge) main.bridge.hold(index)
    return index
  }
}

function askInPage(main: MainPage, script: string): Promise<unknown> {
  // A minimised window can be closed from the taskbar, and its question must be seen.
  void main.comeForward().catch(() => {})
  return main.bridge.run(script)
}

async function askInWindow(openChild: OpenChild, script: string, title: string): Promise<unknown> {
  const window = await openChild({
    url: { html: '<!doctype html><html lang="ar" dir="rtl"><meta charset="utf-8">' },
    title,
    width: 480,
    height: 300,
    scripts: true,
    mayNavigate: () => false,
  })
  try {
    const evaluation = { expression: script, awaitPromise: true, returnByValue: true }
    return (await window.page.session.send('Runtime.evaluate', evaluation)).result.value
  } finally {
    void window.close()
  }
}
