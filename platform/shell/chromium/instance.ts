import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, lstatSync, mkdirSync, openSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Failure } from '#common/failure.ts'
import type { OnSecondLaunch } from '../index.ts'

/** The longest socket path that all systems allow. */
const MOST_PATH_BYTES = 100

/**
 * The address of a socket by its name only: an abstract socket on Linux, which any user could take, a pipe on Windows,
 * a file in the user's temporary folder on macOS.
 */
export function namedSocket(name: string): string {
  const short = `shell-${createHash('sha256').update(name).digest('hex').slice(0, 24)}`
  if (process.platform === 'linux') return `\0${short}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${short}` : join(tmpdir(), short)
}

/** The socket of the process that owns a folder. It lies in this private folder, where no other user can replace it. */
function socketIn(folder: string): string {
  const path = join(folder, 'instance')
  if (process.platform !== 'win32' && Buffer.byteLength(path) <= MOST_PATH_BYTES) return path
  // The path is too long: a file descriptor gives the folder a short one for the life of this process.
  return process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}/instance` : namedSocket(folder)
}

/** Without an answer by then the owner hangs, but it still owns the folder. */
const ANSWER_MS = 10_000
/** How long a second launch waits for an owner that has said that it is ending. */
const END_MS = 60_000

/** What an owner answers: it has shown its window, or its process is ending. */
const SHOWN = '1'
const ENDS = '0'

/** Notifies an owner. False: there is none, or it has ended meanwhile. */
const knock = (address: string) =>
  new Promise<boolean>(resolve => {
    const client = connect(address)
    client.setTimeout(ANSWER_MS, () => {
      resolve(true)
      client.destroy()
    })
    client.once('data', answer => {
      // The connection closes with the process.
      if (String(answer) === ENDS) client.setTimeout(END_MS)
      else resolve(true)
    })
    client.once('close', () => resolve(false))
    client.on('error', () => {})
  })

/** Notifies the process that owns a folder of a second launch. False: there is none. */
export const tellInstance = async (folder: string) => existsSync(folder) && knock(socketIn(folder))

/**
 * The single-instance lock: takes a folder for this process, if need be after an ending one. Null: another process owns it
 * and has been notified.
 */
export async function takeInstance(folder: string, onSecondLaunch: OnSecondLaunch): Promise<Server | null> {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
  } catch (cause) {
    throw new Failure(`无法写入文件夹 ${folder}，请检查它的权限和磁盘空间。`, { cause })
  }
  const address = socketIn(folder)
  const madeAt = () => process.platform !== 'win32' && lstatSync(address, { throwIfNoEntry: false })?.ctimeMs
  for (;;) {
    const server = createServer(async client => {
      client.on('error', () => {})
      if ((await onSecondLaunch()) === 'ends') client.write(ENDS)
      else client.end(SHOWN)
    })
    const taken = await new Promise<boolean>((resolve, reject) => {
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      )
      server.listen(address, () => resolve(true))
    })
    if (taken) return server.unref()
    const found = madeAt()
    if (await knock(address)) return null
    // A stale socket of a killed process. An unchanged ctime rules out that another launch has just replaced it.
    if (found && found === madeAt()) rmSync(address, { force: true })
  }
}
