#!/usr/bin/env node
// Runs the built program with Node for Windows under Wine, like a native program.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { openSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const {
  WINE_PROGRAM: folder,
  WINE_NODE: node,
  MORVIA_HOME: home,
  MORVIA_SHELL_TEST: test,
  SHELL_CHROMIUM,
} = process.env
const windowsPath = path => `Z:${path.replaceAll('/', '\\')}`
const unixPath = text => text.replace(/Z:(\\.*)$/i, (_, path) => path.replaceAll('\\', '/'))

const listening = server => new Promise(resolve => server.listen(0, '127.0.0.1', () => resolve(server.address().port)))

/** Starts a browser for each connection, which sends its arguments first and then the data of its pipes. */
const browsers = createServer(inside => {
  let head = Buffer.alloc(0)
  inside.on('error', () => {})
  inside.on('data', function read(data) {
    head = Buffer.concat([head, data])
    const end = head.indexOf('\n')
    if (end < 0) return
    inside.off('data', read)
    const args = JSON.parse(head.subarray(0, end)).map(unixPath)
    const sandbox = process.getuid() === 0 ? ['--no-sandbox'] : []
    const browser = spawn(SHELL_CHROMIUM, [...sandbox, ...args], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    })
    const [, , , input, output] = browser.stdio
    for (const pipe of [input, output]) pipe.on('error', () => {})
    input.write(head.subarray(end + 1))
    inside.pipe(input)
    output.pipe(inside)
    browser.on('exit', () => inside.end())
  })
})
const browserPort = await listening(browsers)

/** Finds a free port for the program's test socket, and forwards connections to the usual socket there. */
const probe = createServer()
const testPort = await listening(probe)
await new Promise(resolve => probe.close(resolve))
const name = createHash('sha256').update(`test:${test}`).digest('hex').slice(0, 24)
createServer(client => {
  const inside = connect(testPort, '127.0.0.1')
  for (const socket of [client, inside]) socket.on('error', () => client.destroy())
  client.pipe(inside).pipe(client)
}).listen(`\0shell-${name}`)

// A file, since Node under Wine can't write into the pipes of this system.
const log = openSync(join(home, 'program.log'), 'a')
const preload = new URL('inside.mjs', import.meta.url)
const windows = spawn(
  '/usr/lib/wine/wine64',
  [node, '--import', `file:///Z:${preload.pathname}`, windowsPath(join(folder, 'dist/program.cjs'))],
  {
    cwd: folder,
    stdio: ['ignore', log, log],
    env: {
      ...process.env,
      MORVIA_HOME: windowsPath(home),
      SHELL_CHROMIUM: windowsPath(fileURLToPath(new URL('browser.mjs', import.meta.url))),
      WINE_BROWSER_PORT: `${browserPort}`,
      WINE_TEST_PORT: `${testPort}`,
    },
  },
)
// Quits by the menu: on Windows a signal would kill the program.
process.on('SIGTERM', () => {
  const user = connect(testPort, '127.0.0.1')
  user.on('error', () => windows.kill()).write('{"click":"文件/退出"}\n')
})
windows.on('exit', code => process.exit(code ?? 1))
