import type { SnapshotSource } from '#common/account.ts'
import {
  type GenerationJob,
  type GenerationKind,
  type GenerationRequest,
  generationKinds,
  type JobLookup,
} from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { follow, within } from '#common/waiting.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore, type Store, whenState } from '#ui/kit/store.ts'
import {
  avatarJobBody,
  coverJobBody,
  effectsJobBody,
  outfitJobBody,
  voiceJobBody,
  voicePreviewBody,
} from '../model/requests/bodies.ts'
import { bindSubmittedJob, generationFingerprint, withOrderError } from '../model/requests/jobs.ts'
import { settlementOf } from '../model/requests/settling.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { effectiveAvatarId } from '../model/workflow/photo-edits.ts'
import {
  artifactFromMedia,
  projectRef,
  resultKinds,
  sourceVideoArtifact,
  type WorkflowState,
} from '../model/workflow/state.ts'
import { noteOriginals } from '../model/works/thumbnails.ts'
import type { WorkspaceState } from '../workspace/projects/project-store.ts'
import type { WorkspaceOperations } from '../workspace/projects/projects.ts'
import type { Workflow } from '../workspace/workflow/workflow-store.ts'
import { anyMusic } from './any-music.ts'
import { wasJustFound } from './just-found.ts'
import { offerToLeave } from './leaving.ts'
import { coverBodyOf, createPendingGenerationLedger, type PendingGenerationLedger } from './ledger.ts'
import { createTitleRestoring } from './replaced-title.ts'
import { coverNotice, createJobResults, type JobResultNeeds, noticeOf, watchShownResults } from './results.ts'
import { type CloudGeneration, type GenerationState, initialGenerationState } from './state.ts'
import { createTitleRequestController, type TitleNeeds } from './titles.ts'
import { createVoicePreviewController } from './voice-preview.ts'

type StepNeeds = {
  workflow(): Workflow
  workspace(): Pick<WorkspaceState, 'loading' | 'active'> &
    Pick<WorkspaceOperations, 'patchDraft'> & { flush(): Promise<unknown>; refresh(): Promise<unknown> }
  speech(): SpeechCapabilityState
  call: CloudCall
  job(id: string): Promise<GenerationJob>
  assets(): Promise<readonly MediaAsset[]>
  localizeMedia<Value>(value: Value): Promise<Value>
  copyHistory(): Promise<{ items: readonly { content: string }[] }>
  saveCopyHistory(content: string, title?: string): Promise<unknown>
  /** Like `Math.random`. */
  random?(): number
}

/** How long an order waits for a film or cover that the project may have already. */
const SEARCH_MS = 10_000

/** Has the cloud download a generated picture again. It costs nothing. */
export const recoverPicture = (call: StepNeeds['call'], jobId: string) =>
  call('POST', `/v1/photo-edit/jobs/${jobId}/recover`)

/** Adds the copy of a voice order to the user's history, unless it is there. */
export async function saveCopy(
  cloud: Pick<StepNeeds, 'copyHistory' | 'saveCopyHistory'>,
  { copy, copyTitle = '' }: WorkflowState,
) {
  try {
    const { items } = await cloud.copyHistory()
    if (items.every(({ content }) => content !== copy)) await cloud.saveCopyHistory(copy, copyTitle.slice(0, 160))
  } catch (error) {
    const why = cleanBridgeError(error, '')
    toast.error(why ? `文案历史保存失败：${why}` : '文案历史保存失败')
  }
}

/** The state that an order is made from, and its request, built when it is needed. */
type Prepared = { state: WorkflowState; body(): GenerationRequest }

/**
 * Orders single steps. `ledger` returns the open project's ledger, or undefined while no user is signed in. `foundAt`: when
 * the program has last found an order of the step itself.
 */
