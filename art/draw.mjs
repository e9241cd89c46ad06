// node art/draw.mjs [set…]: makes the files of common/assets anew, those of the named sets or of all.
// A set is art/sets/<name>.ts. It does its work when it is loaded, or in the function that it exports as its default.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { root, setUp } from '../scripts/setup.mjs'

const folder = join(root, 'art/sets')
const sets = readdirSync(folder).flatMap(name => /^([^.]+)\.ts$/.exec(name)?.[1] ?? [])
const wanted = process.argv.length > 2 ? process.argv.slice(2) : sets
if (!wanted.every(set => sets.includes(set))) {
  console.error(`The sets are called ${sets.join(', ')}`)
  process.exit(1)
}

setUp('tools')
process.chdir(root)
const { createServer, createServerModuleRunner } = await import('vite')
const server = await createServer({
  root,
  configFile: false,
  logLevel: 'warn',
  appType: 'custom',
  server: { middlewareMode: true, watch: null, ws: false },
  optimizeDeps: { noDiscovery: true },
})
try {
  const runner = createServerModuleRunner(server.environments.ssr, { hmr: false })
  for (const set of wanted) {
    console.log(`Drawing ${set}…`)
    const { default: draw } = await runner.import(join(folder, `${set}.ts`))
    await draw?.()
  }
} finally {
  await server.close()
}
