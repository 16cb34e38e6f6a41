import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { connect, createServer, type Socket } from 'node:net'
import { userInfo } from 'node:os'
import { resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { withinTime } from './withinTime'

const ANSWER_MS = 30_000

/**
 * Makes this process the one that works on the folder and gives the way to release it, or asks the one that already
 * does to come forward and gives `null`. One that is ending answers false: then the folder is waited for.
 */
export async function claimFolder(folder: string, comeForward: () => boolean): Promise<(() => void) | null> {
  const name = socketName(folder)
  const waiting = new Set<Socket>()
  const server = createServer((socket) => {
    waiting.add(socket)
    socket.on('error', () => {})
    socket.on('close', () => waiting.delete(socket))
    socket.once('data', () => comeForward() && socket.end('ok'))
  })
  for (;;) {
    try {
      server.listen(name)
      await once(server, 'listening')
      server.unref()
      return () => {
        server.close()
        for (const socket of waiting) socket.destroy()
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    }
    // Not answered: the other one has ended, so the folder is free now.
    if (await askToComeForward(name)) return null
  }
}

const GONE = ['ECONNREFUSED', 'ECONNRESET', 'ENOENT', 'EPIPE']

async function askToComeForward(name: string): Promise<boolean> {
  const socket = connect(name)
  try {
    await once(socket, 'connect')
    socket.write('focus')
    return (await withinTime(ANSWER_MS, text(socket))) === 'ok'
  } catch (error) {
    if (GONE.includes((error as NodeJS.ErrnoException).code ?? '')) return false
    throw new Error('the application runs already but does not answer', { cause: error })
  } finally {
    socket.destroy()
  }
}

/** Vanishes with its process, so nothing stale can remain. */
function socketName(folder: string): string {
  const digest = createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 32)
  const name = `desktop-${userInfo().username}-${digest}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`
}
