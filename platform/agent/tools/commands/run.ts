import type { ChildProcess } from 'node:child_process'
import { endGroup, startGroup } from '#platform/node/index.ts'
import { decodePart } from '../files/text.ts'

const HEAD_BYTES = 20_000
const TAIL_BYTES = 20_000
/** A command that prints this much doesn't stop by itself. */
const MOST_PRINTED = 50 * 1024 * 1024
const MERCY_MS = 1500
/** Something that a command leaves behind may keep its output open for ever. */
const LAST_WORDS_MS = 500

export type Ending = 'exit' | 'stopped' | 'timeout' | 'flood' | 'missing'
export type Running = {
  /** What it has printed so far: the beginning and the end. */
  output(): string
  /** Null while it runs. */
  readonly ending: { how: Ending; code: number | null } | null
  readonly ended: Promise<void>
  stop(how?: Ending): void
}

/** Names whose values nobody but this process may see. */
const SECRET = /key|token|secret|passw|credential|_cap$|^morvia_platform_/i

/** What a command finds around it: everything but secrets, in an encoding that can be read back. */
export const environmentOf = (variables: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(variables).filter(([name]) => !SECRET.test(name))),
  PYTHONIOENCODING: 'utf-8',
  PYTHONUTF8: '1',
})

/** Starts a command as a process group of its own, so that it can be ended with everything that it started. */
export function startCommand(
  [program, ...args]: readonly [string, ...string[]],
  { cwd, variables = process.env }: { cwd: string; variables?: NodeJS.ProcessEnv },
): Running {
  const head: Buffer[] = []
  let tail: Buffer[] = []
  let headBytes = 0
  let tailBytes = 0
  let printed = 0
  let asked: Ending | null = null
  let ending: Running['ending'] = null
  let finish = () => {}
  const ended = new Promise<void>(resolve => {
    finish = resolve
  })
  const child: ChildProcess = startGroup(program, args, {
    cwd,
    env: environmentOf(variables),
    stdio: ['ignore', 'pipe', 'pipe'],
  })

  function stop(how: Ending = 'stopped') {
    if (ending || asked) return
    asked = how
    endGroup(child)
    setTimeout(() => endGroup(child, { force: true }), MERCY_MS).unref()
  }

  function take(part: Buffer) {
    printed += part.length
    if (printed > MOST_PRINTED) return stop('flood')
    const room = HEAD_BYTES - headBytes
    if (room > 0) {
      head.push(part.subarray(0, room))
      headBytes += Math.min(room, part.length)
    }
    if (part.length <= room) return
    tail.push(part.subarray(Math.max(0, room)))
    tailBytes += part.length - Math.max(0, room)
    if (tailBytes > 4 * TAIL_BYTES) {
      tail = [Buffer.concat(tail).subarray(-TAIL_BYTES)]
      tailBytes = TAIL_BYTES
    }
  }
  child.stdout?.on('data', take)
  child.stderr?.on('data', take)

  const end = (how: Ending, code: number | null) => {
    if (ending) return
    ending = { how: asked ?? how, code }
    // What it has left behind would run on unseen.
    endGroup(child)
    child.stdout?.destroy()
    child.stderr?.destroy()
    finish()
  }
  child.on('error', () => end('missing', null))
  child.on('close', code => end('exit', code))
  child.on('exit', code => setTimeout(() => end('exit', code), LAST_WORDS_MS))

  return {
    output() {
      const rest = Buffer.concat(tail)
      if (headBytes + rest.length === printed && rest.length <= TAIL_BYTES)
        return decodePart(Buffer.concat([...head, rest]))
      return `${decodePart(Buffer.concat(head))}\n…（中间省略）…\n${decodePart(rest.subarray(-TAIL_BYTES))}`
    },
    get ending() {
      return ending
    },
    ended,
    stop,
  }
}
