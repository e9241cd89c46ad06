/*
 * Judges the reference video, the reference pictures and the places that prompts name, and answers
 * with one message per broken rule. All three exported functions read the shared facts and change
 * nothing. A fact missing from a video may just not be known before the upload, so many of its
 * checks wait for that, while a picture must have its size from the start. A prompt may name video
 * 1 at most, and pictures from 1 up to the count in the facts.
 */
import { isNumberWithin } from '#common/checks.ts'
import { hasExpired, isLocalMediaId } from '#common/creation/media.ts'
import type { ModelCapabilities } from '#common/creation/models.ts'
import type { Material, ReferenceVideo } from '../form.ts'
import { allowedMaterialRoles } from '../models.ts'
import { pictureReferences, REMOVED_MATERIAL, videoReferences } from '../references.ts'
import { type Facts, hasUsualRatio, isLarger, type Problems } from './facts.ts'

/**
 * Decides by codec and container together, since PCM sound is fine in a MOV file and refused in
 * any other.
 */
function fitsAudioCodec({ audio_codec: codec = '', extension, name }: ReferenceVideo, codecs: readonly string[]) {
  // A given extension outweighs the name, which is only a fallback.
  const isMov = extension ? extension === 'mov' : /\.mov$/i.test(name)
  const isPcm = codecs.includes('pcm') && codec.startsWith('pcm_') && isMov
  // The exclusion of a bare "pcm" keeps that word in the model's list from matching directly and
  // bypassing the MOV condition.
  return isPcm || (codec !== 'pcm' && codecs.includes(codec))
}

/**
 * Returns the bounds in seconds, 3 and 15 if the model states none. Motion takes the stricter of
 * two minimums, because the video's length becomes the length of the result.
 */
function videoDurations({ mode, capabilities }: Facts): [least: number, most: number] {
  const { videoMinDuration = 3, minDuration = 3, videoMaxDuration, maxDuration = 15 } = capabilities
  return [
    mode === 'motion' ? Math.max(videoMinDuration, minDuration) : videoMinDuration,
    videoMaxDuration ?? maxDuration,
  ]
}

const fitsSize = (side: number | undefined, { videoMinDimension = 0, videoMaxDimension }: ModelCapabilities) =>
  isNumberWithin(side, videoMinDimension, videoMaxDimension ?? Number.POSITIVE_INFINITY)

/** The reference video against what the model takes. Of one that is only on this machine some facts aren't known yet. */
export function videoProblems(facts: Facts): Problems {
  const { capabilities: model, form } = facts
  const { video } = form
  if (!video) return []
  const { duration = 0, width = 0, height = 0, size, format = '', fps } = video
  // Separates "missing" from "not known yet": a duration of 0 is reported for an uploaded video
  // and ignored for a local one.
  const isInCloud = !isLocalMediaId(video.id)
  // Both sides are needed before the upload; one alone would give a ratio that means nothing.
  const hasSize = isInCloud || (width > 0 && height > 0)
  const pixels = width * height
  const [least, most] = videoDurations(facts)
  const { videoMaxMB, videoFormats, videoCodecs, audioCodecs, videoMinPixels, videoMaxPixels, videoMinFPS } = model
  const tooFew = videoMinPixels !== undefined && pixels < videoMinPixels
  const tooMany = videoMaxPixels !== undefined && pixels > videoMaxPixels
  // One fitting word of a comma-separated format is enough, with blanks around it ignored.
  const isFormat = (word: string) => videoFormats?.includes(word.trim())
  return [
    (isInCloud || duration > 0) &&
      !isNumberWithin(duration, least, most) &&
      `参考视频时长须为${least}–${most}秒，请先裁剪后上传`,
    videoMaxMB !== undefined && isLarger(size, videoMaxMB) && `参考视频须不超过${videoMaxMB}MB`,
    videoFormats !== undefined && !format.split(',').some(isFormat) && '此模型的参考视频仅支持 MP4 / MOV',
    model.videoMinDimension !== undefined &&
      hasSize &&
      !(fitsSize(width, model) && fitsSize(height, model)) &&
      `参考视频宽高均须为${model.videoMinDimension}–${model.videoMaxDimension} px`,
    (isInCloud || pixels > 0) && (tooFew || tooMany) && '参考视频总像素数超出模型支持范围',
    hasSize && !hasUsualRatio(width, height) && '参考视频宽高比须为2:5至5:2',
    isInCloud &&
      videoCodecs !== undefined &&
      !videoCodecs.includes(video.video_codec ?? '') &&
      '参考视频编码须为 H.264 / H.265，请转换格式或重新上传',
    isInCloud &&
      audioCodecs !== undefined &&
      video.has_audio &&
      !fitsAudioCodec(video, audioCodecs) &&
      '参考视频音轨须为 AAC / MP3（MOV 也支持 PCM），请转换或重新上传',
    isInCloud &&
      videoMinFPS !== undefined &&
      !isNumberWithin(fps, videoMinFPS, model.videoMaxFPS ?? Number.POSITIVE_INFINITY) &&
      `参考视频帧率须为${videoMinFPS}–${model.videoMaxFPS} fps`,
  ]
}

