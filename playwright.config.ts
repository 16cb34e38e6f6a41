import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: 'e2e',
  // The trial under Wine brings the installers that these need.
  testIgnore: process.env.KESTAV_INSTALLERS ? [] : 'windows-*',
  outputDir: process.env.E2E_OUTPUT ?? '.cache/e2e',
  fullyParallel: true,
  workers: process.env.E2E_WORKERS ? Number(process.env.E2E_WORKERS) : 4,
  timeout: 120_000,
  expect: { timeout: 20_000 },
  reporter: process.env.E2E_REPORT ? [['list'], ['json', { outputFile: process.env.E2E_REPORT }]] : 'list',
})