function createStepOrdering(
  needs: StepNeeds,
  store: Store<GenerationState>,
  ledger: () => PendingGenerationLedger | undefined,
  foundAt: (kind: GenerationKind) => number | undefined,
) {
  const { call } = needs
  const now = () => needs.workflow().read()

  function isProjectOpen({ projectId, creationMode = 'digital' }: WorkflowState): boolean {
    const { loading, active } = needs.workspace()
    return !loading && active?.mode === 'digital' && active.id === projectId && creationMode === 'digital'
  }

  /** Undefined when the user has changed the settings while the cloud was asked for a quote or for music. */
  async function prepare(kind: GenerationKind, state: WorkflowState, remix: boolean): Promise<Prepared | undefined> {
    const isUnchanged = () => generationFingerprint(now(), kind, remix) === generationFingerprint(state, kind, remix)
    const ref = projectRef(state)
    if (kind === 'voice') return { state, body: () => ({ ...ref, ...voiceJobBody(state, needs.speech()) }) }
    if (kind === 'cover') return { state, body: () => coverJobBody(state) }
    if (kind === 'outfit') {
      const edit = outfitJobBody(state)
      const { catalog_version: version } = await call('POST', '/v1/photo-edit/quote', edit)
      return isUnchanged() ? { state, body: () => ({ ...ref, ...edit, expected_catalog_version: version }) } : undefined
    }
    if (kind === 'avatar') {
      if (state.avatarMode !== 'image') return { state, body: () => ({ ...ref, ...avatarJobBody(state) }) }
      const { avatarId, artifacts, avatarResolution: resolution } = state
      if (!avatarId || !artifacts.audio) throw new Error('请先选择人物照片并完成配音')
      const subject = { reference_id: effectiveAvatarId(state), audio_id: artifacts.audio.id }
      const quote = await call('POST', '/v1/avatar/image/quote', { ...subject, resolution })
      return isUnchanged()
        ? { state, body: () => ({ ...ref, ...avatarJobBody(state, quote.catalog_version) }) }
        : undefined
    }
    if (!state.bgm || state.bgmId || state.packagingTemplate) return { state, body: () => effectsJobBody(state, remix) }
    const music = await anyMusic(await needs.assets(), needs.localizeMedia, needs.random)
    if (!isUnchanged()) return undefined
    needs.workflow().update(music)
    const chosen = now()
    return { state: chosen, body: () => effectsJobBody(chosen, remix) }
  }

  /**
   * Whether the workflow already has the video or cover. The business helper may have made it since the project was read,
   * and after an update or on another machine it is still searched for: an order before that would pay for it twice.
   */
  async function hasResultAlready(kind: GenerationKind, state: WorkflowState, remix: boolean): Promise<boolean> {
    const role = kind === 'cover' ? 'cover' : kind === 'effects' && !remix ? 'video' : undefined
    if (!role || state.artifacts[role]) return false
    const late = () => new Error('The search takes too long to be waited for')
    // `searched` waits only for a search that has begun: the one for a new result begins when the page renders the project
    // that `refresh` has read, which React does before `search` runs.
    const search = () => needs.workflow().searched(role)
    await within(SEARCH_MS, needs.workspace().refresh().then(search, search), late).catch(() => {})
    return now().artifacts[role] !== undefined
  }

  async function recoverIfLost(jobId: string): Promise<void> {
    // Errors are ignored here: polling the job reports them.
    const job = await needs.job(jobId).catch(() => undefined)
    if (job?.error === 'IMAGE_DOWNLOAD_FAILED') await recoverPicture(call, jobId)
  }

  function report(kind: GenerationKind, ordered: WorkflowState, remix: boolean, error: unknown) {
    const message = cleanBridgeError(error, '提交失败，请重试')
    const isSame = () => generationFingerprint(now(), kind, remix) === generationFingerprint(ordered, kind, remix)
    // The other screens show missing settings before anything can be ordered. A lost connection or an expired session says
    // nothing about the order.
    const wasOrdered = kind === 'effects' || settlementOf('generation', error) === 'refused'
    if (wasOrdered && !ledger()?.hasPending(kind, ordered, remix) && isSame())
      needs.workflow().update(state => withOrderError(state, kind, message))
    toast.error(kind === 'cover' && !ordered.coverRecipe ? '生成失败' : message, noticeOf(kind))
  }

  function begin(kind: GenerationKind, remix: boolean) {
    const { ordering, status, jobs, made } = store.read()
    store.set({
      ordering: [...ordering, kind],
      made: made.filter(step => step !== kind),
      status: { ...status, [kind]: '等待生成…' },
      jobs: { ...jobs, [kind]: undefined },
      ...(kind === 'effects' && { remix }),
    })
    if (kind === 'cover') dismissToast(coverNotice.id)
    needs.workflow().update(state => {
      // An order is found by its settings: the account's default cover mustn't replace them by the time it has loaded.
      const isOrdered = kind === 'cover' && coverBodyOf(state) !== undefined
      return { ...withOrderError(state, kind), ...(isOrdered && { coverDefaultsApplied: true }) }
    })
  }

  return async (kind: GenerationKind, { remix = false, retry = false } = {}): Promise<boolean> => {
    const workflow = needs.workflow()
    let state = now()
    const refuse = (sentence: string) => {
      toast.error(sentence)
      return false
    }
    if (kind === 'avatar' && !isProjectOpen(state)) return refuse('数字人项目正在切换，请稍后重试')
    const pressed = Date.now()
    const isFound = () => wasJustFound(foundAt(kind), pressed)
    if (isFound()) return true
    const { quick, ordering } = store.read()
    if (!workflow.hydrated || quick.busy || ordering.includes(kind) || state.pendingJobs[kind]) return false
    if (kind === 'cover' && workflow.isTextTaskBusy()) return false
    const opened = ledger()
    if (!opened) return refuse('请登录桌面客户端后生成')

    begin(kind, remix)
    try {
      const isPaid = await hasResultAlready(kind, state, remix)
      if (opened !== ledger()) return false
      if (isPaid) return true
      // The project may have another digital human by now: a film of the former one would be paid for, but not shown.
      if (sourceVideoArtifact(now())?.id !== sourceVideoArtifact(state)?.id) return refuse('原片已更新，请确认后再生成')
      const prepared = await prepare(kind, state, remix)
      if (!prepared || opened !== ledger()) return false
      if (isFound()) return true
      state = prepared.state
      const submitted = await opened.submit(kind, state, remix, prepared.body, retry)
      if (!submitted || opened !== ledger()) return false
      if (kind === 'outfit' || kind === 'cover') await recoverIfLost(submitted.jobId)
      if (opened !== ledger()) return false
      store.set({ newJob: submitted.isNew ? submitted.jobId : undefined })
      needs.workflow().update(current => bindSubmittedJob(current, state, kind, submitted, remix))
      if (kind === 'voice') void saveCopy(needs, state)
      const { active, patchDraft } = needs.workspace()
      const isFurtherStep = submitted.isNew && (kind === 'effects' || kind === 'cover')
      if (active && isFurtherStep) patchDraft(noteOriginals(active), active.id)
      return true
    } catch (error) {
      if (opened === ledger()) report(kind, state, remix, error)
      return false
    } finally {
      if (opened === ledger()) store.set({ ordering: store.read().ordering.filter(step => step !== kind) })
    }
  }
}

