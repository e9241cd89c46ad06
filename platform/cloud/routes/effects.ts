/*
 * Makes finished films from a source video, with effects, packaging or subtitles, and timelines of
 * its speech. For a film, cutOf gathers picture, sound, inserts and captions into one Cut, which
 * is rendered, stored and added to the project. A timeline job lists the segments of speech, and a
 * later order for effects refers to it by id and names segments by their index. Orders are checked
 * by checkEffects before payment, and bindingsOf resolves the timeline both there and again when
 * the job runs.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { BUILT_IN_EFFECT_STYLES } from '#common/creation/effects.ts'
import { findPackaging } from '../catalog/packaging.ts'
import type { Core } from '../core/core.ts'
import { invalidMedia, type Job, type JobKind, type Stage } from '../core/jobs.ts'
import { type Routes, recordsIn, refusal } from '../core/route.ts'
import { BIG_TEXT, PLAIN_SUBTITLES } from '../studio/captions.ts'
import { type Cut, cutFilm, filmSeconds } from '../studio/film.ts'
import { orderedVideo } from '../studio/generated.ts'
import { gradeFilter } from '../studio/grades.ts'
import { loadPicture } from '../studio/painter.ts'
import { makerOf, type Segment, segmentsOf, speechOf } from '../studio/speech.ts'
import { writeHeadline } from '../writers/texts.ts'
import { stylesOf } from './custom-styles.ts'
import { heartfeltCut, heartfeltOptions } from './heartfelt.ts'

const DAY_SECONDS = 24 * 60 * 60

const filmStages: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 500 },
  { stage: 'preparing', label: '正在准备素材', ms: 400 },
  { stage: 'recognizing', label: '正在识别口播', ms: 500 },
  { stage: 'generating', label: '正在合成画面', ms: 1100 },
  { stage: 'mixing', label: '正在混合声音', ms: 500 },
  { stage: 'saving', label: '正在保存成品', ms: 500 },
]
const timelineStages: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 300 },
  { stage: 'recognizing', label: '正在识别口播', ms: 1200 },
]

const noSpeech = () => refusal(422, '未识别到有效口播', 'NO_TIMED_SPEECH')

/** The order's materials, each with the segments of the timeline during which it is shown. */
function bindingsOf(
  { jobs, clock }: Core,
  { owner, request, at = clock() }: Pick<Job, 'owner' | 'request'> & { at?: number },
) {
  // The time to compare with is the present when an order is checked, but the job's own time when
  // it runs. A timeline that expires while a paid job is waiting therefore doesn't fail it.
  const { pip, reference_id } = request
  if (!isRecord(pip)) return []
  const timeline = jobs.list(owner).find(({ id, kind }) => id === pip.timeline_id && kind === 'timeline')
  const { result, expires_at } = timeline?.end?.result ?? {}
  // The timeline must be of the same video, since its indexes would otherwise point into different
  // speech. The expiry is in seconds and the clock in milliseconds. If no timeline is found,
  // Number gives NaN, the comparison is false and the order is refused.
  const fits = timeline?.request.reference_id === reference_id && Number(expires_at) * 1000 > at
  if (!fits || !isRecord(result)) throw refusal(409, '时间轴已过期，请重新分析')
  const all = result.segments as Segment[]
  return (Array.isArray(pip.bindings) ? pip.bindings : []).map(({ asset_id, segments }: PlainRecord) => {
    // The segments 0 and 2 select the first and third span. An index that is out of range or not a
    // number matches nothing and is dropped, and a binding is refused only if no span is left.
    const spans = Array.isArray(segments) ? segments.flatMap(index => all.filter((_, at) => at === index)) : []
    if (spans.length === 0) throw refusal(422, '画中画时间轴无效')
    return { id: String(asset_id), spans }
  })
}

/** Refuses an invalid order for effects before it is paid for. */
export function checkEffects(core: Core, owner: string, request: PlainRecord) {
  const { grade, style, custom_style_id, packaging_template } = request
  if (request.heartfelt_options !== undefined) heartfeltOptions(request.heartfelt_options)
  if (grade !== undefined && !gradeFilter(grade)) throw refusal(422, '调色模板无效')
  // Object.hasOwn keeps out inherited names such as 'toString', which a plain lookup would find.
  if (style !== undefined && !Object.hasOwn(BUILT_IN_EFFECT_STYLES, String(style))) throw refusal(422, '风格包装无效')
  if (custom_style_id !== undefined && !stylesOf(core, owner).some(({ id }) => id === custom_style_id))
    throw refusal(404, '自定义风格不存在或已删除')
  if (packaging_template !== undefined && !findPackaging(packaging_template)?.entry.available)
    throw refusal(404, '模板不存在或已下架')
  // The bindings themselves aren't needed yet; the call is made for the refusals that it throws.
  bindingsOf(core, { owner, request })
}

