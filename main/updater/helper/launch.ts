import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { isRecord } from '#common/checks.ts'
import type { UpdateCredentials } from '../../account/credentials.ts'
import { MOST_HANDOFF, RECEIPT_DESCRIPTOR, type UpdateHandoff, updateDataFlag, updateSessionFlag } from '../handoff.ts'
import type { HelperPlan } from './contract.ts'

const START_MS = 90_000
const END_MS = 15_000

/** The handed-over session. Kept in memory only, and dropped as soon as it isn't needed. */
export type Session = { credentials: UpdateCredentials | null }

/** Starts and stops versions of the program. */
export function createLauncher(
  { executable, userData }: Pick<HelperPlan, 'executable' | 'userData'>,
  session: Session,
) {
  let last: ChildProcess | null = null

  function start(flags: string[], channels: 'ignore' | ('pipe' | 'ignore')[]): ChildProcess {
    const { NODE_OPTIONS: _, ...env } = process.env
    // An open working directory would block the folder that a later update replaces.
    last = spawn(executable, flags, { cwd: userData, detached: true, env, stdio: channels })
    return last
  }

  return {
    /** Starts the program with the session; resolves once it has confirmed this version and user. */
    async launch(version: string): Promise<void> {
      const { credentials } = session
      const child = start([updateSessionFlag, updateDataFlag, userData], ['pipe', 'ignore', 'ignore', 'pipe'])
      const running = acknowledged(child, version, credentials?.user.id ?? null)
      const handoff: UpdateHandoff = { version, credentials, userData }
      // Ignored: a lost hand-over shows in the missing receipt.
      child.stdin?.on('error', () => {})
      child.stdin?.end(`${JSON.stringify(handoff)}\n`)
      await running
      child.unref()
    },

    /** Starts the program normally, with its own stored session. */
    launchAlone(): void {
      start([], 'ignore')
        .once('error', () => {})
        .unref()
    },

    /** Ends the version that was started last; false when it doesn't exit in time. */
    async stop(): Promise<boolean> {
      const child = last
      if (!child || child.pid === undefined || hasEnded(child)) return true
      return new Promise(resolve => {
        const timer = setTimeout(() => resolve(false), END_MS)
        child.once('exit', () => {
          clearTimeout(timer)
          resolve(true)
        })
        child.kill()
      })
    },
  }
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null

/** Waits for the receipt: the first line on the program's extra file descriptor. */
function acknowledged(child: ChildProcess, version: string, userId: string | null): Promise<void> {
  const receipt = child.stdio[RECEIPT_DESCRIPTOR] as Readable | undefined
  return new Promise<void>((resolve, reject) => {
    let text = ''
    const fail = (name: string) => reject(new Error(name))
    const timer = setTimeout(fail, START_MS, 'STARTUP_TIMEOUT')
    const settled = () => clearTimeout(timer)
    child.once('error', reject).once('error', settled)
    child.once('exit', () => fail('STARTUP_EXITED')).once('exit', settled)
    receipt?.on('error', () => {})
    receipt?.setEncoding('utf8').on('data', (part: string) => {
      text += part
      const end = text.indexOf('\n')
      if (end < 0 && text.length <= MOST_HANDOFF) return
      settled()
      if (text.length <= MOST_HANDOFF && isReceipt(text.slice(0, end), version, userId)) resolve()
      else fail('INVALID_STARTUP_RECEIPT')
    })
  }).finally(() => receipt?.destroy())
}

function isReceipt(line: string, version: string, userId: string | null): boolean {
  try {
    const receipt: unknown = JSON.parse(line)
    return isRecord(receipt) && receipt.ready === true && receipt.version === version && receipt.userId === userId
  } catch {
    return false
  }
}
