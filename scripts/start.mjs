// npm start: the program with a local cloud beside it. It's built into a folder of its own, since each build empties
// its folder and would break the open window.
import { join } from 'node:path'

process.env.MORVIA_DIST = `${process.env.MORVIA_DIST || 'dist'}-start`
const { giveUp, root, runBuilt, setUp } = await import('./setup.mjs')

setUp('start')
const [{ buildAll }, { load }] = await Promise.all([import('./build.mjs'), import('./agent.mjs')])
const { isOnlyStart } = await load(join(root, 'start/only-start.ts'))
if (await isOnlyStart().catch(({ message }) => giveUp(message))) {
  console.log('正在构建程序…')
  await buildAll()
  await runBuilt('develop')
} else console.log('程序已经在运行。要重新启动，请先在它的终端里按 Ctrl+C。')
