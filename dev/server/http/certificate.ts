import { generateKeyPairSync, randomBytes, sign } from 'node:crypto'

// The few pieces of DER that a certificate needs. Node reads certificates but cannot make them.
const TAG = { integer: 0x02, bits: 0x03, bytes: 0x04, oid: 0x06, utf8: 0x0c, sequence: 0x30, set: 0x31, utcTime: 0x17 }

function der(tag: number, ...parts: (Uint8Array | string)[]): Buffer {
  const content = Buffer.concat(parts.map((part) => Buffer.from(part as string)))
  const { length } = content
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from([tag, ...size]), content])
}

const sequence = (...parts: Uint8Array[]) => der(TAG.sequence, ...parts)
const bits = (content: Uint8Array) => der(TAG.bits, Buffer.from([0]), content)
const oid = (hex: string) => der(TAG.oid, Buffer.from(hex, 'hex'))
const time = (moment: number) =>
  der(TAG.utcTime, `${new Date(moment).toISOString().replace(/[-:T]/g, '').slice(2, 14)}Z`)

/** A key and a certificate for 127.0.0.1 and localhost, valid for a week. */
export function createCertificate() {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const ecdsaWithSha256 = sequence(oid('2a8648ce3d040302'))
  const name = sequence(der(TAG.set, sequence(oid('550403'), der(TAG.utf8, 'KESTAV development server'))))
  const hosts = sequence(der(0x82, 'localhost'), der(0x87, Buffer.from([127, 0, 0, 1])))
  const extensions = der(0xa3, sequence(sequence(oid('551d11'), der(TAG.bytes, hosts))))
  const body = sequence(
    der(0xa0, der(TAG.integer, Buffer.from([2]))),
    der(TAG.integer, Buffer.from([1]), randomBytes(8)),
    ecdsaWithSha256,
    name,
    sequence(time(Date.now() - 3600_000), time(Date.now() + 7 * 24 * 3600_000)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    extensions,
  )
  const certificate = sequence(body, ecdsaWithSha256, bits(sign('sha256', body, privateKey)))
  const lines = certificate.toString('base64').replace(/.{1,64}/g, '$&\n')
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    cert: `-----BEGIN CERTIFICATE-----\n${lines}-----END CERTIFICATE-----\n`,
  }
}
