import { createHash, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { closeSync, openSync, rmSync } from 'node:fs'
import { chmod, link, mkdir, rename, rm } from 'node:fs/promises'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { userInfo } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { withinTime } from './withinTime'

const ANSWER_MS = 30_000

/**
 * Makes this process the one that works on the folder and gives the way to release it, or asks the one that already
 * does to come forward and gives `null`. One that is ending answers false: then the folder is waited for.
 */
export async function claimFolder(folder: string, comeForward: () => boolean): Promise<(() => void) | null> {
  const waiting = new Set<Socket>()
  const server = createServer((socket) => {
    waiting.add(socket)
    socket.on('error', () => {})
    socket.on('close', () => waiting.delete(socket))
    socket.once('data', () => comeForward() && socket.end('ok'))
  })
  const release = await (process.platform === 'win32' ? claimPipe(folder, server) : claimSocket(folder, server))
  if (!release) return null
  server.unref()
  return () => {
    release()
    server.close()
    for (const socket of waiting) socket.destroy()
  }
}

/** The system has each pipe once, and it vanishes with its process. */
async function claimPipe(folder: string, server: Server): Promise<(() => void) | null> {
  // The same folder in capitals and small letters.
  const digest = createHash('sha256').update(resolve(folder).toLowerCase()).digest('hex').slice(0, 32)
  const name = `\\\\.\\pipe\\desktop-${userInfo().username}-${digest}`
  for (;;) {
    try {
      await listen(server, name)
      return () => {}
    } catch (error) {
      if (codeOf(error) !== 'EADDRINUSE') throw error
    }
    // Not answered: the other one has ended, so the folder is free now.
    if (await askToComeForward(name)) return null
  }
}

/**
 * A socket in a folder that nobody else may enter, so that nobody else can take the place. It listens before it gets
 * the name that all look for; whoever finds nobody behind that name clears it away.
 */
async function claimSocket(folder: string, server: Server): Promise<(() => void) | null> {
  const place = join(folder, 'instance')
  await mkdir(place, { recursive: true, mode: 0o700 })
  await chmod(place, 0o700)
  // The system takes only short names for sockets; this one is short wherever the folder lies.
  const descriptor = openSync(place, 'r')
  const isAnswered = (path: string) => askToComeForward(short(path))
  const short = (path: string) =>
    process.platform === 'linux' ? `/proc/self/fd/${descriptor}/${basename(path)}` : path
  const own = join(place, randomUUID())
  const current = join(place, 'current')
  try {
    await listen(server, short(own))
    while (!(await takeName(own, current))) {
      if (await isAnswered(current)) {
        server.close()
        return null
      }
      await clearAway(current, isAnswered)
    }
    await rm(own)
    return () => rmSync(current, { force: true })
  } finally {
    closeSync(descriptor)
  }
}

async function takeName(socket: string, name: string): Promise<boolean> {
  try {
    await link(socket, name)
    return true
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false
    throw error
  }
}

async function clearAway(name: string, isAnswered: (path: string) => Promise<boolean>): Promise<void> {
  const aside = join(dirname(name), randomUUID())
  try {
    await rename(name, aside)
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return
    throw error
  }
  // Another process may have taken the name in this moment: it gets it back.
  if (await isAnswered(aside)) await takeName(aside, name)
  await rm(aside)
}

async function listen(server: Server, name: string): Promise<void> {
  server.listen(name)
  await once(server, 'listening')
}

const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? ''
const GONE = ['ECONNREFUSED', 'ECONNRESET', 'ENOENT', 'EPIPE']

async function askToComeForward(name: string): Promise<boolean> {
  const socket = connect(name)
  try {
    await once(socket, 'connect')
    socket.write('focus')
    return (await withinTime(ANSWER_MS, text(socket))) === 'ok'
  } catch (error) {
    if (GONE.includes(codeOf(error))) return false
    throw new Error('the application runs already but does not answer', { cause: error })
  } finally {
    socket.destroy()
  }
}
