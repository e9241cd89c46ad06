import type { GenerationJob, JobLookup } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  type HeartfeltJobBody,
  type HeartfeltJobIntent,
  type HeartfeltOptions,
  type HeartfeltOutput,
  heartfeltBodyFingerprint,
  heartfeltFingerprint,
  heartfeltJobOptions,
  isHeartfeltVideoOf,
} from '#common/heartfelt/options.ts'
import { boundTo } from '#ui/creation/cloud/account.ts'
import { withHeartfeltCopy } from '#ui/creation/model/workflow/heartfelt-words.ts'
import { artifactFromMedia, timeText, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { wasJustFound } from '#ui/creation/orders/just-found.ts'
import { pollJob } from '#ui/creation/orders/results.ts'
import { withHeartfeltVideo } from '#ui/creation/workspace/heartfelt.ts'
import type { Follower } from '#ui/creation/workspace/projects/projects.ts'
import { createStore, whenState } from '#ui/kit/store.ts'
import type { HeartfeltDraft } from '../use-heartfelt-draft.ts'
import type { HeartfeltCaptionLayout } from './stage/layout.ts'

const POLL_MS = 1800
const UNSETTLED = '提交失败，保留原请求后可重试'
/** How many orders without a result a draft remembers. */
const MOST_OPEN = 10

type HeartfeltJobNeeds = {
  draft: HeartfeltDraft
  workspace: {
    openProject(): CreationProject | null
    confirm(assetId: string): Promise<CreationProject>
    flush(): Promise<unknown>
    refresh(): Promise<unknown>
    setFollowing(by: Follower, following: boolean): void
  }
  cloud: {
    /** Uploads the source if the cloud doesn't have it, or not any more. */
    uploadLocal(ids: { reference_id: string }): Promise<{ reference_id: string }>
    order(body: HeartfeltJobBody, key: string): Promise<GenerationJob>
    job(id: string): Promise<GenerationJob>
    jobByKey(key: string): Promise<JobLookup>
    media(id: string): Promise<MediaLink>
  }
  updateWorkflow(change: (state: WorkflowState) => WorkflowState): void
  /** Whether the same account and project are still open. */
  isStill(): boolean
  sayDone(sentence: string): void
  /** Tells a user who is on another screen why there is no video. Without `jobId` its order was refused. */
  sayFailed(reason: string, jobId?: string): void
  uuid(): string
  now?(): number
}

/** The body of the order. Orders are compared by their JSON text, so its fields must keep their order. */
function heartfeltJobBody(
  { id, source_revision }: Pick<CreationProject, 'id' | 'source_revision'>,
  draft: HeartfeltOptions,
  referenceId: string,
  { x, y, scale }: HeartfeltCaptionLayout,
): HeartfeltJobBody {
  const { keepSound, musicId, volume } = draft
  return {
    kind: 'effects',
    project_id: id,
    source_revision,
    reference_id: referenceId,
    heartfelt_options: heartfeltJobOptions({ ...draft, x, y, scale }),
    mute_source: !keepSound,
    ...(musicId && { bgm_id: musicId, bgm_volume: volume }),
  }
}

/**
 * The draft after its clip was uploaded, which gave it another id. Films that were made or ordered of it before still
 * count.
 */
function withClipId(draft: HeartfeltOptions, before: string, id: string): HeartfeltOptions {
  const { asset, output, earlierOutputs, intent, openIntents } = draft
  const renamed = (film: HeartfeltOutput) => ({ ...film, fingerprint: film.fingerprint.replace(before, id) })
  const renamedOrder = (order: HeartfeltJobIntent): HeartfeltJobIntent =>
    order.body.reference_id === before
      ? { ...order, body: { ...order.body, reference_id: id }, fingerprint: order.fingerprint?.replace(before, id) }
      : order
  return {
    ...draft,
    asset: asset && { ...asset, id },
    output: output && renamed(output),
    earlierOutputs: earlierOutputs?.map(renamed),
    intent: intent && renamedOrder(intent),
    openIntents: openIntents?.map(renamedOrder),
  }
}

export type HeartfeltJob = ReturnType<typeof createHeartfeltJob>

/** Orders a heartfelt video, once for the same settings, and follows its job on whatever screen the user is. */
export function createHeartfeltJob(needs: HeartfeltJobNeeds) {
  const { draft, workspace, cloud, updateWorkflow, isStill, sayDone, sayFailed, uuid, now = Date.now } = needs
  const { intent: earlier } = draft.read()
  /** An order without an answer is reported at the next visit: it may have been paid for. */
  const error = earlier && !earlier.jobId && !earlier.terminal ? UNSETTLED : ''
  /** `status` is the text of the button while something runs. */
  const store = createStore({ status: '', percent: undefined as number | undefined, error })
  let submitting = false
  let isUnsent = false
  /** When a lost order was found. */
  let foundAt = 0
  let followed: { id: string; stop(): void } | undefined

  const endIntent = () => draft.save(old => (old.intent ? { ...old, intent: { ...old.intent, terminal: true } } : old))

  function settle(error = '', jobId?: string) {
    followed = undefined
    store.set({ status: '', percent: undefined, error })
    if (error) sayFailed(error, jobId)
  }

  function finish(job: GenerationJob, media: MediaLink) {
    settle()
    const latest = draft.read()
    const { body, fingerprint: ordered } = latest.intent ?? {}
    if (!body || body.reference_id !== latest.asset?.id) return
    const asOrdered = {
      ...latest,
      ...body.heartfelt_options,
      musicId: body.bgm_id ?? '',
      volume: body.bgm_volume ?? latest.volume,
      keepSound: body.mute_source === false,
    }
    const fingerprint = ordered ?? heartfeltFingerprint(asOrdered)
    endIntent()
    const output = { jobId: job.id, assetId: media.asset.id, fingerprint, snapshot: job.snapshot }
    const before = latest.output ? [latest.output, ...(latest.earlierOutputs ?? [])] : []
    draft.save({ output, earlierOutputs: before.filter(({ jobId }) => jobId !== job.id) })
    // If the settings have changed meanwhile, the video isn't the project's current one.
    if (isHeartfeltVideoOf(draft.read(), fingerprint)) {
      const video = { ...artifactFromMedia('video', media, job.snapshot), createdAt: timeText(now() / 1000) }
      updateWorkflow(state => withHeartfeltVideo(state, video, latest.text))
      sayDone('走心视频已生成，可直接下载')
    } else sayDone('走心视频已生成，可在我的作品中下载')
    // Only refreshes the project's outputs; the next start does so, too.
    workspace.refresh().catch(() => {})
  }

  /** Polls the job that the draft names, if it hasn't ended. */
  function follow() {
    const { intent } = draft.read()
    if (!intent?.jobId || intent.terminal || followed?.id === intent.jobId) return
    followed?.stop()
    store.set({ status: '等待生成…', error: '' })
    const heard =
      <Values extends unknown[]>(listener: (...values: Values) => void) =>
      (...values: Values) =>
        void (isStill() && listener(...values))
    const handlers = {
      job: cloud.job,
      media: cloud.media,
      progress: heard(({ progress }: GenerationJob) => store.set({ percent: progress?.percent ?? undefined })),
      status: heard((status: string) => store.set({ status })),
      complete: heard(finish),
      failed: heard((message: string) => {
        settle(message, intent.jobId)
        endIntent()
      }),
    }
    followed = { id: intent.jobId, stop: pollJob(intent.jobId, handlers, POLL_MS) }
  }

  /** Stores the id of the paid job in the draft, so that it is followed again when the project is reopened. */
  function bind(key: string, jobId: string) {
    draft.save(old => (old.intent?.key === key ? { ...old, intent: { ...old.intent, jobId } } : old))
    // If the program ends before this is stored, `findLost` finds the job by the order's key.
    workspace.flush().catch(() => {})
  }

  /** Stores an order of these settings, under the key of an open order for the same video if there is one. */
  function record(pressed: HeartfeltOptions, sourceId: string, layout: HeartfeltCaptionLayout) {
    const project = workspace.openProject()
    if (!project) throw new Error('请登录并选择创作项目')
    const body = heartfeltJobBody(project, pressed, sourceId, layout)
    const { intent, openIntents = [] } = draft.read()
    const open = [...(intent ? [intent] : []), ...openIntents].filter(({ terminal }) => !terminal)
    // The source's revision doesn't count: it has grown when another clip was tried in between.
    const wanted = heartfeltBodyFingerprint(body)
    const earlier = open.find(each => heartfeltBodyFingerprint(each.body) === wanted)
    const key = earlier?.key ?? uuid()
    draft.save({
      intent: { key, body, fingerprint: heartfeltFingerprint(pressed) },
      openIntents: open.filter(each => each !== earlier).slice(0, MOST_OPEN),
    })
    return { key, body, isKnown: earlier !== undefined }
  }

  /**
   * Orders the video of `pressed`. The order is stored first: the upload of its clip may take minutes, and if the program
   * or the session ends meanwhile, the next visit offers to send it.
   */
  async function order(pressed: HeartfeltOptions, sourceId: string, layout: HeartfeltCaptionLayout) {
    const check = () => {
      if (!isStill()) throw new Error('账号或项目已经切换')
    }
    const { uploadLocal, jobByKey } = cloud
    const { confirm, flush } = workspace
    const own = boundTo(check, { uploadLocal, jobByKey, confirm, flush })
    const { key, body, isKnown } = record(pressed, sourceId, layout)
    await own.flush()
    // Before the upload: a video that is paid for needs no clip any more.
    const made = isKnown && (await own.jobByKey(key))
    if (made && made.status !== 'unknown') return bind(key, made.id)

    const { reference_id } = await own.uploadLocal({ reference_id: sourceId })
    const { source_revision } = await own.confirm(reference_id)
    const sent = { ...body, source_revision, reference_id }
    draft.save(old => {
      const { intent, ...renamed } = withClipId(old, sourceId, reference_id)
      return { ...renamed, intent: intent && { ...intent, body: sent } }
    })
    await own.flush()
    isUnsent = false
    // The id of a paid job is stored even after a change of account or project.
    const { id: jobId } = await cloud.order(sent, key)
    bind(key, jobId)
    check()
  }

  return {
    store,
    follow,
    /** Whether an order was pressed and hasn't left yet, because its clip is still being uploaded. */
    isUnsent: () => isUnsent,
    /**
     * Orders the video that the draft describes now, with the subtitles at `layout`. The same settings reuse the pending
     * order's key.
     */
    async submit(layout: HeartfeltCaptionLayout): Promise<void> {
      const pressed = draft.read()
      const { asset } = pressed
      if (submitting || followed || !asset || wasJustFound(foundAt)) return
      submitting = true
      isUnsent = true
      // Also while another page is shown: an order can't be sent once another project is open.
      workspace.setFollowing('heartfelt order', true)
      store.set({ status: '准备素材…', error: '' })
      // Before the upload, during which the user may write the title.
      updateWorkflow(state => withHeartfeltCopy(state, pressed.text))
      try {
        await order(pressed, asset.id, layout)
        follow()
      } catch (error) {
        if (isStill()) settle(cleanBridgeError(error, UNSETTLED))
      } finally {
        submitting = false
        isUnsent = false
        workspace.setFollowing('heartfelt order', false)
      }
    },
    /** Looks up the job of an order whose answer was lost in a kill or while the computer slept. Orders nothing. */
    async findLost(): Promise<void> {
      await whenState(store, ({ status }) => status === '')
      const { intent } = draft.read()
      if (!intent || intent.jobId || intent.terminal) return
      // Without an answer the next press looks it up.
      const job = await cloud.jobByKey(intent.key).catch(() => undefined)
      if (!job || job.status === 'unknown' || submitting || !isStill()) return
      foundAt = Date.now()
      bind(intent.key, job.id)
      follow()
    },
    /**
     * The project is closed. Returns the id of a job that goes on in the cloud; it is followed again when the project is
     * reopened.
     */
    close(): string | undefined {
      const left = followed?.id
      followed?.stop()
      followed = undefined
      return left
    },
  }
}
