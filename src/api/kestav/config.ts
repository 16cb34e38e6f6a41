import { desktopBridge } from '../bridge'

/** A typed server address that can't be stored; its message is shown instead of the mapped error's. */
export class ServerAddressError extends Error {
  override readonly name = 'ServerAddressError'
}

/** The host's settings file. */
export const config = {
  get: () => desktopBridge().config.get(),
  setServer: (serverUrl: string) => desktopBridge().config.setServer(serverUrl),
}
