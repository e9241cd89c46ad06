import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CommerceBrief, CreationForm, DirectorScript, DirectorShot } from './form.ts'
import { inEffect, subjectRole, usedMaterials } from './models.ts'

type PictureFacts = {
  asset_id: string
  scene: string
  observations: readonly string[]
  readable_text: readonly string[]
  unknowns: readonly string[]
}

/** The state of a script request, which has two stages: the pictures are analysed, then the script is written. */
export type DirectorResult = {
  requestKey: string
  stage: 'visual' | 'script'
  /** The status of the stage, or `interrupted` when the script was never begun. */
  status: string
  facts?: { images: readonly PictureFacts[] }
  script?: DirectorScript
  message?: string
}

/** A text request as it is looked up; `not_found` when the cloud doesn't know its key. */
export type TextRequestRecord = { status: string; result?: unknown }

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && [...value].every(text => typeof text === 'string')
const textsOf = (value: unknown) => (Array.isArray(value) ? value.filter(text => typeof text === 'string') : [])

/** Parses the model's JSON answer, with or without a Markdown code fence around it. */
function replyOf({ result }: TextRequestRecord): unknown {
  const outer: unknown = JSON.parse(String(isRecord(result) && result.text))
  const raw = String(isRecord(outer) && outer.raw).trim()
  return JSON.parse(raw.replace(/^```(?:json)?\s*/, '').replace(/\s*```$/, ''))
}

function readFacts(record: TextRequestRecord): PictureFacts[] {
  try {
    const reply = replyOf(record)
    const images = isRecord(reply) && Array.isArray(reply.images) ? reply.images : [reply].flat()
    return images.flatMap((image: unknown) => {
      if (!isRecord(image) || typeof image.asset_id !== 'string') return []
      const { asset_id, scene, observations, readable_text, unknowns } = image
      return {
        asset_id,
        scene: typeof scene === 'string' ? scene : '',
        observations: textsOf(observations),
        readable_text: textsOf(readable_text),
        unknowns: textsOf(unknowns),
      }
    })
  } catch {
    return []
  }
}

const isShot = (shot: unknown): shot is DirectorShot =>
  isRecord(shot) &&
  Number.isFinite(shot.start) &&
  Number.isFinite(shot.end) &&
  typeof shot.visual === 'string' &&
  typeof shot.dialogue === 'string' &&
  ['silent', 'on_camera', 'voiceover'].includes(String(shot.voice)) &&
  isTextList(shot.asset_ids)

const isScript = (script: unknown): script is DirectorScript & PlainRecord =>
  isRecord(script) &&
  [script.theme, script.perspective, script.music].every(text => typeof text === 'string') &&
  isTextList(script.questions) &&
  Array.isArray(script.shots) &&
  script.shots.length > 0 &&
  [...script.shots].every(isShot)

function readScript(record: TextRequestRecord): DirectorScript | undefined {
  try {
    const reply = replyOf(record)
    return isScript(reply) ? reply : undefined
  } catch {
    return undefined
  }
}

/** Combines the records of both stages. */
export function parseDirectorResult(
  requestKey: string,
  visual: TextRequestRecord,
  script: TextRequestRecord,
): DirectorResult {
  const stage = script.status === 'not_found' ? 'visual' : 'script'
  const looked = visual.status === 'succeeded'
  const result = { requestKey, stage, ...(looked && { facts: { images: readFacts(visual) } }) } as const
  if (stage === 'visual') return { ...result, status: looked ? 'interrupted' : visual.status }
  if (script.status !== 'succeeded') return { ...result, status: script.status }
  const plan = readScript(script)
  return plan
    ? { ...result, status: 'succeeded', script: plan }
    : { ...result, status: 'failed', message: '导演策划回执格式不完整，原始结果已保留，请主动重新策划' }
}

/** Whether the shots of a mode's script may have speech. */
export const hasSpeech = (mode: CreationMode): boolean => mode !== 'product_showcase'

