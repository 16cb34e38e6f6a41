import { createHash } from 'node:crypto'
import type { Company } from '../company/company'

/** Newer than any client that asks. */
const VERSION = '99.0.0'
const INSTALLER = Buffer.from('The development server has nothing to install: this file is no program.\n')

/** Announces an update for each kind of Windows, as the server does for clients that come by HTTPS. */
export function offerUpdate(company: Company) {
  const add = (name: string, type: string, data: Uint8Array) =>
    company.files.set(`/static/downloads/${name}`, { type, data })
  for (const [manifest, platform, suffix] of [
    ['kestav-management', 'Windows 10/11', '10-11-x64'],
    ['kestav-management-legacy', 'Windows 7/8', '7-8-10-11'],
  ] as const) {
    const filename = `KESTAV-Management-Setup-${VERSION}-Windows-${suffix}.exe`
    const sha256 = createHash('sha256').update(INSTALLER).digest('hex')
    const announced = { version: VERSION, filename, platform, size_bytes: INSTALLER.length, sha256 }
    add(`${manifest}.json`, 'application/json', Buffer.from(JSON.stringify(announced)))
    add(filename, 'application/octet-stream', INSTALLER)
  }
}
