import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, lstatSync, mkdirSync, openSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Failure } from '#common/failure.ts'

/** What all systems allow a socket's path. */
const MOST_PATH_BYTES = 100

/**
 * The address of a socket that has a name but no place. Anybody may take it on Linux, where it is no file; on macOS
 * the temporary folder is the user's own.
 */
export function namedSocket(name: string): string {
  const short = `shell-${createHash('sha256').update(name).digest('hex').slice(0, 24)}`
  if (process.platform === 'linux') return `\0${short}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${short}` : join(tmpdir(), short)
}

/** The socket of whoever works in a private folder lies in that folder, where no other user can take its place. */
function socketIn(folder: string): string {
  const path = join(folder, 'instance')
  if (process.platform !== 'win32' && Buffer.byteLength(path) <= MOST_PATH_BYTES) return path
  // An open folder has a short second name for as long as this process lives.
  return process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}/instance` : namedSocket(folder)
}

/** A process that says nothing for so long hangs, and has the folder all the same. */
const ANSWER_MS = 10_000

const knock = (address: string) =>
  new Promise<boolean>(resolve => {
    const client = connect(address)
    client.setTimeout(ANSWER_MS, () => {
      resolve(true)
      client.destroy()
    })
    client.once('data', () => resolve(true))
    client.once('close', () => resolve(false))
    client.on('error', () => {})
  })

/** Tells the process that has a folder of a second launch. False: there is none. */
export const tellInstance = async (folder: string) => existsSync(folder) && knock(socketIn(folder))

/** Keeps a folder for this process, or tells the process that has it. Null: it was told. */
export async function takeInstance(folder: string, onSecondLaunch: () => void): Promise<Server | null> {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
  } catch (cause) {
    throw new Failure(`无法写入文件夹 ${folder}，请检查它的权限和磁盘空间。`, { cause })
  }
  const address = socketIn(folder)
  const madeAt = () => process.platform !== 'win32' && lstatSync(address, { throwIfNoEntry: false })?.ctimeMs
  for (;;) {
    const server = createServer(client => {
      client.on('error', () => {})
      client.end('1')
      onSecondLaunch()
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
    // Nobody answers: the file of a process that was killed, unless another launch has just put its own there.
    if (found && found === madeAt()) rmSync(address, { force: true })
  }
}
