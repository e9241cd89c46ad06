import {
  type GenerationKind,
  type GenerationRequest,
  generationKinds,
  type JobProgress,
} from '#common/creation/jobs.ts'
import { cleanBridgeError, isGone, statusOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import {
  atTextRevision,
  generationFingerprint,
  hasQuickVideoFingerprint,
  quickVideoFingerprint,
} from '../model/requests/jobs.ts'
import {
  mergeQuickVideoRun,
  type QuickVideoRun,
  type QuickVideoStage,
  quickVideoRoutes,
  quickVideoStages,
  runKey,
} from '../model/requests/quick-video-run.ts'
import { coverSettings } from '../model/workflow/cover-document.ts'
import { resultKinds, type WorkflowState } from '../model/workflow/state.ts'
import { type TitleDraft, titleDraftOf } from '../model/workflow/title.ts'
import { ORDERED_MS } from '../orders/leaving.ts'
import type { PaidOrder, SentOrder } from '../orders/ledger.ts'
import { checkCoverPictures, type QuickSettingsNeeds, quickVideoSettings } from './quick-settings.ts'
import {
  type JobStage,
  makeStage,
  makeTitle,
  type QuickStageNeeds,
  type QuickTitleNeeds,
  QuickVideoConflict,
  QuickVideoLeft,
  QuickVideoOutdated,
  QuickVideoStopped,
  QuickVideoWaiting,
  type RunHandle,
} from './quick-stages.ts'

export type QuickVideoNeeds = QuickSettingsNeeds &
  QuickStageNeeds &
  QuickTitleNeeds & {
    /** The current workflow. */
    draft(): WorkflowState
    /** The stored run, if there is one. Fails when it can't be read. */
    load(): Promise<QuickVideoRun | undefined>
    /** Resolves once the run would survive a crash. */
    save(run: QuickVideoRun): Promise<void>
    /** Merges the run into the workflow at once, and resolves when that is stored. */
    apply(run: QuickVideoRun): Promise<void>
    navigate(path: string): void
    /** A paid order of a single step with these settings that was left. */
    findPaid(kind: GenerationKind, state: WorkflowState): Promise<PaidOrder | undefined>
    /** Removes such an order once it turns out to have no result: it would stand in the way of `keepOrder`. */
    dropOrder(kind: GenerationKind, body: GenerationRequest): Promise<unknown>
    /** Keeps the order of a step where the step's own button finds it, too. `state`: what it was made from. */
    keepOrder(kind: GenerationKind, order: SentOrder, state: WorkflowState): Promise<unknown>
    /** The same for the title. */
    keepTitle(key: string, from: TitleDraft): Promise<unknown>
    /** Offers the user to stop waiting for a stage after some time. Returns a function that withdraws the offer. */
    offerToLeave(isNew: boolean): () => void
    /** Reports the progress of the run. */
    change(busy: boolean, stage: QuickVideoStage, message: string, progress?: JobProgress): void
    complete(run: QuickVideoRun): void
    failure(message: string): void
    uuid(): string
  }

/** How long a screen is shown before its stage begins, in milliseconds. */
const pauses: Record<QuickVideoStage, number> = {
  voice: 400,
  avatar: 600,
  effects: 600,
  title: 600,
  cover: 0,
  publish: 0,
}

export const isOpen = ({ status }: QuickVideoRun) => status === 'running' || status === 'waiting'
/**
 * Whether the next start with the same settings uses what the run has made. Earlier versions stored neither `outdated` nor,
 * after a failure, `overtaken`: the user may have finished their failed videos by hand.
 */
export const isUnfinished = (run: QuickVideoRun) =>
  isOpen(run) || (run.status === 'failed' && Boolean(run.jobs.voice) && run.outdated === false && !run.overtaken)
export const hasPendingJob = ({ pendingJobs }: WorkflowState) => Object.values(pendingJobs).some(Boolean)

/** The workflow, to be compared with the run's settings: an edit of the copy that was taken back doesn't count. */
const comparedWith = ({ input }: QuickVideoRun, state: WorkflowState) =>
  atTextRevision(state, input.voiceDesign?.text_revision)
const fingerprintFor = (run: QuickVideoRun, state: WorkflowState) => quickVideoFingerprint(comparedWith(run, state))
/** Whether the workflow has the settings that the run was started from. */
const wasStartedFrom = (run: QuickVideoRun, state: WorkflowState) =>
  hasQuickVideoFingerprint(comparedWith(run, state), run.originalFingerprint)

const textRevisionOf = ({ voiceDesign }: WorkflowState) => voiceDesign?.text_revision ?? 0

/**
 * The run with the workflow's present title and cover settings. A cover that is ordered is still taken over as it was
 * ordered. Before its first order a run may not have reached the workflow, which then still has those of the last video.
 */
function withPresentCover(run: QuickVideoRun, state: WorkflowState): QuickVideoRun {
  if (!run.requests?.voice) return run
  const present = Object.fromEntries(coverSettings.map(name => [name, state[name]]))
  const input = { ...run.input, ...present }
  if (quickVideoFingerprint(input) !== fingerprintFor(run, state)) return run
  // With a voice design a title outlives edits of the copy. Once one was taken back, the title may be that of another text.
  const isOfThisText = textRevisionOf(state) === textRevisionOf(run.input)
  return { ...run, input, title: (isOfThisText && state.title) || run.title }
}

/** Whether a start with these settings goes on with `run`. Otherwise it starts a new video, which is paid for anew. */
export const goesOnWith = (run: QuickVideoRun, mode: WorkflowState['effectsMode'], state: WorkflowState) =>
  isUnfinished(run) &&
  run.input.effectsMode === mode &&
  (quickVideoFingerprint(withPresentCover(run, state).input) === fingerprintFor(run, state) ||
    wasStartedFrom(run, state))

/** Whether a left voice has been waited for in vain for as long as a new one may take. */
const isInVain = ({ leftVoice }: QuickVideoRun) => leftVoice !== undefined && Date.now() - leftVoice.since >= ORDERED_MS
/** Whether the run still has no other voice than that: its next start orders one, unless the left one is finished. */
export const mayPayForVoice = (run: QuickVideoRun) =>
  isInVain(run) && !run.artifacts.audio && (run.jobs.voice === run.leftVoice?.jobId || !run.requests?.voice)

/** What the run has from the stages before this one. Its title stays in any case: that depends on the copy alone. */
function madeBefore(stage: JobStage, { jobs, requests = {}, artifacts }: QuickVideoRun) {
  const earlier = quickVideoStages.slice(0, quickVideoStages.indexOf(stage))
  const results: readonly string[] = generationKinds
    .filter(kind => earlier.some(each => each === kind))
    .map(kind => resultKinds[kind])
  const only = <Values extends object>(values: Values, names: readonly string[]) =>
    Object.fromEntries(Object.entries(values).filter(([name]) => names.includes(name))) as Values
  return { jobs: only(jobs, earlier), requests: only(requests, earlier), artifacts: only(artifacts, results) }
}

/** Whether the user has ordered steps or a title since the run stopped. Resuming unasked would replace that work. */
export const isOvertaken = (run: QuickVideoRun, { title }: WorkflowState) =>
  run.overtaken || (run.status === 'waiting' && title !== '' && title !== run.title)

/**
 * Makes a one-click video from the current copy: voice, digital human, effects, title and cover, one after another. The
 * run is stored before and after every order, so that it resumes with the same orders after a crash.
 */
export function createQuickVideoRunner(given: QuickVideoNeeds) {
  const stopping = new AbortController()
  const { signal } = stopping
  const needs = { ...given, snapshot: () => (signal.aborted ? null : given.snapshot()) }
  let busy = false
  /** Ends the work on the present run; the runner itself stays. */
  let leaving = new AbortController()

  function end(stage: QuickVideoStage) {
    busy = false
    if (!signal.aborted) needs.change(false, stage, '')
  }

  function handleOf(started: QuickVideoRun): RunHandle {
    let run = started
    // Until the run is merged once, the workflow may still have the settings from before the run.
    let isLaid = false
    leaving = new AbortController()
    const { signal: left } = leaving

    function guard() {
      signal.throwIfAborted()
      left.throwIfAborted()
      const live = needs.draft()
      if (fingerprintFor(run, live) === quickVideoFingerprint(run.input)) return
      if (isLaid || !wasStartedFrom(run, live)) throw new QuickVideoOutdated('当前文案或配置已变化，旧的一键流程已停止')
    }
    const stored = (write: Promise<void>) =>
      write.catch(() => {
        throw new QuickVideoWaiting('一键进度无法保存，请检查本地存储后继续核对同一请求')
      })

    return {
      run: () => run,
      guard,
      signal: left,
      async keep(change) {
        guard()
        run = { ...run, ...change }
        await stored(needs.save(run))
        // The user may have changed the workflow meanwhile: that must not be overwritten.
        guard()
        await stored(needs.apply(run))
        isLaid = true
      },
      report(message, progress) {
        guard()
        needs.change(true, run.stage, message, progress)
      },
    }
  }

  async function interrupt(run: QuickVideoRun & { error: string }) {
    // If this can't be stored, the run resumes from the state that was stored before.
    await needs.save(run).catch(() => {})
    if (run.error) needs.failure(run.error)
  }

  /** Otherwise a user who goes on step by step would pay for the present stage once more. */
  async function keepForStep(run: QuickVideoRun) {
    const { stage, jobs, requests } = run
    const kind = generationKinds.find(kind => kind === stage)
    const key = runKey(run, stage)
    const body = requests?.[stage]
    const state = mergeQuickVideoRun(needs.draft(), run)
    if (kind && body) await needs.keepOrder(kind, { key, jobId: jobs[stage], body }, state).catch(() => {})
    if (stage === 'title' && !run.title) await needs.keepTitle(key, titleDraftOf(state)).catch(() => {})
  }

  /** Takes over a paid voice with these settings that was left, unless it seems to hang. Returns whether it did. */
  async function takePaidVoice(handle: RunHandle): Promise<boolean> {
    const { input, jobs, requests, leftVoice } = handle.run()
    if (jobs.voice || requests?.voice) return false
    const paid = await needs.findPaid('voice', input).catch(cause => {
      throw new QuickVideoWaiting('上次配音的结果尚未确认，重新打开一键配置可继续核对', { cause })
    })
    if (!paid) return false
    const { jobId, body, isUnderWay } = paid
    const isSame = leftVoice?.jobId === jobId
    if (isSame && isUnderWay && isInVain(handle.run())) return false
    const waits = isSame ? leftVoice : { jobId, since: Date.now() }
    await handle.keep({ jobs: { voice: jobId }, requests: { voice: body }, leftVoice: waits })
    return true
  }

  /** Orders a stage anew if the job that was taken over for it turns out to have no result. */
  async function make(stage: JobStage, handle: RunHandle, isTaken: boolean) {
    try {
      await makeStage(stage, handle, needs)
    } catch (error) {
      if (!isTaken || !(error instanceof QuickVideoConflict || isGone(error))) throw error
      handle.guard()
      const body = handle.run().requests?.[stage]
      if (body) await needs.dropOrder(stage, body)
      await handle.keep(madeBefore(stage, handle.run()))
      await makeStage(stage, handle, needs)
    }
  }

  /** A failed title or cover is reported and skipped, as long as there is one of the two. */
  async function finish(stage: 'title' | 'cover', handle: RunHandle, isTaken: boolean) {
    try {
      await (stage === 'title' ? makeTitle(handle, needs) : make(stage, handle, isTaken))
    } catch (error) {
      if (error instanceof QuickVideoStopped || error instanceof QuickVideoWaiting) throw error
      handle.guard()
      const { title, artifacts } = handle.run()
      if (stage === 'cover' && !title && !artifacts.cover) throw error
      needs.failure(cleanBridgeError(error, '标题封面生成失败'))
    }
  }

  /** `isRetried`: the jobs of a failed run are taken over. */
  async function go(handle: RunHandle, isResumed: boolean, isRetried = false) {
    const first = handle.run().stage
    let withdrawOffer = () => {}

    async function makeAll() {
      for (const stage of quickVideoStages.slice(quickVideoStages.indexOf(first))) {
        await handle.keep({ stage })
        // A job of a later stage than the first was taken over before the run was interrupted.
        const isTaken =
          ((isRetried || stage !== first) && Boolean(handle.run().jobs[stage])) ||
          (stage === 'voice' && (await takePaidVoice(handle)))
        withdrawOffer()
        withdrawOffer = needs.offerToLeave(!isTaken && (!isResumed || stage !== first))
        handle.report(stage === 'publish' ? '正在打开发布步骤' : '正在准备生成任务')
        needs.navigate(quickVideoRoutes[stage])
        await pause(pauses[stage], handle.signal)
        if (stage === 'title' || stage === 'cover') await finish(stage, handle, isTaken)
        else if (stage !== 'publish') await make(stage, handle, isTaken)
        if (stage === 'effects') await pause(500, handle.signal)
      }
      await handle.keep({ status: 'completed' })
      needs.complete(handle.run())
    }
    // A call that hangs mustn't hold a user who leaves.
    const stopped = new Promise<never>((_, reject) => {
      handle.signal.addEventListener('abort', () => reject(handle.signal.reason))
    })
    try {
      await Promise.race([makeAll(), stopped])
    } catch (error) {
      if (!signal.aborted) {
        const left = error instanceof QuickVideoLeft
        const status = error instanceof QuickVideoWaiting ? 'waiting' : 'failed'
        if (status === 'waiting') await keepForStep(handle.run())
        const message = left ? error.message : cleanBridgeError(error, '一键生成失败')
        const run = handle.run()
        // "全自动" reads its settings anew at every start, and can go on from the step that refused them.
        const needsOthers = statusOf(error) === 409 && run.input.effectsMode !== 'auto'
        const outdated = error instanceof QuickVideoOutdated || needsOthers
        await interrupt({ ...run, status, left, outdated, error: message })
      }
    }
    withdrawOffer()
    end(handle.run().stage)
  }

  async function begin(mode: WorkflowState['effectsMode'], last?: QuickVideoRun): Promise<QuickVideoRun> {
    const draft = needs.draft()
    return {
      version: 1,
      id: needs.uuid(),
      originalFingerprint: quickVideoFingerprint(draft),
      input: await quickVideoSettings(draft, mode, needs),
      stage: 'voice',
      status: 'running',
      jobs: {},
      requests: {},
      artifacts: {},
      title: '',
      leftVoice: last?.leftVoice,
    }
  }

  /**
   * A failed run looks at its results again from the first on. What it has to order anew gets new keys. "全自动" follows
   * the account's default settings, which may have changed since, or may be what the run has failed at.
   */
  async function beginAgain(failed: QuickVideoRun): Promise<QuickVideoRun> {
    const again = { ...failed, id: needs.uuid(), stage: 'voice' as const }
    if (failed.input.effectsMode !== 'auto') return again
    const originalFingerprint = fingerprintFor(failed, needs.draft())
    const input = await quickVideoSettings(failed.input, 'auto', needs)
    const isChanged = (kind: JobStage) =>
      generationFingerprint(input, kind) !== generationFingerprint(failed.input, kind)
    const changed = (['effects', 'cover'] as const).find(isChanged)
    return { ...again, originalFingerprint, input, ...(changed && madeBefore(changed, failed)) }
  }

  return {
    /** True when a run was started, or an interrupted one resumed. */
    async start(mode: WorkflowState['effectsMode']): Promise<boolean> {
      if (signal.aborted || busy) return false
      busy = true
      needs.change(true, 'voice', '正在检查生成配置')
      try {
        if (hasPendingJob(needs.draft())) throw new Error('请等待当前生成任务完成')
        const stored = await needs.load()
        const draft = needs.draft()
        // A run that has ordered nothing begins anew: the user may have chosen another cover since.
        const ordered = stored?.requests?.voice || stored?.jobs.voice ? stored : undefined
        const resumed = ordered && goesOnWith(ordered, mode, draft) ? withPresentCover(ordered, draft) : undefined
        const isRetried = resumed?.status === 'failed'
        const first = isRetried ? await beginAgain(resumed) : resumed
        const run = first ?? (await begin(mode, stored))
        if (!run.requests?.cover) await checkCoverPictures(run.input, needs)
        const handle = handleOf(run)
        await handle.keep({
          ...(mayPayForVoice(handle.run()) && { jobs: {}, requests: {} }),
          status: 'running',
          error: undefined,
          overtaken: undefined,
          left: undefined,
        })
        void go(handle, resumed !== undefined, isRetried)
        return true
      } catch (error) {
        end('voice')
        if (!signal.aborted) needs.failure(cleanBridgeError(error, '生成配置不可用'))
        return false
      }
    },

    /** Resumes a run that was interrupted by the end of the program. Fails when the stored run can't be read. */
    async resume(): Promise<void> {
      if (signal.aborted || busy) return
      busy = true
      try {
        const run = await needs.load()
        if (signal.aborted || !run || !isOpen(run) || run.left) return
        if (hasPendingJob(needs.draft())) {
          const error = '请等待当前生成任务完成，再继续一键生成'
          return await interrupt({ ...run, status: 'waiting', error, overtaken: true })
        }
        if (isOvertaken(run, needs.draft())) return
        needs.change(true, run.stage, '正在恢复生成任务')
        await go(handleOf({ ...withPresentCover(run, needs.draft()), status: 'running', error: undefined }), true)
      } finally {
        busy = false
      }
    },

    /**
     * The user has ordered a single step: an interrupted run no longer resumes by itself, and the next start doesn't go on
     * with a failed one.
     */
    async giveWay(): Promise<void> {
      const run = await needs.load()
      if (!signal.aborted && !busy && run && isUnfinished(run)) await needs.save({ ...run, overtaken: true })
    },

    /** Stops waiting for the present stage, which goes on in the cloud. Only `start` resumes the run. */
    leave: () => leaving.abort(new QuickVideoLeft()),

    dispose() {
      stopping.abort(new QuickVideoStopped())
      leaving.abort(signal.reason)
    },
  }
}
