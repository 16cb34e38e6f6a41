// Everything that must hold. The last line counts what passed and failed.
import { printCounts, quickChecks, sum } from './check.mjs'
import { browserTests } from './e2e.mjs'
import { dist, installBrowser, installDisplay, installPackages, run } from './setup.mjs'
import { windowsTrial } from './windows/trial.mjs'

installPackages()
await installBrowser()
installDisplay()
run('node', ['scripts/build.mjs', '--out', dist])

// One after the other: each uses all cores by itself.
const counts = sum([await quickChecks(), await browserTests(), await windowsTrial()])
printCounts(counts)
process.exitCode = counts.failed ? 1 : 0
