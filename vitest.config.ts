import { defineConfig } from 'vitest/config'

export default defineConfig({
  define: { PACKAGED: 'false', APP_VERSION: '"0.11.0"', DEFAULT_SERVER_URL: '""' },
  test: { include: ['{platform,host,shared,src,dev}/**/*.test.{ts,tsx}'], testTimeout: 20_000 },
})
