// Loaded into every Node that runs under Wine: stands in for what Wine lacks.
import childProcess from 'node:child_process'
import { createHash } from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { Server, Socket } from 'node:net'
import { fileURLToPath } from 'node:url'

const here = name => fileURLToPath(new URL(name, import.meta.url))

/** Wine refuses the call, and with it every request. */
Socket.prototype.setKeepAlive = function () {
  return this
}

/** What Wine can't run has a stand-in, which this Node runs. */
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

/** Nobody outside can open a pipe of Windows: the one for tests becomes a port. */
const { MORVIA_SHELL_TEST: test, WINE_TEST_PORT: port } = process.env
const name = createHash('sha256').update(`test:${test}`).digest('hex').slice(0, 24)
const { listen } = Server.prototype
Server.prototype.listen = function (address, ...rest) {
  const isForTests = typeof address === 'string' && address.endsWith(name)
  return isForTests ? listen.call(this, Number(port), '127.0.0.1', ...rest) : listen.call(this, address, ...rest)
}
