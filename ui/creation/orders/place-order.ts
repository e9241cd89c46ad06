import type { GenerationJob, GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import type { Store } from '#ui/kit/store.ts'
import { avatarJobBody, coverJobBody, effectsJobBody, outfitJobBody, voiceJobBody } from '../model/requests/bodies.ts'
import { generationFingerprint } from '../model/requests/fingerprints.ts'
import { bindSubmittedJob, withOrderError } from '../model/requests/jobs.ts'
import { isAccountChangeError } from '../model/requests/settling.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { effectiveAvatarId } from '../model/workflow/photo-edits.ts'
import { projectRef, type WorkflowState } from '../model/workflow/state.ts'
import type { WorkspaceState } from '../workspace/projects.ts'
import type { Workflow } from '../workspace/workflow-store.ts'
import type { PendingGenerationLedger } from './ledger.ts'
import type { GenerationState } from './state.ts'

export type StepNeeds = {
  workflow(): Workflow
  workspace(): Pick<WorkspaceState, 'loading' | 'active'> & { flush(): Promise<unknown> }
  speech(): SpeechCapabilityState
  call: CloudCall
  job(id: string): Promise<GenerationJob>
  assets(): Promise<readonly { id: string; kind: string; name: string }[]>
  saveCopyHistory(content: string, title?: string): Promise<unknown>
  /** From 0 up to 1. */
  random?(): number
}

/** How long an order waits for the search for what it would make. */
const SEARCH_MS = 10_000

/** Every notice about a cover replaces the one before. */
const coverNotice = { id: 'cover-generation-result' }
export const noticeOf = (kind: GenerationKind) => (kind === 'cover' ? coverNotice : {})

/** Has a picture fetched again that was made and then lost on its way. It costs nothing. */
export const recoverPicture = (call: StepNeeds['call'], jobId: string) =>
  call('POST', `/v1/photo-edit/jobs/${jobId}/recover`)

/** Adds a copy that is being spoken to the user's history. */
export async function saveCopy(cloud: Pick<StepNeeds, 'saveCopyHistory'>, { copy, copyTitle = '' }: WorkflowState) {
  try {
    await cloud.saveCopyHistory(copy, copyTitle.slice(0, 160))
  } catch (error) {
    const why = cleanBridgeError(error, '')
    toast.error(why ? `文案历史保存失败：${why}` : '文案历史保存失败')
  }
}

/** What is ordered: the state that it is made from, and the request once it is needed. */
type Prepared = { state: WorkflowState; body(): GenerationRequest }

/** Orders single steps. `ledger` answers the open ledger, or nothing while nobody is signed in. */
export function createStepOrdering(
  needs: StepNeeds,
  store: Store<GenerationState>,
  ledger: () => PendingGenerationLedger | undefined,
) {
  const { call, random = Math.random } = needs
  const now = () => needs.workflow().read()

  function isProjectOpen({ projectId, creationMode = 'digital' }: WorkflowState): boolean {
    const { loading, active } = needs.workspace()
    return !loading && active?.mode === 'digital' && active.id === projectId && creationMode === 'digital'
  }

  async function anyMusic(): Promise<Partial<WorkflowState>> {
    const tracks = (await needs.assets()).filter(({ kind }) => kind === 'music')
    const track = tracks[Math.floor(random() * tracks.length)]
    if (!track) throw new Error('暂无可用背景音乐，请先上传或选择曲目')
    return { bgmId: track.id, bgmTrack: track.name }
  }

  /** Nothing when the user has changed what is ordered while the cloud was asked about it. */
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
    const music = await anyMusic()
    if (!isUnchanged()) return undefined
    needs.workflow().update(music)
    const chosen = now()
    return { state: chosen, body: () => effectsJobBody(chosen, remix) }
  }

  /**
   * Whether the film or cover is paid for already: right after an update, or on another machine, the workflow has to find
   * it first, and a quick press would pay for it again.
   */
  async function isFoundAgain(kind: GenerationKind, state: WorkflowState, remix: boolean): Promise<boolean> {
    const role = kind === 'cover' ? 'cover' : kind === 'effects' && !remix ? 'video' : undefined
    if (!role || state.artifacts[role]) return false
    const late = () => new Error('The search takes too long to be waited for')
    await within(SEARCH_MS, needs.workflow().searched(role), late).catch(() => {})
    return now().artifacts[role] !== undefined
  }

  async function recoverIfLost(jobId: string): Promise<void> {
    // Following the job tells what is wrong with it.
    const job = await needs.job(jobId).catch(() => undefined)
    if (job?.error === 'IMAGE_DOWNLOAD_FAILED') await recoverPicture(call, jobId)
  }

  function report(kind: GenerationKind, ordered: WorkflowState, remix: boolean, error: unknown) {
    const message = cleanBridgeError(error, '提交失败，请重试')
    const isSame = () => generationFingerprint(now(), kind, remix) === generationFingerprint(ordered, kind, remix)
    // The other screens say themselves what is missing before anything can be ordered, and neither a lost connection nor
    // a sign-in that has ended says anything of the order.
    const wasOrdered = kind === 'effects' || (statusOf(error) !== 0 && !isAccountChangeError(error))
    if (wasOrdered && !ledger()?.hasPending(kind, ordered, remix) && isSame())
      needs.workflow().update(state => withOrderError(state, kind, message))
    toast.error(kind === 'cover' && !ordered.coverRecipe ? '生成失败' : message, noticeOf(kind))
  }

  function begin(kind: GenerationKind, remix: boolean) {
    const { ordering, status, jobs } = store.read()
    store.set({
      ordering: [...ordering, kind],
      status: { ...status, [kind]: '等待生成…' },
      jobs: { ...jobs, [kind]: undefined },
      ...(kind === 'effects' && { remix }),
    })
    if (kind === 'cover') dismissToast(coverNotice.id)
    needs.workflow().update(state => withOrderError(state, kind))
  }

  return async (kind: GenerationKind, { remix = false, retry = false } = {}): Promise<boolean> => {
    const workflow = needs.workflow()
    let state = now()
    const refuse = (sentence: string) => {
      toast.error(sentence)
      return false
    }
    if (kind === 'avatar' && !isProjectOpen(state)) return refuse('数字人项目正在切换，请稍后重试')
    const { quick, ordering } = store.read()
    if (!workflow.hydrated || quick.busy || ordering.includes(kind) || state.pendingJobs[kind]) return false
    if (kind === 'cover' && workflow.isTextTaskBusy()) return false
    const opened = ledger()
    if (!opened) return refuse('请登录桌面客户端后生成')

    begin(kind, remix)
    try {
      const isPaid = await isFoundAgain(kind, state, remix)
      if (opened !== ledger()) return false
      if (isPaid) return true
      const prepared = await prepare(kind, state, remix)
      if (!prepared || opened !== ledger()) return false
      state = prepared.state
      const submitted = await opened.submit(kind, state, remix, prepared.body, retry)
      if (!submitted || opened !== ledger()) return false
      if (kind === 'outfit' || kind === 'cover') await recoverIfLost(submitted.jobId)
      if (opened !== ledger()) return false
      needs.workflow().update(current => bindSubmittedJob(current, state, kind, submitted, remix))
      if (kind === 'voice') void saveCopy(needs, state)
      return true
    } catch (error) {
      if (opened === ledger()) report(kind, state, remix, error)
      return false
    } finally {
      if (opened === ledger()) store.set({ ordering: store.read().ordering.filter(step => step !== kind) })
    }
  }
}
