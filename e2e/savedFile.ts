import { expect, type Page } from '@playwright/test'

/** The text of the file that a press hands the user, with its name. The file itself goes where he says. */
export async function savedText(page: Page, press: () => Promise<void>) {
  await page.evaluate(() => {
    const create = URL.createObjectURL
    URL.createObjectURL = (file: Blob) => {
      URL.createObjectURL = create
      Object.assign(window, { savedFile: file })
      return create(file)
    }
  })
  const download = page.waitForEvent('download')
  await press()
  const name = (await download).suggestedFilename()
  const bytes = await page.evaluate(async () => {
    const { savedFile } = window as unknown as { savedFile: Blob }
    return [...new Uint8Array(await savedFile.arrayBuffer())]
  })
  const text = Buffer.from(bytes).toString('utf8')
  expect(text[0]).toBe('\uFEFF')
  return { name, lines: text.slice(1).split('\r\n') }
}
