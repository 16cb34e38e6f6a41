/** Set by the build: true in the installed application, false in a development build. */
declare const PACKAGED: boolean
/** The application's version, from package.json. */
declare const APP_VERSION: string
/** The server address of a packaged build whose settings name none; empty when the build set none. */
declare const DEFAULT_SERVER_URL: string
