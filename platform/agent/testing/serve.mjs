// The agent runtime with its page and the scripted model, without the rest of the program:
//   MORVIA_DIST=dist-<name> node platform/agent/testing/serve.mjs [home folder]
// Prints the URL that signs a browser in. The page is built anew at every start.
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { rolldown } from 'rolldown'
import { buildAgent } from '../../../scripts/agent.mjs'
import { dist, root } from '../../../scripts/setup.mjs'

for (const folder of ['harness-runtime', 'harness-host']) rmSync(join(dist, folder), { recursive: true, force: true })
await buildAgent()
const bundle = await rolldown({ cwd: root, input: 'platform/agent/testing/serve.ts', platform: 'node' })
const { output } = await bundle.generate({ format: 'es', codeSplitting: false })
const file = join(dist, 'agent-serve.mjs')
writeFileSync(file, output[0].code)
process.env.MORVIA_HARNESS_RUNTIME = join(dist, `harness-runtime/${process.platform}-${process.arch}`)
await import(pathToFileURL(file).href)
