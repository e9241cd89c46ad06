// Preloaded into every Node process under Wine: replaces what Wine lacks.
import childProcess from 'node:child_process'
import { createHash } from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { Server, Socket } from 'node:net'
import { fileURLToPath } from 'node:url'

const here = name => fileURLToPath(new URL(name, import.meta.url))

/** Not supported by Wine: every request would fail. */
Socket.prototype.setKeepAlive = function () {
  return this
}

/** Scripts that replace programs which Wine can't run. */
const STAND_INS = [
  [/browser\.mjs$/i, here('browser.mjs')],
  [/powershell\.exe$/i, here('sealing.mjs')],
]
const { spawn } = childProcess
childProcess.spawn = (program, args, options) => {
  const standIn = STAND_INS.find(([name]) => name.test(program))
  if (standIn) return spawn(process.execPath, [standIn[1], ...args], options)
  return spawn(program, /node\.exe$/i.test(program) ? ['--import', import.meta.url, ...args] : args, options)
}
syncBuiltinESMExports()

/** Programs outside Wine can't open its named pipes: the one for tests is replaced with a port. */
const { MORVIA_SHELL_TEST: test, WINE_TEST_PORT: port } = process.env
const name = createHash('sha256').update(`test:${test}`).digest('hex').slice(0, 24)
const { listen } = Server.prototype
Server.prototype.listen = function (address, ...rest) {
  const isForTests = typeof address === 'string' && address.endsWith(name)
  return isForTests ? listen.call(this, Number(port), '127.0.0.1', ...rest) : listen.call(this, address, ...rest)
}
