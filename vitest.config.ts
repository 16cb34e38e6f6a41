import { defineConfig } from 'vitest/config'

export default defineConfig({
  define: { PACKAGED: 'false', APP_VERSION: '"0.11.0"', DEFAULT_SERVER_URL: '""' },
  plugins: [
    {
      // As the build does: a script that is sent into a page is imported as its text.
      name: 'page-scripts',
      enforce: 'pre',
      transform: (code, id) => (id.endsWith('.page.js') ? `export default ${JSON.stringify(code)}` : undefined),
    },
  ],
  test: {
    include: ['{platform,host,shared,src,dev,test}/**/*.test.{ts,tsx}'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
