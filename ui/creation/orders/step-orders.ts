import type { SnapshotSource } from '#common/account.ts'
import { type GenerationJob, type GenerationRequest, generationKinds, type JobLookup } from '#common/creation/jobs.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { follow } from '#common/waiting.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore, whenState } from '#ui/kit/store.ts'
import { voicePreviewBody } from '../model/requests/bodies.ts'
import { bindSubmittedJob } from '../model/requests/jobs.ts'
import { artifactFromMedia, type WorkflowState } from '../model/workflow/state.ts'
import type { CloudGeneration } from './generation-context.ts'
import { createJobResults, type JobResultNeeds } from './job-results.ts'
import { createPendingGenerationLedger } from './ledger.ts'
import { createStepOrdering, type StepNeeds } from './place-order.ts'
import { watchShownResults } from './shown-results.ts'
import { initialGenerationState } from './state.ts'
import { createTitleRequestController, type TitleNeeds } from './titles.ts'
import { createVoicePreviewController } from './voice-preview.ts'

export type GenerationNeeds = StepNeeds &
  JobResultNeeds &
  Pick<TitleNeeds, 'generate' | 'lookup'> & {
    snapshot: SnapshotSource
    /** Where open orders wait. */
    storage: Record<'steps' | 'titles' | 'previews', () => MirroredStorage>
    create(
      body: GenerationRequest,
      key: string,
      onPortraitPreparing: (preparing: boolean) => void,
    ): Promise<GenerationJob>
    jobByKey(key: string): Promise<JobLookup>
  }

/**
 * A storage whose records never reach the disk before the draft does. After a kill an order would otherwise be there
 * without the settings that it is known by, or be forgotten while the draft lacks its result.
 */
function behindDraft(storage: MirroredStorage, flushDraft: () => Promise<unknown>): MirroredStorage {
  const update: MirroredStorage['update'] = (key, change) => flushDraft().then(() => storage.update(key, change))
  return {
    get ready() {
      return storage.ready
    },
    get: storage.get,
    keys: storage.keys,
    update,
    set: (key, value) => update(key, () => value),
    remove: key => update(key, () => null),
  }
}

/** Everything that is ordered for the open project: single steps, titles and trials of a voice. */
export function createGeneration(needs: GenerationNeeds) {
  const store = createStore(initialGenerationState)
  const { workflow, snapshot, jobByKey, job, media } = needs
  let opened: ReturnType<typeof openFor> | undefined
  let waking: AbortController | undefined
  const ledger = () => opened?.ledger

  const create: CloudGeneration['create'] = (body, key) => {
    const orderedFor = opened
    return needs.create(body, key, preparing => {
      if (opened === orderedFor) store.set({ preparingPortrait: preparing })
    })
  }
  const ledgerChanged = () => store.set({ ledgerChanges: store.read().ledgerChanges + 1 })

  function openFor(owner: string) {
    const storageOf = (what: keyof typeof needs.storage) =>
      behindDraft(needs.storage[what](), () => needs.workspace().flush())
    const storage = storageOf('steps')
    const ledger = createPendingGenerationLedger({ owner, storage, snapshot, submitJob: create, jobByKey, job })
    const titles = createTitleRequestController({
      owner,
      storage: storageOf('titles'),
      snapshot,
      draft: () => workflow().captureTitleDraft(),
      acquire() {
        const { quick, ordering } = store.read()
        const hasToWait = quick.busy || ordering.includes('cover') || workflow().read().pendingJobs.cover
        return hasToWait ? undefined : workflow().acquireTextTask()
      },
      generate: needs.generate,
      lookup: needs.lookup,
      apply: (draft, text) => workflow().applyTitle(draft, text),
      notice: (text, isError) => void (isError ? toast.error : toast.info)(text),
    })
    const previews = createVoicePreviewController({
      owner,
      storage: storageOf('previews'),
      snapshot,
      create,
      jobByKey,
      job,
      media,
      change: (phase, message) => store.set({ preview: { phase, message } }),
      complete(job, link, body) {
        const preview = artifactFromMedia('audio', link, job.snapshot)
        workflow().update({
          voicePreview: { ...preview, label: '配音试听', downloadable: false },
          voicePreviewFingerprint: body,
        })
      },
    })
    return { storage, ledger, titles, previews, settleShown: watchShownResults(ledger, ledgerChanged) }
  }

  const generation: CloudGeneration = {
    store,
    generate: createStepOrdering(needs, store, ledger),
    hasPendingOriginal: (kind, state) => ledger()?.hasPending(kind, state) ?? false,
    isOrdering: () => store.read().ordering.length > 0,
    create,
    setQuick: quick => store.set({ quick }),
    generateTitle() {
      if (opened) void opened.titles.submit()
      else toast.error('请登录桌面客户端后生成')
    },
    async generatePreview(range) {
      if (!opened) return void toast.error('请登录后试听')
      const { previews } = opened
      const { phase } = store.read().preview
      try {
        if (phase === 'uncertain') await previews.query()
        else if (phase === 'unsubmitted') await previews.retryOriginal()
        else await previews.submit(voicePreviewBody(workflow().read(), needs.speech(), range))
      } catch (error) {
        toast.error(cleanBridgeError(error, '试听未能提交'))
      }
    },
  }

  const results = createJobResults(needs, store, ledger)

  /** Goes on with the orders that have arrived although their answers didn't. */
  async function takeUpLost({ ledger, titles }: NonNullable<typeof opened>, isStill: () => boolean) {
    for (const kind of generationKinds) {
      for (const remix of kind === 'effects' ? [false, true] : [false]) {
        const state = workflow().read()
        const found = state.pendingJobs[kind] ? undefined : await ledger.findLost(kind, state, remix)
        if (!isStill()) return
        if (found) workflow().update(current => bindSubmittedJob(current, state, kind, found, remix))
      }
    }
    void titles.resume()
  }

  return {
    generation,

    /** Takes up what is open for this user and project, until the answered function is called. */
    open(owner: string): () => void {
      const mine = openFor(owner)
      opened = mine
      const ifOpen = (work: () => void) => () => {
        if (opened === mine) work()
      }
      mine.storage.ready.then(
        ifOpen(ledgerChanged),
        ifOpen(() => toast.error('无法读取待确认生成请求，请检查本地存储')),
      )
      void mine.titles.resume()
      mine.previews.resume().catch(ifOpen(() => toast.error('试听记录未能读取，请检查本地存储')))
      return () => {
        opened = undefined
        waking?.abort()
        results.follow({})
        for (const { dispose } of [mine.ledger, mine.titles, mine.previews]) dispose()
        const { ordering, preparingPortrait, preview } = initialGenerationState
        store.set({ ordering, preparingPortrait, preview })
      }
    },

    /** The computer has slept, or has its network back: looks at once for orders whose answers got lost meanwhile. */
    async wake(): Promise<void> {
      const mine = opened
      // What was under way fails only after the computer has woken up.
      await whenState(store, ({ ordering, quick }) => ordering.length === 0 && !quick.busy)
      if (!mine || opened !== mine) return
      waking?.abort()
      waking = new AbortController()
      const { signal } = waking
      const isStill = () => opened === mine && !signal.aborted
      // The network may take a while to come back.
      const read = () => takeUpLost(mine, isStill)
      await follow({ read, ended: () => true, everyMs: 3000, patience: 20, signal }).catch(() => {})
    },

    /** Hears of every change of the workflow while it is open. */
    watch(state: WorkflowState) {
      results.follow(state.pendingJobs)
      opened?.settleShown(state)
    },
  }
}

export type Generation = ReturnType<typeof createGeneration>
