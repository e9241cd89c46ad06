/*
 * Collects the messages that explain why a creation form can't be ordered yet. validateCreation
 * derives one set of facts from mode, form and model, and hands it to eight groups of rules that
 * only read it. Each group returns a list in which a rule that holds leaves its message and any
 * other leaves false or undefined. The lists are joined in a fixed order, which is the order users
 * see, then stripped of the empty entries and of repeated messages. Groups for a single kind of
 * mode return nothing in other modes, so they can be called unconditionally.
 */
import { codePointLength, isNumberWithin, isWhole } from '#common/checks.ts'
import { hasExpired, isLocalMediaId } from '#common/creation/media.ts'
import type { CreationModel, MaterialRole, ModelCapabilities } from '#common/creation/models.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import type { CreationForm, Material, ReferenceVideo } from './form.ts'
import {
  allowedMaterialRoles,
  commerceDurationChoices,
  followsReferenceVideo,
  hasExtraPortrait,
  hasFrameMaterial,
  subjectRole,
  usedAudio,
  usedMaterials,
  usedShots,
} from './models.ts'
import {
  composeProviderPrompt,
  pictureReferences,
  promptFingerprint,
  REMOVED_MATERIAL,
  videoReferences,
} from './prompts.ts'

/** The input of all rules, derived once. */
function factsOf(mode: CreationMode, given: CreationForm, { capabilities }: CreationModel) {
  // Pictures and shots that the current settings don't use are dropped before any rule runs.
  // Otherwise shots kept from a custom storyboard would still raise problems after a switch to
  // "single", where nobody sees them. Rules must therefore read this form, not `given`.
  const form = { ...given, refs: usedMaterials(mode, given), shots: usedShots(given) }
  // Worked out from the reduced form. The portrait takes a picture place of its own: with no
  // reference pictures and one portrait, `pictures` is 1 and a prompt may name picture 1.
  const extraPortrait = hasExtraPortrait(form, capabilities)
  const byRole = (role: MaterialRole) => form.refs.filter(material => material.role === role)
  return {
    mode,
    form,
    capabilities,
    refs: form.refs,
    byRole,
    extraPortrait,
    /** How many pictures a prompt can refer to. */
    pictures: form.refs.length + (extraPortrait ? 1 : 0),
    follows: followsReferenceVideo(mode, form, capabilities),
  }
}

/**
 * Taken from the function's result, so a fact added there reaches the rules without a second
 * declaration.
 */
type Facts = ReturnType<typeof factsOf>

/** Rules as `condition && message`, in the order in which users read them. */
type Problems = readonly (string | false | undefined)[]

/** Whether the aspect ratio is accepted by all models. */
const hasUsualRatio = (width = 0, height = 0) => width > 0 && width / height >= 0.4 && width / height <= 2.5

/**
 * Limits in MB are counted in binary units: 10 allows 10,485,760 bytes, so a picture of 11,000,000
 * bytes is too large.
 */
const MEBIBYTE = 1024 * 1024
/** False for an unknown size. */
const isLarger = (bytes: number | undefined, limitMB: number) => bytes !== undefined && bytes > limitMB * MEBIBYTE

/**
 * PCM is accepted only inside a MOV file, even when the model lists it.
 */
function fitsAudioCodec({ audio_codec: codec = '', extension, name }: ReferenceVideo, codecs: readonly string[]) {
  // The name is consulted only when the extension is missing or empty. "A.MOV" counts, because
  // that test ignores case.
  const isMov = extension ? extension === 'mov' : /\.mov$/i.test(name)
  // The model lists the whole family as "pcm", while a file reports a member of it such as
  // "pcm_s16le", hence the prefix.
  const isPcm = codecs.includes('pcm') && codec.startsWith('pcm_') && isMov
  // A codec reported as plain "pcm" is kept out of the direct lookup, which would otherwise accept
  // it in any container.
  return isPcm || (codec !== 'pcm' && codecs.includes(codec))
}

