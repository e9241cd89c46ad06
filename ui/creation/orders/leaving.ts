import type { GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { Store } from '#ui/kit/store.ts'
import { orderOf } from '../model/projects/recovery.ts'
import { outfitJobBody, voiceJobBody } from '../model/requests/bodies.ts'
import { settleJob } from '../model/requests/jobs.ts'
import { jobMatchesRequest, standardManifest } from '../model/templates/standard-requests.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { projectRef, type WorkflowState } from '../model/workflow/state.ts'
import type { Workflow } from '../workspace/workflow/workflow-store.ts'
import type { PendingGenerationLedger } from './ledger.ts'
import type { AwaitedOrder, GenerationState } from './state.ts'

/** How long the user waits until "不再等待" appears: after an order, and after the dialog has come back with it. */
export const ORDERED_MS = 30 * 60_000
const RETURNED_MS = 60_000

/** Offers the user to stop waiting for an order that takes too long. Returns a function that withdraws the offer. */
export function offerToLeave(store: Store<GenerationState>, order: AwaitedOrder, isNew: boolean): () => void {
  const ending = new AbortController()
  const { signal } = ending
  const offerOnly = (...added: AwaitedOrder[]) =>
    store.set({ leavable: [...store.read().leavable.filter(each => each !== order), ...added] })
  const began = Date.now()
  // Compares times: a single timer would stand still while the computer sleeps.
  const read = async () => Date.now() - began >= (isNew ? ORDERED_MS : RETURNED_MS)
  follow({ read, ended: Boolean, everyMs: 3000, signal }).then(
    () => signal.aborted || offerOnly(order),
    () => {},
  )
  return () => {
    ending.abort()
    offerOnly()
  }
}

export type LeavingNeeds = { workflow(): Workflow; speech(): SpeechCapabilityState }

/**
 * Returns a function that frees the window from the job of a step. The job goes on in the cloud and stays among the
 * stored orders, where the step's button finds it instead of paying for another one. False if it couldn't be stored:
 * then the workflow goes on waiting for it.
 */
export function createLeaving(
  { workflow, speech }: LeavingNeeds,
  store: Store<GenerationState>,
  ledger: () => PendingGenerationLedger | undefined,
) {
  function requestOf(kind: GenerationKind, state: WorkflowState, remix: boolean): GenerationRequest | undefined {
    if (kind === 'voice') return { ...projectRef(state), ...voiceJobBody(state, speech()) }
    if (kind === 'outfit') return { ...projectRef(state), ...outfitJobBody(state) }
    return orderOf(kind, state, remix)
  }

  return async (kind: GenerationKind): Promise<boolean> => {
    const state = workflow().read()
    const id = state.pendingJobs[kind]
    const opened = ledger()
    if (!id || !opened) return false
    const job = store.read().jobs[kind]
    const snapshot = job?.id === id ? job.snapshot : {}
    const { source_revision: revision } = snapshot
    const isRemix = snapshot.remix === true
    /** Undefined if the project's button could never find the job: it was ordered again with other settings. */
    const request = () => {
      const body = requestOf(kind, state, isRemix)
      const sent = body && { ...body, ...(revision !== undefined && { source_revision: revision }) }
      const made = { kind: standardManifest(snapshot) ? 'standard_packaging' : kind, snapshot }
      return jobMatchesRequest(made, sent, kind) ? sent : undefined
    }
    try {
      await opened.keep(kind, { jobId: id }, state, isRemix, request)
    } catch (error) {
      if (opened === ledger()) toast.error(cleanBridgeError(error, '暂时无法离开，请重试'), { id: `leave-${kind}` })
      return false
    }
    if (opened !== ledger()) return false
    workflow().update(current => settleJob(current, kind, id))
    return true
  }
}
