import type { PlainRecord } from '#common/checks.ts'
import type { GenerationKind, JobProgress } from '#common/creation/jobs.ts'
import { portraitBeautyEnabled } from '#common/creation/portrait.ts'
import { wantsStyle } from '../workflow/effects.ts'
import type { PhotoEditTarget, WorkflowState } from '../workflow/state.ts'

/** What an effects job is made of. */
export type EffectParts = {
  packaging: boolean
  captions: boolean
  music: boolean
  style: boolean
  pip: boolean
  grade: boolean
  remix: boolean
}

/** The parts of a running job, read from the request that it was ordered with. */
export function effectPartsOf(snapshot: PlainRecord): EffectParts {
  if (snapshot.packaging_template)
    return { packaging: true, captions: false, music: true, style: false, pip: false, grade: false, remix: false }
  return {
    packaging: false,
    captions: snapshot.big_text === true,
    music: Boolean(snapshot.bgm_id),
    style: Boolean(snapshot.style || snapshot.custom_style_id),
    pip: Boolean(snapshot.pip),
    grade: Boolean(snapshot.grade),
    remix: snapshot.remix === true,
  }
}

/** The parts that a job ordered now would have. */
export function wantedEffectParts(state: WorkflowState, remix = false): EffectParts & { portrait: boolean } {
  const isPackaged = Boolean(state.packagingTemplate)
  return {
    packaging: isPackaged && !remix,
    captions: !isPackaged && state.bigText,
    music: isPackaged || state.bgm,
    style: !isPackaged && wantsStyle(state),
    pip: !isPackaged && state.pip,
    grade: !isPackaged && state.gradeEnabled,
    remix,
    portrait: portraitBeautyEnabled(state.portraitEnabled) && !remix,
  }
}

type EffectStep = { name: string; state: 'done' | 'active' | 'waiting' }

const stages = [['recognizing', 'planning', 'generating'], ['mixing'], ['validating', 'saving', 'retrieving']]

/** The steps of an effects job in order, with their progress. */
export function effectSteps(parts: EffectParts & { portrait?: boolean }, stage = ''): EffectStep[] {
  // The number of finished phases: 1 grading, 2 captions and style, 3 music.
  const passed = stages.findIndex(group => group.includes(stage)) + 1
  const { packaging, captions, music, style, pip, grade, remix, portrait = false } = parts
  if (remix) return [{ name: '背景音乐', state: passed >= 3 ? 'done' : 'active' }]
  const beautifying = portrait && (stage === '' || stage === 'portrait')
  const state = (done: boolean, active: boolean) => (done ? 'done' : active && !beautifying ? 'active' : 'waiting')
  const captionName = packaging ? '网感包装模板' : captions ? '网感大字' : pip ? '手动画中画' : '普通字幕'
  const steps: (EffectStep | false)[] = [
    portrait && { name: '一键美颜', state: beautifying ? 'active' : 'done' },
    grade && { name: '达芬奇调色', state: state(passed >= 1, true) },
    { name: captionName, state: state(passed >= 2, !grade || passed >= 1) },
    style && { name: '风格包装', state: state(passed >= 2, stage === 'generating') },
    music && { name: packaging ? '配乐与短音效' : '背景音乐', state: state(passed >= 3, passed >= 2) },
  ]
  return steps.filter(step => step !== false)
}

/** The status line of an effects job. */
export function effectStatusText(message: string, progress: JobProgress | undefined, { style }: EffectParts): string {
  if (/重试|重新连接|失败/.test(message)) return message
  const text = progress?.label || message
  const isDrawing = style && progress?.stage === 'generating'
  return isDrawing && /^正在合成(?:网感大字|普通字幕)$/.test(text) ? '正在生成风格包装与字幕' : text
}

export const effectsHeading = ({ remix, music }: EffectParts) =>
  remix ? (music ? '正在添加BGM' : '正在移除BGM') : '智能剪辑'

/** The status line of a one-click video while the network is down. */
export const quickUnreachable = '连接暂不可用，正在查询同一任务'

/** The percentage to show: at most 99 until the job has ended, undefined while it is unknown. */
export const shownPercent = (progress: JobProgress | undefined): number | undefined =>
  progress?.percent === undefined || progress.percent === null ? undefined : Math.min(99, Math.max(0, progress.percent))

/** How long the beautification of a portrait still takes. */
export function remainingText(seconds: number): string {
  const left = seconds < 60 ? `${Math.max(1, Math.ceil(seconds))}秒` : `${Math.ceil(seconds / 60)}分钟`
  return `美颜预计还需${left}，完成后继续包装`
}

type SingleStep = Exclude<GenerationKind, 'effects'> | 'title'

const headings: Record<SingleStep, string> = {
  voice: '正在生成配音',
  avatar: '正在生成数字人视频',
  cover: '正在绘制封面',
  outfit: '正在更换服装',
  title: '正在生成标题和话题',
}

export const generationHeading = (kind: SingleStep, target?: PhotoEditTarget) =>
  kind === 'outfit' && target === 'background' ? '正在更换背景' : headings[kind]

/** The status line of a single step. The cloud treats a new background as an outfit, so its texts are replaced. */
export function generationStatusText(
  kind: SingleStep,
  message: string,
  progress: JobProgress | undefined,
  target?: PhotoEditTarget,
): string {
  const isBackground = kind === 'outfit' && target === 'background'
  if (isBackground && progress?.stage === 'generating') return '正在更换背景'
  if (isBackground && progress?.stage === 'saving') return '正在保存背景照片'
  return progress?.label || message
}
