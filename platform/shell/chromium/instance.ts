import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'

/**
 * A local socket's address. A path may have 107 bytes, so the name is hashed. Linux has addresses that are no files:
 * they vanish with their process, however that ends.
 */
export function socketAddress(name: string): string {
  const short = `shell-${createHash('sha256').update(`${process.getuid?.()}:${name}`).digest('hex').slice(0, 24)}`
  if (process.platform === 'linux') return `\0${short}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${short}` : join(tmpdir(), short)
}

/** Keeps a name for this process, or tells the process that has it. Null: it was told. */
export async function takeInstance(name: string, onSecondLaunch: () => void): Promise<Server | null> {
  const address = socketAddress(name)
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
    const told = await new Promise<boolean>(resolve => {
      const client = connect(address)
      client.once('data', () => resolve(true))
      client.once('close', () => resolve(false))
      client.on('error', () => {})
    })
    if (told) return null
    // Nobody answers: the file of a process that was killed.
    if (isAbsolute(address)) await rm(address, { force: true })
  }
}
