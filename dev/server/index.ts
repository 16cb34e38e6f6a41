// The development server on the command line: a sample company that behaves like the real one.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { createLocalRuntime } from '../runtime/localRuntime'
import { createDevServer } from './server'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '0' },
    products: { type: 'string' },
    orders: { type: 'string' },
    https: { type: 'boolean' },
    /** Also stands for the programs that run language models and hear speech. */
    runtime: { type: 'boolean' },
  },
})

function count(name: string, text: string | undefined) {
  if (text === undefined) return undefined
  if (/^\d+$/.test(text)) return Number(text)
  console.error(`--${name} takes a whole number, not "${text}"`)
  process.exit(1)
}

const server = await createDevServer({
  port: count('port', values.port),
  products: count('products', values.products),
  orders: count('orders', values.orders),
  https: values.https,
})

// The address stands alone on the first line, for scripts that start this server.
console.log(server.url)
if (server.certificate) {
  const file = join(mkdtempSync(join(tmpdir(), 'kestav-dev-server-')), 'certificate.pem')
  writeFileSync(file, server.certificate)
  console.log(`Certificate:  ${file}  (clients in Node trust it through NODE_EXTRA_CA_CERTS)`)
}
const { company } = server
console.log(`Company:      ${company.slug}`)
console.log(`Password:     ${company.password}`)
if (values.runtime) {
  const { port, speechPort } = await createLocalRuntime()
  console.log(`Model:        ${port}`)
  console.log(`Speech:       ${speechPort}`)
}
for (const { username, name, role, active, must_change_password } of company.users.rows)
  if (active)
    console.log(`User:         ${username} (${name}, ${role}${must_change_password ? ', temporary password' : ''})`)
