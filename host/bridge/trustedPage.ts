import { PAGE_URL, withoutQuery } from '../../platform/addresses'
import type { Sender } from '../../platform/types'

/** Only the top frame of the application's own page may call the host. */
export function trustedPage(devPage?: string): (sender: Sender) => boolean {
  const isPage = devPage
    ? (url: string) => URL.canParse(url) && new URL(url).origin === new URL(devPage).origin
    : (url: string) => withoutQuery(url) === PAGE_URL
  return (sender) => sender.topFrame && isPage(sender.url)
}