/**
 * Each side of a picture has to lie between 300 and 4096 pixels, whatever the model.
 */
const isSide = (pixels: number | undefined) => isNumberWithin(pixels, 300, 4096)
/**
 * A picture of 4000 × 1000 passes the side check but not the ratio of at most 2.5, and gets the
 * same message as one that is too small.
 */
const sizeProblem = ({ name, width, height }: Material) =>
  !(isSide(width) && isSide(height) && hasUsualRatio(width, height)) && `${name} 的图片尺寸不适用`

/** The reference pictures, one by one and together. */
export function materialProblems({ mode, form, capabilities: model, refs, byRole, ...facts }: Facts): Problems {
  const first = byRole('first_frame').length
  const last = byRole('last_frame').length
  const roles = allowedMaterialRoles(mode, model)
  // The limit for pictures beside a video applies only when there is a video and the model states
  // one; otherwise the general limit holds.
  const limit = (form.video ? model.videoImageLimit : undefined) ?? model.imageLimit
  const { imageMaxMB = 10 } = model
  const used = [...refs, form.video, form.audioAsset]
  // A last frame normally needs a first one, unless the model has `tailOnly`. Comparing the number
  // of distinct ids with the number of pictures finds repeats: two pictures with the id "a" give 1
  // < 2. Size, weight and format are reported by picture name, so one picture can bring several
  // messages.
  return [
    last > 0 && !model.lastFrame && '当前模型不支持尾帧，请移除尾帧或更换模型',
    (first > 1 || last > 1 || (last > 0 && first === 0 && !model.tailOnly)) && '首尾帧各限一张；当前模型尾帧需要首帧',
    mode === 'creative' && facts.extraPortrait && refs.length > 0 && '平台人物参考与首尾帧请择一使用',
    refs.some(({ role }) => !roles.includes(role)) && '参考图用途不适用当前模型，请调整素材用途',
    new Set(refs.map(({ id }) => id)).size < refs.length && '同一素材不能重复引用',
    facts.pictures > limit && '参考图片超过当前组合的数量上限，请调整素材',
    ...refs.map(sizeProblem),
    ...refs.flatMap(({ name, size, format = '' }) => [
      isLarger(size, imageMaxMB) && `${name} 超过参考图片大小限制（${imageMaxMB}MB）`,
      /webp/i.test(format) && `${name} 请转换为 JPG 或 PNG`,
    ]),
    used.some(asset => asset && hasExpired(asset.expires_at)) && '参考素材已过期，请重新上传',
  ]
}

/** What the prompts name must be there. */
export const referenceProblems = ({ form, pictures }: Facts): Problems =>
  [form.prompt, ...form.shots.map(({ prompt }) => prompt)].flatMap(text => [
    (text.includes(REMOVED_MATERIAL) || pictureReferences(text).some(place => place < 1 || place > pictures)) &&
      '提示词引用了已移除的素材，请重新指定参考素材',
    videoReferences(text).some(place => place !== 1 || !form.video) && '提示词引用了不存在的参考视频，请重新指定素材',
  ])
