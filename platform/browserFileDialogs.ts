import type { BrowserProcess } from './browserProcess'
import type { Documents } from './documents'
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
export async function saveInBrowser(
  browser: BrowserProcess,
  { page }: MainPage,
  documents: Documents,
  name: string,
): Promise<string | null> {
  const headers = { 'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}` }
  const url = documents.publish({ type: 'application/octet-stream', data: '', headers })
  const stopListening: (() => void)[] = []
  try {
    const saved = new Promise<string | null>((resolve) => {
      let download: string | undefined
      stopListening.push(
        browser.on('Browser.downloadWillBegin', (event) => {
          if (event.url === url) download = event.guid
        }),
        browser.on('Browser.downloadProgress', ({ guid, state, filePath = null }) => {
          if (guid === download && state !== 'inProgress') resolve(state === 'completed' ? filePath : null)
        }),
      )
    })
    await page.session.send('Page.navigate', { url })
    return await Promise.race([saved, page.closed.then(() => null)])
  } finally {
    for (const stop of stopListening) stop()
    documents.withdraw(url)
  }
}
