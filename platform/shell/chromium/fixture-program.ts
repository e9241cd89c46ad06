/*
 * Runs the shell as a process of its own and reports each step as a JSON line, such as
 * `["ready",null]`, for the starting test to read. The folder and scheme are set first, then the
 * instance lock is taken, and only its holder goes on to `ready` and a window.
 */
import { createChromiumShell } from './index.ts'

/** A small program that the tests build and start: `node program.js <home> <command> [argument]`. */
const [, , home = '', command = 'run', argument = ''] = process.argv
const say = (word: string, value: unknown = null) => console.log(JSON.stringify([word, value]))

const shell = createChromiumShell({
  program: { packaged: false, executable: process.execPath, entry: null, resources: home },
  folders: { appData: home },
  headless: process.env.VISIBLE !== '1',
  debug: { socket: home },
})
shell.setUserData(`${home}/data`)
shell.declareScheme('app')
let ends = false
const onSecondLaunch = () => {
  say('second')
  return ends ? 'ends' : 'shown'
}
if (!(await shell.single(onSecondLaunch))) {
  say('refused')
  await shell.exit(0)
}
shell.onQuit(() => {
  ends = true
  say('quit')
  // `linger` ends by a signal only.
  if (command !== 'linger') setTimeout(() => shell.exit(0), 50)
  // `hold` keeps the shell from exiting by itself. In the 50 ms until the timer's exit, a second
  // launch is answered with `ends`.
  return 'hold'
})
process.on('SIGTERM', () => shell.exit(3))
await shell.ready()
shell.partition().serve('app', async () => {
  return new Response('<meta charset="utf-8"><title>工作台</title><body style="background: #0a0">', {
    headers: { 'content-type': 'text/html' },
  })
})
const window = await shell.createWindow({ bounds: { x: 100, y: 80, width: 900, height: 600 } })
await window.page.load('app://ui/')
say('ready', await window.page.run('localStorage.draft ?? null'))
if (command === 'write') {
  // `JSON.stringify` turns the argument into a JavaScript literal, so quotes in it can't break the
  // script.
  await window.page.run(`localStorage.draft = ${JSON.stringify(argument)}`)
  window.close()
}
if (command === 'linger') window.close()
