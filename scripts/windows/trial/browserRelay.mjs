// Starts this machine's browser for the programs under Wine that take `msedge.c` for one.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'

const CLOSE_MS = 10_000

/** Gives the port and the way to end it. `toUnix` translates a Windows path. */
export async function startBrowserRelay(browser, toUnix) {
  const children = new Set()
  const server = createServer(async (socket) => {
    socket.on('error', () => {})
    const [display, ...values] = await readLines(socket)
    const isSteered = values.includes('--remote-debugging-pipe')
    const flags = values.map((value) => value.replace(/(?<=^--user-data-dir=).*/s, toUnix))
    // The shipped application opens no port by which a test could join in.
    if (isSteered && !flags.some((flag) => flag.startsWith('--remote-debugging-port'))) {
      flags.push('--remote-debugging-port=0')
    }
    const child = spawn(browser, ['--no-sandbox', '--test-type', ...flags], {
      env: { ...process.env, DISPLAY: display },
      stdio: ['ignore', 'ignore', 'ignore', ...(isSteered ? ['pipe', 'pipe'] : [])],
    })
    children.add(child)
    child.on('error', (error) => console.error(error.message))
    child.on('exit', () => {
      children.delete(child)
      socket.end()
    })
    if (!isSteered) return void socket.resume()
    const [, , , commands, answers] = child.stdio
    for (const pipe of [commands, answers]) pipe.on('error', () => {})
    socket.pipe(commands)
    // The socket ends with the browser, whose files the host removes then.
    answers.pipe(socket, { end: false })
    socket.on('close', () => setTimeout(() => child.kill(), CLOSE_MS).unref())
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    port: server.address().port,
    close() {
      server.close()
      for (const child of children) child.kill()
    },
  }
}

/** The lines up to the first zero; what follows stays in the socket. */
async function readLines(socket) {
  let head = Buffer.alloc(0)
  for (;;) {
    await once(socket, 'readable')
    for (let chunk = socket.read(); chunk; chunk = socket.read()) {
      head = Buffer.concat([head, chunk])
      const end = head.indexOf(0)
      if (end < 0) continue
      socket.unshift(head.subarray(end + 1))
      return head.subarray(0, end).toString().split('\n').slice(0, -1)
    }
  }
}