/** The jobs for effects, packaging and subtitles, and for the timeline. They are ordered through /v1/jobs. */
export const effectJobs: Routes = core => {
  const { jobs, assets, projects, clock } = core

  function sourceOf({ owner, request: { reference_id: id } }: Job) {
    const file = assets.file(owner, id)
    const { width, height, duration } = assets.get(owner, String(id))
    // Width and height alone would let a still picture through, so the asset must also be a film.
    if (!width || !height || !assets.isFilm(owner, id)) throw invalidMedia()
    const seconds = filmSeconds(duration)
    const speech = speechOf(core, owner, id)
    return { picture: { file, width, height }, seconds, speech, segments: segmentsOf(speech, seconds) }
  }

  /** A generated video without the words that were written on it; undefined when its materials are gone. */
  async function unwritten({ owner, request: { reference_id: id } }: Job): Promise<Cut | undefined> {
    // Only a video generated here can be built again from its order; for other sources the caller
    // keeps the finished file.
    const maker = makerOf(core, owner, id)
    if (maker?.kind !== 'video_generate') return undefined
    const materials = recordsIn(maker.request.materials)
    // Building the video again needs every material, so a single deleted one means that the
    // finished file has to do.
    if (!materials.every(({ asset_id }) => assets.has(owner, String(asset_id)))) return undefined
    const made = await orderedVideo(core, maker)
    // Without subtitles nothing was written on the video, and its file can be used as it is.
    return made.captions?.subtitles.length ? made : undefined
  }

  /** The file with the speech for a film. When only the music changes (`remix`), it is that of the original source. */
  function soundOf(owner: string, { remix, mute_source, reference_id: id }: PlainRecord): string | undefined {
    // A remix of a remix is followed back, order by order, to the last one that doesn't come from
    // an effects job. Using the finished film's own sound would keep the old music under the new.
    // The order reached in the end also decides whether the source is muted.
    const earlier = remix ? makerOf(core, owner, id) : undefined
    if (earlier?.kind === 'effects') return soundOf(owner, earlier.request)
    if (mute_source) return undefined
    const file = assets.file(owner, id)
    return assets.get(owner, String(id)).has_audio ? file : undefined
  }

  function musicOf({ owner, request: { bgm_id, bgm_volume = 0.12, music_enabled } }: Job): Cut['music'] {
    if (bgm_id === undefined || music_enabled === false) return undefined
    // The volume is held between 0 and 1: 1.5 becomes 1, and text that isn't a number becomes 0.
    // Only a missing volume gets the usual 0.12.
    return { file: assets.file(owner, bgm_id), volume: Math.min(1, Math.max(0, Number(bgm_volume) || 0)) }
  }

  function examplePicture({ owner, request: { style, custom_style_id } }: Job): string | undefined {
    // A custom style goes before a built-in one when an order names both.
    const custom = stylesOf(core, owner).find(({ id }) => id === custom_style_id)
    if (custom) return assets.file(owner, custom.cover_asset_id)
    return style === undefined ? undefined : assets.shipped(`styles/${style}.jpg`)
  }

  async function cutOf(job: Job): Promise<Cut> {
    const { owner, request } = job
    if (request.heartfelt_options !== undefined) return heartfeltCut(core, owner, request)
    const { picture, seconds, speech, segments } = sourceOf(job)
    const sound = { speech: soundOf(owner, request), music: musicOf(job) }
    // A remix must leave here, before grading and captions, because its source already contains
    // them and would get them twice.
    if (request.remix) return { seconds, ...sound, picture: { ...picture, untouched: true } }

    const { look } = findPackaging(request.packaging_template) ?? {}
    // A packaging template implies subtitles for any kind of job.
    const isSubtitled = look !== undefined || job.kind === 'subtitles'
    // Subtitles can't do without speech, but large text can: with no segments, an effects film is
    // made without words.
    if (isSubtitled && segments.length === 0) throw noSpeech()
    // New words would lie on top of those already in a generated video, so such a film starts from
    // the picture without them.
    const bare = isSubtitled || request.big_text ? await unwritten(job) : undefined
    const cut = { seconds, ...sound, picture: bare?.picture ?? picture }
    // The corner picture belongs to the captions that were left out, so it is carried over to the
    // new ones.
    const face = bare?.captions?.corner
    if (isSubtitled) {
      // Only a packaging look gets a headline; plain subtitles leave the title undefined.
      const title = look && writeHeadline(speech)
      return { ...cut, captions: { look: look ?? PLAIN_SUBTITLES, title, corner: face, subtitles: segments } }
    }

    const example = examplePicture(job)
    // The picture of a chosen style takes the corner; without a style, the one from the generated
    // video stays.
    const corner = example === undefined ? face : await loadPicture(example)
    return {
      ...cut,
      picture: { ...cut.picture, filter: gradeFilter(request.grade) },
      inserts: bindingsOf(core, job).map(({ id, spans }) => ({
        file: assets.file(owner, id),
        moves: assets.isFilm(owner, id),
        spans,
      })),
      captions: { look: BIG_TEXT, corner, subtitles: request.big_text ? segments : [] },
    }
  }

  const film: JobKind = {
    stages: filmStages,
    async finish(job, signal) {
      const { bytes, facts } = await cutFilm(await cutOf(job), signal)
      // An aborted job must stop before the film is stored, or the project would receive the
      // result of a cancelled order.
      signal.throwIfAborted()
      const asset = assets.fromBytes(bytes, { owner: job.owner, listed: false, kind: 'video', name: '剪辑成片' }, facts)
      projects.addResult(job, 'video', asset)
      return { artifact_id: asset.id }
    },
  }
  // The three kinds share one job; cutOf tells them apart by the fields of the request and, for
  // plain subtitles, by the kind.
  jobs.kind('effects', film)
  jobs.kind('standard_packaging', film)
  jobs.kind('subtitles', film)

  jobs.kind('timeline', {
    stages: timelineStages,
    finish(job) {
      const { segments } = sourceOf(job)
      // A timeline without segments would leave nothing to bind materials to, so the job fails
      // instead.
      if (segments.length === 0) throw noSpeech()
      return { result: { segments }, expires_at: Math.floor(clock() / 1000) + DAY_SECONDS }
    },
  })

  // The function only registers kinds of jobs, so its list of routes is empty.
  return []
}
