import { readdir, readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import type { Answer } from './pages'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
}

/** Answers with the files that lie below the folder now, and with nothing else, whatever the path says. */
export async function pageFiles(folder: string): Promise<(path: string) => Promise<Answer>> {
  const names = await readdir(folder, { recursive: true })
  const files = new Map(names.map((name) => [`/${name.replaceAll(sep, '/')}`, join(folder, name)]))
  return async (path) => {
    const file = files.get(path)
    const data = file && (await readFile(file).catch(() => undefined))
    if (!data) return { status: 404, type: 'text/plain', data: '' }
    return { type: TYPES[extname(file)] ?? 'application/octet-stream', data }
  }
}
