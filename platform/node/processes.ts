import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

/**
 * Starts a program as the head of a process group, so that `endGroup` ends what it has started, too.
 *
 * | System | How a group is ended |
 * |---|---|
 * | Windows | taskkill walks the tree of children |
 * | others | a signal to the group, which only a detached child heads |
 */
export const startGroup = (
  command: string,
  args: readonly string[],
  { env, stdio, cwd }: { env: NodeJS.ProcessEnv; stdio: ('pipe' | 'ignore')[]; cwd?: string },
): ChildProcess => spawn(command, args, { env, stdio, cwd, windowsHide: true, detached: process.platform !== 'win32' })

/**
 * Asks a program and everything it has started to end; `force` leaves them no choice. Whoever has to know waits for its
 * `close`.
 */
export function endGroup({ pid }: Pick<ChildProcess, 'pid'>, { force = false } = {}): void {
  if (pid === undefined) return
  if (process.platform === 'win32') {
    const options = { windowsHide: true, stdio: 'ignore' } as const
    spawn('taskkill', ['/PID', String(pid), '/T', '/F'], options).on('error', () => {})
    return
  }
  try {
    process.kill(-pid, force ? 'SIGKILL' : 'SIGTERM')
  } catch {
    // It has ended already.
  }
}

/** How much text may wait for the end of its line. */
const LONGEST_WAIT = 131_072

/** Reads a stream of JSON values, one a line. */
export function readJsonLines(
  stream: Readable,
  on: { value(value: unknown): void; invalid?(): void; tooLong(): void },
): void {
  let rest = ''
  stream.setEncoding('utf8')
  stream.on('data', (part: string) => {
    rest += part
    if (rest.length > LONGEST_WAIT) {
      rest = ''
      return on.tooLong()
    }
    const lines = rest.split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      let value: unknown
      try {
        value = JSON.parse(line)
      } catch {
        on.invalid?.()
        continue
      }
      on.value(value)
    }
  })
}
