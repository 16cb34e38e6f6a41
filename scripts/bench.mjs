// Measures by hand: bench.mjs NAME runs bench/NAME.ts.
import { join } from 'node:path'
import { bundleForNode } from './build.mjs'
import { root, run } from './setup.mjs'

const [name] = process.argv.slice(2)
const out = join(root, '.cache', 'bench')
await bundleForNode({ [name]: `bench/${name}.ts` }, out)
run('node', [join(out, `${name}.js`)])