/**
 * In motion mode the result is as long as the video, so the video must also reach the shortest
 * length that the model generates. With a video minimum of 3 and a generation minimum of 5, motion
 * asks for 5 seconds and other modes for 3.
 */
function videoDurations({ mode, capabilities }: Facts): [least: number, most: number] {
  const { videoMinDuration = 3, minDuration = 3, videoMaxDuration, maxDuration = 15 } = capabilities
  return [
    mode === 'motion' ? Math.max(videoMinDuration, minDuration) : videoMinDuration,
    videoMaxDuration ?? maxDuration,
  ]
}

/**
 * A missing minimum becomes 0 and a missing maximum has no bound.
 */
const fitsSize = (side: number | undefined, { videoMinDimension = 0, videoMaxDimension }: ModelCapabilities) =>
  isNumberWithin(side, videoMinDimension, videoMaxDimension ?? Number.POSITIVE_INFINITY)

/** Checks the reference video against the model's limits. Facts that are unknown before the upload are skipped. */
function videoProblems(facts: Facts): Problems {
  const { capabilities: model, form } = facts
  const { video } = form
  // A missing video is no problem here; the motion and omni rules report it where one is required.
  if (!video) return []
  // Missing numbers become 0. Whether such a 0 is a fault or just not known yet is decided below
  // by where the video is.
  const { duration = 0, width = 0, height = 0, size, format = '', fps } = video
  // After the upload a missing fact counts against the video; before it, duration, sides and
  // pixels are judged only when they are above 0.
  const isInCloud = !isLocalMediaId(video.id)
  const hasSize = isInCloud || (width > 0 && height > 0)
  const pixels = width * height
  const [least, most] = videoDurations(facts)
  const { videoMaxMB, videoFormats, videoCodecs, audioCodecs, videoMinPixels, videoMaxPixels, videoMinFPS } = model
  // A model that states no pixel limit never fails this check, whatever the size.
  const tooFew = videoMinPixels !== undefined && pixels < videoMinPixels
  const tooMany = videoMaxPixels !== undefined && pixels > videoMaxPixels
  // The format may be a comma-separated list, of which one matching word is enough: "mov, mp4"
  // passes for a model that takes only "mp4". The trim removes the blank after the comma.
  const isFormat = (word: string) => videoFormats?.includes(word.trim())
  // Codecs and frame rate are checked only for an uploaded video. The size in bytes needs no such
  // guard, because isLarger lets an unknown size pass.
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

const isSide = (pixels: number | undefined) => isNumberWithin(pixels, 300, 4096)
/**
 * Three conditions share one message. A picture of 1000 × 300 has acceptable sides but a ratio of
 * 3.33, above 2.5, and is reported. Unlike a video, a picture of unknown size is reported too,
 * since the ratio check fails on missing sides.
 */
const sizeProblem = ({ name, width, height }: Material) =>
  !(isSide(width) && isSide(height) && hasUsualRatio(width, height)) && `${name} 的图片尺寸不适用`

/** Checks the reference pictures, each and all together. */
function materialProblems({ mode, form, capabilities: model, refs, byRole, ...facts }: Facts): Problems {
  const first = byRole('first_frame').length
  const last = byRole('last_frame').length
  const roles = allowedMaterialRoles(mode, model)
  // A reference video can bring a limit of its own for pictures. With an `imageLimit` of 7 and a
  // `videoImageLimit` of 4, four are allowed beside a video and seven without. A limit of 0 is
  // kept, because `??` replaces only a missing one.
  const limit = (form.video ? model.videoImageLimit : undefined) ?? model.imageLimit
  const { imageMaxMB = 10 } = model
  // Only a sound that the form really uses counts for expiry, so an old upload doesn't block a
  // muted video.
  const used = [...refs, form.video, usedAudio(form)]
  // A lone last frame is accepted only by a model with `tailOnly`. On a model that has neither
  // that nor `lastFrame`, it raises both of the first two messages.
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

/** Checks that pictures and videos in the prompts exist. */
const referenceProblems = ({ form, pictures }: Facts): Problems =>
  [form.prompt, ...form.shots.map(({ prompt }) => prompt)].flatMap(text => [
    (text.includes(REMOVED_MATERIAL) || pictureReferences(text).some(place => place < 1 || place > pictures)) &&
      '提示词引用了已移除的素材，请重新指定参考素材',
    videoReferences(text).some(place => place !== 1 || !form.video) && '提示词引用了不存在的参考视频，请重新指定素材',
  ])

function motionProblems({ mode, form, capabilities: { adapter, durations }, refs, pictures }: Facts): Problems {
  if (mode !== 'motion') return []
  const { video } = form
  const { duration = 0 } = video ?? {}
  // A local video whose duration hasn't been read yet is left alone. An uploaded one with duration
  // 0 is judged, and fails unless the model offers 0.
  const isKnown = video !== null && (!isLocalMediaId(video.id) || duration > 0)
  // The first rule counts the platform portrait as a picture, the `kling_motion` rule counts only
  // reference pictures. Halves round up, so 10.5 seconds need a model that offers 11;
  // targetDuration rounds motion the same way and has to stay in step.
  return [
    (!video || pictures === 0) && '请上传动作视频与人物参考图',
    adapter === 'kling_motion' && refs.length !== 1 && '可灵动作控制需要一张完整场景人物图',
    adapter === 'seedance' &&
      isKnown &&
      !durations.includes(Math.floor(duration + 0.5)) &&
      '动作视频时长无法对应模型支持的生成时长，请先裁剪',
    form.storyboard !== 'single' && '动作迁移不接受分镜',
  ]
}

function omniProblems({ mode, form, capabilities, pictures, byRole }: Facts): Problems {
  if (mode !== 'omni') return []
  const { video, storyboard, videoPurpose, providerAudio, shots, duration } = form
  const { adapter, shotPromptLimit } = capabilities
  const isKling = adapter === 'kling_omni'
  const hasFrames = byRole('first_frame').length + byRole('last_frame').length > 0
  // True for an empty list as well, which is why `fitsShots` also asks for at least one shot.
  const isFilled = shots.every(shot => shot.prompt.trim() !== '' && isWhole(shot.duration, 1, 15))
  const total = shots.reduce((sum, shot) => sum + shot.duration, 0)
  // The sum must match exactly: for 10 seconds, shots of 4 and 6 fit, while 4 and 5 leave a second
  // unfilled.
  const fitsShots = shots.length >= 1 && shots.length <= 6 && isFilled && total === duration
  // Measures the composed prompt for this shot, not just the text typed into it, so a short shot
  // can still be too long because of what is added. Without a `shotPromptLimit` nothing is
  // composed or reported.
  const isTooLong = (prompt: string) =>
    shotPromptLimit !== undefined &&
    codePointLength(composeProviderPrompt(mode, form, capabilities, prompt)) > shotPromptLimit
  // "base" and "feature" are judged by separate rules: the first allows only a single shot and no
  // frames, the second also allows the "smart" storyboard. Both refuse native sound.
  return [
    adapter === 'seedance' &&
      (!video || pictures === 0 || storyboard !== 'single') &&
      'Seedance 全能复刻需要图片与视频参考，目前支持单镜头',
    isKling &&
      video !== null &&
      videoPurpose === 'base' &&
      (storyboard !== 'single' || hasFrames || providerAudio === 'native') &&
      '原视频修改需单镜头、无首尾帧，声音选择原声或关闭',
    isKling &&
      video !== null &&
      videoPurpose === 'feature' &&
      (storyboard === 'custom' || providerAudio === 'native') &&
      '视频动作与镜头参考支持单镜头或智能分镜，声音选择原声或关闭',
    storyboard === 'custom' && !fitsShots && '请填写每个镜头，镜头总时长须等于生成时长',
    storyboard === 'custom' &&
      shots.some(({ prompt }) => isTooLong(prompt)) &&
      `每镜头提示词（含共同要求与素材用途）不能超过${shotPromptLimit}字`,
    isKling && !video && providerAudio === 'original' && '保留原声需要参考视频',
  ]
}

/** `planning`: the director's script is still to come. */
function commerceProblems({ mode, form, capabilities, refs, byRole }: Facts, planning: boolean): Problems {
  if (!isCommerceMode(mode)) return []
  const { commerce: brief, resolution, ratio, duration } = form
  const persons = byRole('person')
  // Person pictures and a chosen preset matter only in this avatar mode; a `presetId` left over
  // from it is ignored in the others.
  const usesPicture = brief.avatarMode === 'image'
  const preset = usesPicture && Boolean(brief.presetId)
  // These scenes accept less than the model may offer, and one message covers resolution, ratio
  // and duration.
  const fitsSettings =
    ['480P', '720P'].includes(resolution) &&
    ['9:16', '16:9'].includes(ratio) &&
    commerceDurationChoices(capabilities).includes(duration)
  // A preset takes up a picture place: with a limit of 9, nine reference pictures and a preset are
  // one too many. It also excludes any person picture, while without it one is allowed. An
  // unconfirmed script is tolerated only while `planning`.
  return [
    byRole(subjectRole(mode)).length === 0 && (mode === 'store_visit' ? '请上传门店图片' : '请上传商品图片'),
    capabilities.family !== 'seedance' && '此场景仅支持 Seedance 2.0 / 2.5',
    !fitsSettings && '请选择此场景支持的画质、画幅与时长',
    (form.video || form.storyboard !== 'single' || form.seed || form.voiceMode !== 'original' || !form.audio) &&
      '此场景使用图片参考与原生声音，不使用参考视频或替换配音',
    !brief.directorEnabled &&
      mode !== 'product_oral' &&
      (brief.speechEnabled || brief.speechText !== '') &&
      '此场景不提供指定口播台词',
    brief.directorEnabled && !planning && !brief.director?.confirmed && '请先完成并确认AI导演脚本',
    mode === 'product_showcase' &&
      ((!brief.directorEnabled && brief.description !== '') || !usesPicture || persons.length > 0) &&
      '商品展示只使用商品图片和生成参数',
    usesPicture &&
      persons.some(({ portrait_status: status }) => status !== 'active') &&
      '请先完成人物形象授权和素材入库',
    refs.length + (preset ? 1 : 0) > capabilities.imageLimit && '图片数量超过所选模型支持范围',
    ((preset && persons.length > 0) || persons.length > 1) && '请选择一个人物形象',
  ]
}

function settingProblems({ mode, form, capabilities, follows }: Facts, checkPrompt: boolean): Problems {
  const { resolutions, durations, ratios, audio, promptLimit } = capabilities
  const isCreative = mode === 'creative'
  // A function, so that the prompt is composed only when the check is wanted and the mode isn't a
  // commerce one.
  const isFitting = () =>
    form.prompt.trim() !== '' && codePointLength(composeProviderPrompt(mode, form, capabilities)) <= promptLimit
  // A form that follows its reference video isn't held to the model's durations and ratios, since
  // its own values don't decide them. The fingerprint differs as soon as what the prompt was
  // written from has changed.
  return [
    !resolutions.includes(form.resolution) && '所选模型不支持当前分辨率，请重新选择',
    !follows && !durations.includes(form.duration) && '所选模型不支持当前时长，请重新选择',
    !follows &&
      !hasFrameMaterial(form, capabilities) &&
      !ratios.includes(form.ratio) &&
      '所选模型不支持当前画幅，请重新选择',
    audio === 'native' && !form.audio && '当前模型生成原生声音，请开启生成声音，或在后期选择静音',
    checkPrompt &&
      !isCommerceMode(mode) &&
      !isFitting() &&
      `提示词（含素材用途与引用）须为1–${promptLimit}字，请精简生成要求`,
    checkPrompt &&
      isCreative &&
      form.promptFrom !== promptFingerprint(form) &&
      '需求或设置已变化，请重新优化或确认使用当前提示词',
    isCreative && form.intent.trim() === '' && '请先描述想生成的视频',
  ]
}

/** Rounds half to even, like the service that cuts the video. */
function roundHalfEven(seconds: number): number {
  // An even `below` stays and an odd one goes up: 12.5 gives 12 and 13.5 gives 14, where
  // Math.round alone would turn 12.5 into 13.
  const below = Math.floor(seconds)
  return seconds - below === 0.5 ? below + (below % 2) : Math.round(seconds)
}

/** The length of the result. */
function targetDuration({ mode, form, follows }: Facts): number {
  const { duration } = form.video ?? {}
  // A video of unknown length can't set the target, so the form's own duration stands in.
  if (!duration || !follows) return form.duration
  // The same 12.5 seconds become 13 in motion mode and 12 elsewhere.
  return mode === 'motion' ? Math.floor(duration + 0.5) : roundHalfEven(duration)
}

function soundProblems(facts: Facts): Problems {
  const { form, capabilities } = facts
  const { seed, voiceMode, audioAsset } = form
  const isSeeded = capabilities.family === 'happyhorse'
  const target = targetDuration(facts)
  // A sound of unknown length counts as 0 seconds and passes the length check.
  const { duration: voice = 0 } = audioAsset ?? {}
  // The seed is text, so the digit test also rejects "-1" and "1.5" before the number is compared
  // with the largest signed 32-bit integer. An uploaded voice may run over by 0.05 seconds: for a
  // target of 12, 12.05 is the limit and 12.6 is refused.
  return [
    seed !== '' && !isSeeded && '当前模型不支持随机种子，请清空该设置',
    seed !== '' &&
      isSeeded &&
      !(/^\d+$/.test(seed) && Number(seed) <= 2_147_483_647) &&
      '随机种子须为 0–2147483647 的整数',
    voiceMode === 'upload' && !audioAsset && '请上传配音文件',
    voiceMode === 'upload' &&
      voice > target + 0.05 &&
      `当前生成时长为${target}秒，配音为${voice.toFixed(1)}秒；请缩短配音或增加生成时长，不会自动裁剪`,
    voiceMode === 'template' && !(form.voiceId && form.speechText.trim()) && '请选择配音音色并填写配音文案',
  ]
}

/**
 * The problems that keep the form from being ordered, without duplicates; empty when it is valid. `checkPrompt` is false
 * before the prompt is written, `planning` true before the director's script is.
 */
export function validateCreation(
  mode: CreationMode,
  form: CreationForm,
  model: CreationModel | undefined,
  checkPrompt = true,
  planning = false,
): string[] {
  // Every rule reads the capabilities, so without them this message stands alone.
  if (!model?.capabilities) return ['此场景暂无可用模型，请联系管理员完成接入']
  const facts = factsOf(mode, form, model)
  const problems = [
    ...settingProblems(facts, checkPrompt),
    ...videoProblems(facts),
    ...materialProblems(facts),
    ...referenceProblems(facts),
    ...motionProblems(facts),
    ...omniProblems(facts),
    ...commerceProblems(facts, planning),
    ...soundProblems(facts),
  ]
  // Repeats arise when several shots break the same reference rule; the Set keeps the first of
  // each. The filter tests the type, not truthiness, so a rule whose condition yields an empty
  // string would leave a blank message. Conditions should be boolean or undefined.
  return [...new Set(problems.filter(problem => typeof problem === 'string'))]
}
