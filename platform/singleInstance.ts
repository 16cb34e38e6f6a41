import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { connect, createServer } from 'node:net'
import { userInfo } from 'node:os'
import { resolve } from 'node:path'
import { withinTime } from './withinTime'

const ANSWER_MS = 10_000

/**
 * Makes this process the one that works on the folder and gives the way to release it, or asks the one that already
 * does to come forward and gives `null`.
 */
export async function claimFolder(folder: string, comeForward: () => void): Promise<(() => void) | null> {
  const name = socketName(folder)
  const server = createServer((socket) => {
    socket.on('error', () => {})
    socket.once('data', () => {
      comeForward()
      socket.end('ok')
    })
  })
  for (;;) {
    try {
      server.listen(name)
      await once(server, 'listening')
      server.unref()
      return () => server.close()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    }
    // Refused: the other one ended in this very moment, so the folder is free now.
    if (await askToComeForward(name)) return null
  }
}

async function askToComeForward(name: string): Promise<boolean> {
  const socket = connect(name)
  try {
    await once(socket, 'connect')
    socket.write('focus')
    await withinTime(ANSWER_MS, once(socket, 'data'))
    return true
  } catch (error) {
    if (['ECONNREFUSED', 'ENOENT'].includes((error as NodeJS.ErrnoException).code ?? '')) return false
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
