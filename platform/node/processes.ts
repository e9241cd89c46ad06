import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

/**
 * Starts a program as the leader of a process group, so that `endGroup` also ends its child processes.
 *
 * | System | How a group is ended |
 * |---|---|
 * | Windows | taskkill walks the tree of children |
 * | others | a signal to the group, which only a detached child leads |
 */
export const startGroup = (
  command: string,
  args: readonly string[],
  { env, stdio, cwd }: { env: NodeJS.ProcessEnv; stdio: ('pipe' | 'ignore')[]; cwd?: string },
): ChildProcess => spawn(command, args, { env, stdio, cwd, windowsHide: true, detached: process.platform !== 'win32' })

/**
 * Ends a program and its child processes: by SIGTERM, with `force` by SIGKILL, on Windows always by force. It doesn't
 * wait: listen for the child's `close`.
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
    // The group has already ended.
  }
}

/** The longest line, in characters. */
const LONGEST_WAIT = 131_072

/** Parses a stream of JSON lines. */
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
