import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { RELEASE_CONFIG, type ReleaseConfig } from '../manifest.ts'
import type { UpdateSystem } from '../system.ts'
import type { FromHelper, ToHelper } from './contract.ts'
import { install } from './installation.ts'
import { type Leftovers, prepare, type Staged } from './preparation.ts'

export { runWindowsInstaller } from './installation.ts'
export { inside } from './preparation.ts'

/** A helper that gets no "commit" exits after this time. */
const LIFETIME_MS = 15 * 60_000

export type HelperOptions = {
  system: UpdateSystem
  /** The folder with this helper's own copy of the release configuration. */
  files: string
  process: Pick<NodeJS.Process, 'on' | 'send' | 'exit'>
}

/**
 * Handles the program's two messages: stages the new version while the program still runs, and replaces the
 * installation after its exit. Serves one update and ends the process.
 */
export function runHelper({ system, files, process }: HelperOptions): void {
  const leftovers: Leftovers = { stage: null, mount: null }
  const cancellation = new AbortController()
  let phase: 'idle' | 'preparing' | 'ready' | 'committed' = 'idle'
  let staged: Staged | null = null
  const lifetime = setTimeout(() => process.exit(1), LIFETIME_MS)

  const tell = (type: FromHelper['type']) =>
    new Promise<void>(done => {
      // Resolves also when the program has ended and can't be told.
      if (process.send) process.send({ type } satisfies FromHelper, undefined, undefined, () => done())
      else done()
    })

  async function giveUp(): Promise<never> {
    if (leftovers.mount) await system.run('/usr/bin/hdiutil', ['detach', leftovers.mount]).catch(() => {})
    if (leftovers.stage) await rm(leftovers.stage, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
    clearTimeout(lifetime)
    await tell('failed')
    return process.exit(1)
  }

  async function handle(message: ToHelper) {
    if (message.type === 'prepare' && phase === 'idle') {
      phase = 'preparing'
      try {
        const settings = JSON.parse(await readFile(join(files, RELEASE_CONFIG), 'utf8')) as ReleaseConfig
        staged = await prepare(message.plan, { system, settings, leftovers, signal: cancellation.signal })
        cancellation.signal.throwIfAborted()
      } catch {
        return giveUp()
      }
      phase = 'ready'
      await tell('ready')
    }
    if (message.type === 'commit' && phase === 'ready' && staged) {
      phase = 'committed'
      // The following steps have their own time limits and must not be interrupted.
      clearTimeout(lifetime)
      const { credentials } = message
      void tell('armed')
      process.exit(await install(staged, { system, session: { credentials } }))
    }
  }

  process.on('message', message => void (isRecord(message) && handle(message as ToHelper)))
  process.on('disconnect', () => {
    if (phase === 'committed') return
    cancellation.abort()
    // A running preparation is aborted by the signal and cleans up after its last step.
    if (phase !== 'preparing') void giveUp()
  })
}
