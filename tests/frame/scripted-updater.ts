/*
 * Plays the updater's part with one `state`: `publish` merges a change into it and reports the
 * result through `hooks.notify`. A check ends with whatever the server answers, while an
 * installation uses the answers only as a signal to go on.
 */
import type { UpdateState } from '#common/bridge/index.ts'
import { messageOf } from '#common/failure.ts'
import type { Updater, UpdaterOptions } from '#main/updater/controller.ts'

/** An updater whose every step waits for an answer from the test's server at `UPDATE_SCRIPT`. */
export function createUpdater({ hooks }: UpdaterOptions): Updater {
  let state: UpdateState = { status: 'idle', currentVersion: '2.3.0' }
  function publish(change: Partial<UpdateState>) {
    state = { ...state, ...change }
    hooks.notify(state)
  }
  const next = async () => (await (await fetch(process.env.UPDATE_SCRIPT ?? '')).json()) as Partial<UpdateState>

  return {
    snapshot: () => state,
    locked: () => state.status === 'saving' || state.status === 'installing',
    start: () => {},
    stop: () => {},
    async check(manual) {
      publish({ status: 'checking', manual })
      publish(await next())
      return state
    },
    async install() {
      try {
        publish({ status: 'downloading', progress: 41.6 })
        await next()
        publish({ status: 'preparing' })
        await next()
        publish({ status: 'saving' })
        await next()
        // A hook that rejects sends the installation to `catch`, so neither `installing` nor
        // `quit` is reached.
        await hooks.prepareRenderer()
        await hooks.quiesce()
        publish({ status: 'installing' })
        await next()
        hooks.quit()
      } catch (error) {
        publish({ status: 'error', errorPhase: 'install', manual: true, error: messageOf(error) })
        // Thrown again so that the caller of `install` fails too, not only the published state.
        throw error
      }
    },
  }
}