/** `CloudGenerationProvider` supplies it: the calls of the cloud are those of `cloudApi`. */
type GenerationNeeds = StepNeeds &
  JobResultNeeds &
  Pick<TitleNeeds, 'generate' | 'lookup'> & {
    snapshot: SnapshotSource
    /** Storage of the open orders. */
    storage: Record<'steps' | 'titles' | 'previews', () => MirroredStorage>
    create(
      body: GenerationRequest,
      key: string,
      onPortraitPreparing: (preparing: boolean) => void,
    ): Promise<GenerationJob>
    jobByKey(key: string): Promise<JobLookup>
  }

/**
 * A storage that saves the project's draft before each write. After a crash there could otherwise be an order without
 * the settings that it is found by, or a removed order whose result the draft lacks.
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

/** The controller of all orders of the open project: single steps, titles and voice previews. */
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
    const restoring = createTitleRestoring(workflow)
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
      apply(draft, text) {
        const isApplied = workflow().applyTitle(draft, text)
        if (isApplied) restoring.replaced(draft.title)
        return isApplied
      },
      notice(text, isError, isApplied) {
        if (isApplied) restoring.say(text)
        else (isError ? toast.error : toast.info)(text)
      },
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
    const foundAt = new Map<GenerationKind, number>()
    const settleShown = watchShownResults(ledger, (kind, wasAwaited) => {
      if (!wasAwaited) foundAt.set(kind, Date.now())
      ledgerChanged()
    })
    return { storage, ledger, titles, restoring, previews, foundAt, settleShown }
  }

  const generation: CloudGeneration = {
    store,
    generate: createStepOrdering(needs, store, ledger, kind => opened?.foundAt.get(kind)),
    hasPendingOriginal: (kind, state) => ledger()?.hasPending(kind, state) ?? false,
    isOrdering: () => store.read().ordering.length > 0,
    create,
    leave: kind => results.leave(kind),
    findPaid: async (kind, state) => ledger()?.findPaid(kind, state),
    dropOrder: async (kind, body) => ledger()?.settledMatching(kind, body),
    keepOrder: async (kind, order, state) => ledger()?.keep(kind, order, state, false, () => order.body),
    keepTitle: async (key, from) => opened?.titles.keep(key, from),
    offerToLeaveQuick: isNew => offerToLeave(store, 'quick', isNew),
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

  /** Resumes orders that have reached the cloud although their answers were lost. */
  async function resumeLostOrders({ ledger, titles, foundAt }: NonNullable<typeof opened>, isStill: () => boolean) {
    for (const kind of generationKinds) {
      for (const remix of kind === 'effects' ? [false, true] : [false]) {
        const current = () => (isStill() ? workflow().read() : undefined)
        const found = await ledger.findLost(kind, current, remix)
        if (!isStill()) return
        if (!found) continue
        foundAt.set(kind, Date.now())
        workflow().update(state => bindSubmittedJob(state, state, kind, found, remix))
      }
    }
    void titles.resume()
  }

  /** Looks once for results of jobs that the user has stopped waiting for. */
  async function findMade(mine: NonNullable<typeof opened>) {
    const state = workflow().read()
    const looks = generationKinds.map(async kind => {
      const { pendingJobs, artifacts } = state
      if (pendingJobs[kind]) return []
      const job = await mine.ledger.findMade(kind, state).catch(() => undefined)
      const shown = artifacts[resultKinds[kind]]?.id
      const isShown = shown !== undefined && [job?.artifact_id, job?.library_asset_id].includes(shown)
      return job && !isShown ? [kind] : []
    })
    const made = (await Promise.all(looks)).flat()
    if (opened === mine) store.set({ made })
  }

  return {
    generation,

    /** Opens the stored orders of this user and project, and resumes titles and voice previews. Returns the clean-up. */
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
      void findMade(mine)
      void mine.titles.resume()
      mine.previews.resume().catch(ifOpen(() => toast.error('试听记录未能读取，请检查本地存储')))
      return () => {
        opened = undefined
        waking?.abort()
        results.follow({})
        for (const { dispose } of [mine.ledger, mine.titles, mine.restoring, mine.previews]) dispose()
        const { ordering, made, preparingPortrait, preview } = initialGenerationState
        store.set({ ordering, made, preparingPortrait, preview })
      }
    },

    /** Called after sleep or a lost network: looks for orders whose answers were lost meanwhile. */
    async wake(): Promise<void> {
      const mine = opened
      // Calls that were interrupted by the sleep fail only now: waits for them first.
      await whenState(store, ({ ordering, quick }) => ordering.length === 0 && !quick.busy)
      if (!mine || opened !== mine) return
      waking?.abort()
      waking = new AbortController()
      const { signal } = waking
      const isStill = () => opened === mine && !signal.aborted
      // Retries while the network comes back.
      const read = () => resumeLostOrders(mine, isStill)
      await follow({ read, ended: () => true, everyMs: 3000, patience: 20, signal }).catch(() => {})
      await findMade(mine)
    },

    /** Called with every state of the workflow: polls its pending jobs. */
    watch(state: WorkflowState) {
      results.follow(state.pendingJobs)
      opened?.settleShown(state)
      opened?.restoring.watch(state)
    },
  }
}
