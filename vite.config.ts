import { readFileSync } from 'node:fs'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'))
const packaged = process.env.KESTAV_PACKAGED === '1'

export default defineConfig({
  plugins: [react(), tailwind()],
  define: { PACKAGED: JSON.stringify(packaged), APP_VERSION: JSON.stringify(version), DEFAULT_SERVER_URL: '""' },
  build: {
    target: 'es2023',
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4096,
    rollupOptions: { input: packaged ? ['index.html'] : ['index.html', 'gallery.html'] },
  },
})
