// npm start: the program with a local cloud beside it.
import { join } from 'node:path'
import { giveUp, root, runBuilt, setUp } from './setup.mjs'

setUp('start')
const [{ buildAll }, { runnerImport }] = await Promise.all([import('./build.mjs'), import('vite')])
const { module } = await runnerImport(join(root, 'start/only-start.ts'), { configFile: false, root })
if (await module.isOnlyStart().catch(({ message }) => giveUp(message))) {
  console.log('正在构建程序…')
  await buildAll()
  await runBuilt('develop')
} else console.log('程序已经在运行。要重新启动，请先在它的终端里按 Ctrl+C。')
