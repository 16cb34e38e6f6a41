import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { showSystemMessage } from '../../platform/systemMessage'
import { APP_NAME, developmentOptions, userDataDirectory } from './environment'

/** Whoever starts the application by a click sees no console: a message says it, and a file keeps the cause. */
export async function reportFailedStart(error: unknown): Promise<void> {
  const file = join(userDataDirectory(), 'startup-failure.log')
  const report = [new Date().toISOString(), `${APP_NAME} ${APP_VERSION}, ${process.platform}`, inspect(error), '']
  const kept = await mkdir(userDataDirectory(), { recursive: true })
    .then(() => writeFile(file, report.join('\n'), { mode: 0o600 }))
    .then(
      () => `سُجّل السبب في الملف:\n${file}`,
      () => `السبب:\n${error instanceof Error ? error.message : error}`,
    )
  if (developmentOptions().headless) return
  const advice = 'تأكد من وجود متصفح Edge أو Chrome على هذا الجهاز ثم أعد المحاولة.'
  await showSystemMessage(APP_NAME, `تعذّر تشغيل التطبيق.\n${advice}\n\n${kept}`)
}
