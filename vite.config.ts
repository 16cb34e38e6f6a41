import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin, type Rolldown } from 'vite'

type CodeSplittingGroup = Rolldown.CodeSplittingGroup
type ChunkingContext = Rolldown.ChunkingContext

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'))
const MOUNT = fileURLToPath(new URL('src/shell/mountRenderer.tsx', import.meta.url))
const SCRIPT = /\.m?[jt]sx?$/
const packaged = process.env.KESTAV_PACKAGED === '1'

/** What the start page and the sign-in form need, and nothing else, comes in one file. */
let start: Set<string> | undefined
function isOfStart(id: string, modules: ChunkingContext) {
  start ??= broughtAlong(MOUNT, modules)
  return start.has(id)
}
function broughtAlong(id: string, modules: ChunkingContext, found = new Set<string>()) {
  if (found.has(id)) return found
  found.add(id)
  const { importedIds = [], code = '' } = modules.getModuleInfo(id) ?? {}
  for (const next of importedIds) {
    if (!ICON_LIST.test(next)) broughtAlong(next, modules, found)
    // The list names every icon there is; only those that this module asks for come along.
    else for (const icon of namedIcons(code ?? '', next, modules)) broughtAlong(icon, modules, found)
  }
  return found
}

const ICON_LIST = /lucide-react\/dist\/esm\/lucide-react\.mjs$/
function namedIcons(code: string, list: string, modules: ChunkingContext): string[] {
  const names = [...code.matchAll(/import\s*\{([^}]*)\}\s*from\s*["']lucide-react["']/g)]
    .flatMap(([, imports = '']) => imports.split(','))
    .map((name) => name.trim().split(' ')[0])
  const lines = modules.getModuleInfo(list)?.code?.split('\n') ?? []
  const files = names.map((name) =>
    lines.find((line) => line.includes(`default as ${name},`) || line.includes(`default as ${name} `)),
  )
  return files.flatMap((line) => {
    const file = line?.match(/from ["']\.\/(.*)["']/)?.[1]
    return file ? [list.replace('lucide-react.mjs', file)] : []
  })
}

/**
 * Every file that the page asks for costs it a millisecond: what windows share goes together. Whatever a file needs lies
 * in itself or in those above it; files that need each other would run before what they build on.
 */
const groups: CodeSplittingGroup[] = [
  { name: 'loading', test: /preload-helper/, priority: 2 },
  // A file of its own runs before all that build schemas with it.
  { name: 'schemas', test: /node_modules.zod.|schemasWithoutEval/, priority: 2 },
  { name: (id, modules) => (isOfStart(id, modules) ? 'start' : null), test: SCRIPT, priority: 1, debugName: 'start' },
  { name: 'shared', test: SCRIPT, minShareCount: 2 },
]

/** The page asks for what it starts with at once, not only when its first script has run. */
const START_FILE = /(start|schemas|mountRenderer)-[^/]*\.(js|css)$/
const fetchStartEarly: Plugin = {
  name: 'fetch-start-early',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle = {}, path }) {
      const files = path === '/index.html' ? Object.keys(bundle).filter((file) => START_FILE.test(file)) : []
      return files.map((file) => {
        const kind = file.endsWith('.css') ? { rel: 'preload', as: 'style' } : { rel: 'modulepreload' }
        return { tag: 'link', attrs: { ...kind, crossorigin: '', href: `/${file}` }, injectTo: 'head' }
      })
    },
  },
}

export default defineConfig({
  plugins: [react(), tailwind(), fetchStartEarly],
  define: { PACKAGED: JSON.stringify(packaged), APP_VERSION: JSON.stringify(version), DEFAULT_SERVER_URL: '""' },
  build: {
    target: 'es2023',
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 4096,
    rolldownOptions: {
      input: packaged ? ['index.html'] : ['index.html', 'gallery.html'],
      output: { codeSplitting: { groups } },
    },
  },
})
