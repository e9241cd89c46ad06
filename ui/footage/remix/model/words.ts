import { cloudNow } from '#common/cloud/time.ts'
import type { RemixCandidate, RemixJob } from '#common/creation/remix.ts'
import { hasChangedSince, isExpired, isSilent, type RemixAsset, type RemixDraft } from './draft.ts'
import { isInTheMaking, isJobRunning, remixErrorMessages, UNKNOWN_OUTCOME, usableVideo } from './job.ts'

/** The duration of an asset, as the lists show it. */
export const lengthText = (duration: number | undefined) => (duration ? `${duration.toFixed(1)} 秒` : '图片')

type Service = { capability: { available: boolean; reason?: string } | null; capabilityError: string }

/** Why nothing can be ordered now; empty when the service is available. */
export const serviceTrouble = ({ capability, capabilityError }: Service): string =>
  capabilityError || (capability?.available ? '' : capability?.reason || '混剪服务暂不可用')

export type OutputFace = { title: string; text: string; mood: 'empty' | 'running' | 'failed' }

/** The message in place of a video that can't be played. */
export function outputFace(
  job: RemixJob | null,
  candidate: RemixCandidate | undefined,
  recovering: boolean,
  now = cloudNow(),
): OutputFace {
  const running = isJobRunning(job)
  const expired = candidate?.status === 'ready' && candidate.asset !== undefined && !usableVideo(candidate, now)
  const isDerived = candidate?.job_id !== undefined && candidate.job_id !== job?.id && isInTheMaking(candidate)
  const failure =
    job?.error === UNKNOWN_OUTCOME
      ? '素材理解结果尚未确认，请查询原任务。'
      : remixErrorMessages(candidate?.error) || remixErrorMessages(job?.error)

  const title = () => {
    if (expired) return '混剪视频已过期'
    if (candidate?.status === 'failed') return '这条混剪视频生成失败'
    if (recovering) return '正在恢复混剪视频…'
    if (running && isDerived) return `正在制作${candidate.name || '混剪视频'}`
    if (running) return job?.progress?.label || '正在制作混剪视频'
    return job?.status === 'failed' ? '混剪未完成' : '混剪视频会出现在这里'
  }
  const text = () => {
    if (failure) return failure
    if (recovering) return '正在查询原混剪任务，请稍候。'
    return running ? '正在处理已提交的素材，请稍候，无需再次提交。' : '添加素材并确认声音，即可开始混剪。'
  }
  const isOver = expired || candidate?.status === 'failed' || (job?.status === 'failed' && !running)
  return { title: title(), text: text(), mood: isOver ? 'failed' : running || recovering ? 'running' : 'empty' }
}

/** The status line below the video while there is neither progress nor an error. */
export function outputNote(job: RemixJob | null, draft: RemixDraft): string {
  if (hasChangedSince(draft)) return '输入已更新；本次预览尚未使用这些修改'
  const made = job?.candidates.length ?? 0
  if (job && made > 0 && made < job.requested_count) return `素材形成了 ${made} 条不同视频，已合并重复结果`
  return '预览后，选择合适的视频'
}

const people = /人物|男人|女人|男性|女性|人像|口播/

/** Whether the materials show people, who may be others than the speaker. */
export const showsPeople = (job: RemixJob | null, { submitted }: RemixDraft) =>
  job?.materials?.some(({ asset_id, description }) => asset_id !== submitted?.source_id && people.test(description)) ??
  false

const footageKinds = [
  'live_video',
  'video',
  'reference_video',
  'pip_video',
  'reference_image',
  'pip_image',
  'photo',
  'cover',
]
const soundKinds = ['live_video', 'video', 'reference_video', 'pip_video', 'avatar']

export type LibraryKind = 'pool' | 'oral' | 'audio'

/** The kinds of asset that the library offers for each purpose, and the text above them. */
export const libraries: Record<LibraryKind, { kinds: readonly string[]; text: string }> = {
  pool: { kinds: footageKinds, text: '选择当前账号的视频或图片。' },
  oral: { kinds: soundKinds, text: '选择带原声的口播视频，主片不同时加入辅助池。' },
  audio: {
    kinds: [...soundKinds, 'music', 'audio', 'voice_source'],
    text: '选择音频或视频声音，视频画面不会自动加入画面素材。',
  },
}

/** The state of an asset in the library: "选择" when it can be chosen, else why not. */
export function choiceState(
  asset: RemixAsset,
  kind: LibraryKind,
  { materials, mode, oral }: RemixDraft,
  now = cloudNow(),
): '已过期' | '没有音轨' | '已添加' | '选择' {
  if (isExpired(asset, now)) return '已过期'
  if (kind !== 'pool' && isSilent(asset)) return '没有音轨'
  const isMaterial = materials.some(({ id }) => id === asset.id)
  const isTalking = mode === 'oral' && oral?.id === asset.id
  if ((kind !== 'audio' && isMaterial) || (kind === 'pool' && isTalking)) return '已添加'
  return '选择'
}

export const isPicture = (kind: string) => /image|photo|cover/.test(kind)
