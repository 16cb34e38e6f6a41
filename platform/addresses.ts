/** Nothing listens at these addresses: the desktop layer answers them itself, inside the browser. */

export const PAGE_ORIGIN = 'http://kestav.localhost'
/** The packaged page. Its sender's address, cut at "?" and "#", is exactly this. */
export const PAGE_URL = `${PAGE_ORIGIN}/index.html`
/** The identity under which the browser knows the page as an installed application. */
export const APPLICATION_ID = `${PAGE_ORIGIN}/`
/** What the browser reads to install it: the manifest, without running the whole page. */
export const INSTALL_URL = `${PAGE_ORIGIN}/install.html`
export const INSTALL_PAGE = '<!doctype html><link rel="manifest" href="/manifest.webmanifest">'
/** Local documents live in another origin than the page, so they share no storage with it. */
export const DOCUMENT_ORIGIN = 'http://document.kestav.localhost'
export const MEDIA_SCHEME = 'kestav-media:'

export const withoutQuery = (url: string): string => url.replace(/[?#].*$/s, '')
