import type { BrowserProcess } from './browserProcess'
import type { MainPage } from './mainWindow'
import type { FileFilter } from './types'

/** A file field that the page never sees. */
export async function chooseInBrowser({ page }: MainPage, { extensions }: FileFilter): Promise<string | null> {
  const accept = extensions.map((extension) => `.${extension}`).join()
  const choose = `new Promise((resolve) => {
    const field = Object.assign(document.createElement('input'), { type: 'file', accept: ${JSON.stringify(accept)} })
    field.onchange = () => resolve(field.files[0])
    field.oncancel = () => resolve(null)
    field.click()
  })`
  const { result } = await page.session.send('Runtime.evaluate', {
    expression: choose,
    awaitPromise: true,
    userGesture: true,
  })
  if (!result.objectId) return null
  return (await page.session.send('DOM.getFileInfo', { objectId: result.objectId })).path
}

/**
 * The browser asks only about downloads, so it gets an empty one. The caller writes over the file that this leaves: the
 * user has agreed to replace whatever stood there.
 */
export async function saveInBrowser(browser: BrowserProcess, { page }: MainPage, name: string): Promise<string | null> {
  const run = async (expression: string) =>
    (await page.session.send('Runtime.evaluate', { expression, userGesture: true, returnByValue: true })).result.value
  const url: string = await run('URL.createObjectURL(new Blob())')
  let download: string | undefined
  const stopNoting = browser.on('Browser.downloadWillBegin', (event) => {
    if (event.url === url) download = event.guid
  })
  let stopWaiting = () => {}
  const saved = new Promise<string | null>((resolve) => {
    stopWaiting = browser.on('Browser.downloadProgress', ({ guid, state, filePath = null }) => {
      if (guid === download && state !== 'inProgress') resolve(state === 'completed' ? filePath : null)
    })
  })
  try {
    const link = JSON.stringify({ href: url, download: name })
    await run(`Object.assign(document.createElement('a'), ${link}).click()`)
    return await Promise.race([saved, page.closed.then(() => null)])
  } finally {
    stopNoting()
    stopWaiting()
  }
}
