import type { RemixShot } from '#common/creation/remix.ts'
import { isGone } from '#common/failure.ts'
import { remixJobBody, validateRemix } from '../model/draft.ts'
import { isJobRunning, remixFailureText, shownCandidate, usableVideo } from '../model/job.ts'
import { serviceTrouble } from '../model/words.ts'
import { createImports } from './imports.ts'
import { createRemixStore, type RemixNeeds, type RemixState } from './remix-state.ts'
import { createRemixRequests } from './requests.ts'
import { createScriptFlows } from './texts.ts'

const EVERY_MS = 2500

/** Whether the inputs of the remix are locked: something is running, or a request has an unknown outcome. */
export const isLocked = ({ working, job, recovering, draft }: RemixState): boolean =>
  working !== null || isJobRunning(job) || recovering || Boolean(draft.pending || draft.derivedIntent)

export type Remix = ReturnType<typeof createRemix>

/** The controller of one project's remix editor: its draft, its orders, and the shown remix. */
export function createRemix(needs: RemixNeeds) {
  const remix = createRemixStore(needs)
  const { state, draft, update, say, run, show } = remix
  const { api, workspace } = needs
  const requests = createRemixRequests(remix)
  const scripts = createScriptFlows(remix, requests)
  const imports = createImports(remix)

  let reads = 0
  /** The last look has failed: the remix that is shown may lack a version that was ordered since. */
  let isBehind = false
  async function readJob(): Promise<void> {
    const signal = remix.scope()
    const mine = ++reads
    const { jobId } = draft()
    if (!jobId) return
    // Race: an older answer lacks the version that was ordered meanwhile.
    const isWanted = () => !signal.aborted && mine === reads && draft().jobId === jobId
    try {
      const job = await api.job(jobId)
      if (!isWanted()) return
      isBehind = false
      show(job)
    } catch (error) {
      if (!isWanted()) return
      isBehind = !isGone(error)
      state.set({ recovering: false })
      // Shown as running, it would keep the editor locked and be read for ever.
      if (isGone(error) && isJobRunning(state.read().job)) state.set({ job: null })
      say(remixFailureText(error), true)
    }
  }
  async function followJob(signal: AbortSignal): Promise<void> {
    for (await readJob(); !signal.aborted; ) {
      await needs.wait(EVERY_MS, signal)
      const { working, job } = state.read()
      if (!working && (isBehind || isJobRunning(job))) await readJob()
    }
  }

  async function readCapability(): Promise<void> {
    const signal = remix.scope()
    state.set({ capability: null, capabilityError: '' })
    try {
      const capability = await api.capabilities()
      if (!signal.aborted) state.set({ capability })
    } catch (error) {
      if (!signal.aborted) state.set({ capabilityError: remixFailureText(error) })
    }
  }
  function checkReady() {
    const problem = validateRemix(draft(), needs.now())
    const trouble = serviceTrouble(state.read())
    if (problem || trouble) throw new Error(problem || trouble)
  }

  /** Orders another version of a video: with other shots, or as a retry. Returns whether it is being made. */
  async function changeVideo(change: { candidate: string; shots?: readonly RemixShot[] }): Promise<boolean> {
    let isOrdered = false
    await run('version', async () => {
      await requests.change(change)
      isOrdered = true
      await readJob()
    })
    return isOrdered
  }

  return {
    state,
    update,
    readJob,
    readCapability,
    ...scripts,
    ...imports,

    /** Orders the remix, or looks up the order whose answer was lost. */
    start: () =>
      run('start', async () => {
        const { pending } = draft()
        if (!pending) checkReady()
        const project = await workspace.flush()
        if (!project) throw new Error('请先创建实拍作品')
        show(await requests.order(pending?.body ?? remixJobBody(draft(), project.id, project.source_revision)))
      }),

    adjust: (candidate: string, shots: readonly RemixShot[]) => changeVideo({ candidate, shots }),
    retry: (candidate: string) => changeVideo({ candidate }),
    /** Looks up a change whose answer was lost. */
    async queryChange(): Promise<boolean> {
      const { candidate, shots } = draft().derivedIntent ?? {}
      return candidate !== undefined && changeVideo({ candidate, shots })
    },

    /** Takes the shown video on to packaging. */
    confirm: () =>
      run(
        'confirm',
        async () => {
          const { job } = state.read()
          const asset = usableVideo(shownCandidate(job, draft()), needs.now())
          if (!job || !asset) return
          // Blocks leaving the page: `take` would fetch the user back from elsewhere.
          workspace.setBusy(true)
          try {
            // Before it becomes the source: a remix always keeps its sound. `keepSound` belongs to the single clips.
            workspace.patchDraft({ remixConfirmed: { assetId: asset.id, text: job.text } }, needs.project()?.id)
            await needs.take({ asset: { id: asset.id }, copy: job.text })
          } finally {
            workspace.setBusy(false)
          }
        },
        needs.sayFailed,
      ),

    /** Called when the editor is mounted: loads and polls the remix. Call the returned function on unmount. */
    open(): () => void {
      const close = remix.open()
      const signal = remix.scope()
      void readCapability()
      followJob(signal).catch(error => {
        if (!signal.aborted) throw error
      })
      return close
    },
  }
}