/** Why a script doesn't fit the current form. */
export function directorScriptIssues(script: DirectorScript, mode: CreationMode, { refs }: CreationForm): string[] {
  const usable = refs.filter(({ role }) => role === subjectRole(mode)).map(({ id }) => id)
  if (script.shots.length === 0) return ['导演稿暂无镜头内容']
  return script.shots.flatMap(({ asset_ids, voice, dialogue }, index) => [
    ...(asset_ids.some(id => !usable.includes(id)) ? [`镜头 ${index + 1} 引用的图片已不在当前素材中`] : []),
    ...(!hasSpeech(mode) && (voice !== 'silent' || dialogue !== '') ? ['商品展示不安排口播，请切换商品口播类型'] : []),
  ])
}

const isNear = (a: number, b: number) => Math.abs(a - b) <= 0.01 + 1e-9

/** Whether the shots follow each other from the beginning to `total` without a gap. */
const fillsTime = (shots: readonly DirectorShot[], total: number) =>
  shots.every(({ start, end }, index) => isNear(start, shots[index - 1]?.end ?? 0) && end > start) &&
  isNear(shots.at(-1)?.end ?? 0, total)

/** The script with its shots stretched or shortened to fill the video, in hundredths of a second. */
export function retimeShots(script: DirectorScript, total: number): DirectorScript {
  const { shots } = script
  const known = shots.every(({ start, end }) => Number.isFinite(start) && Number.isFinite(end))
  // Every shot gets at least one hundredth; the rest is distributed in proportion to the lengths.
  const rest = Math.round(total * 100) - shots.length
  if (shots.length === 0 || !(rest >= 0) || !Number.isFinite(total) || !known || fillsTime(shots, total)) return script
  const lengths = shots.map(({ start, end }) => Math.max(0, end - start))
  const sum = lengths.reduce((all, length) => all + length, 0)
  const shares = lengths.map(length => (sum === 0 ? rest / shots.length : (rest * length) / sum))
  const units = shares.map(share => 1 + Math.floor(share))
  const left = rest + shots.length - units.reduce((all, unit) => all + unit, 0)
  const byFraction = shares
    .map((share, index) => ({ index, fraction: share - Math.floor(share) }))
    .sort((a, b) => b.fraction - a.fraction || a.index - b.index)
  for (const { index } of byFraction.slice(0, left)) units[index] = (units[index] ?? 0) + 1

  let spent = 0
  const timed = shots.map((shot, index) => {
    const start = spent
    spent += units[index] ?? 0
    return { ...shot, start: start / 100, end: spent / 100 }
  })
  return { ...script, shots: timed }
}

/** The length of a shot in seconds, as text. */
export const shotSeconds = ({ start, end }: DirectorShot) => String(Math.round((end - start) * 100) / 100)

/** Changes the length of one shot and shifts the later ones. */
export function resizeShot(script: DirectorScript, index: number, seconds: number): DirectorScript {
  const resized = script.shots[index]
  if (!resized || !(seconds > 0) || !Number.isFinite(seconds)) return script
  const exact = (time: number) => Math.round(time * 1e6) / 1e6
  const change = seconds - (resized.end - resized.start)
  const shots = script.shots.map((shot, place) => {
    if (place < index) return shot
    return { ...shot, start: exact(shot.start + (place > index ? change : 0)), end: exact(shot.end + change) }
  })
  return { ...script, shots }
}

/** The spoken text of the video. */
export function directorSpeechText({ director, speechEnabled, speechText, description }: CommerceBrief): string {
  if (!director) return speechEnabled ? speechText : description
  return director.script.shots
    .filter(({ voice }) => voice !== 'silent')
    .map(({ dialogue }) => dialogue)
    .join('\n')
}

/** The fingerprint of everything that a script depends on. */
export function directorFingerprint(mode: CreationMode, form: CreationForm, commerce = inEffect(form.commerce)) {
  const { modelId: model, resolution, duration, ratio, audio } = form
  const { director: _, ...brief } = commerce
  const refs = usedMaterials(mode, form).map(({ id, role }) => ({ id, role }))
  return JSON.stringify({ mode, model, resolution, duration, ratio, audio, brief, refs })
}

/** Whether a script was planned for the form. Older fingerprints also hold what plays no part. */
export const isPlannedFor = (source: string, mode: CreationMode, form: CreationForm): boolean =>
  source === directorFingerprint(mode, form) || source === directorFingerprint(mode, form, form.commerce)
