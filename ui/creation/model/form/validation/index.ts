/*
 * Decides whether a form can be ordered and, if not, lists the reasons for the user. The facts are
 * derived once and passed to the rule groups: those for settings and sound are here, those for
 * materials and for single modes come from the neighbouring modules. The order of the calls in
 * validateCreation is the order of the messages.
 */
import { codePointLength } from '#common/checks.ts'
import type { CreationModel } from '#common/creation/models.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import type { CreationForm } from '../form.ts'
import { hasFrameMaterial } from '../models.ts'
import { composeProviderPrompt, promptFingerprint } from '../prompts.ts'
import { type Facts, factsOf, type Problems } from './facts.ts'
import { materialProblems, referenceProblems, videoProblems } from './materials.ts'
import { commerceProblems, motionProblems, omniProblems } from './modes.ts'

function settingProblems({ mode, form, capabilities, follows }: Facts, checkPrompt: boolean): Problems {
  const { resolutions, durations, ratios, audio, promptLimit } = capabilities
  const isCreative = mode === 'creative'
  // Evaluated late, because composing the prompt is needed only if `checkPrompt` is set and the
  // mode isn't a commerce one.
  const isFitting = () =>
    form.prompt.trim() !== '' && codePointLength(composeProviderPrompt(mode, form, capabilities)) <= promptLimit
  // Duration and ratio of the form are skipped when the reference video determines the result;
  // frame material lifts the ratio check alone.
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

/** Half a second goes to the even neighbour, as the service that cuts the video does it. */
function roundHalfEven(seconds: number): number {
  const below = Math.floor(seconds)
  // The remainder is 1 for an odd number, which lifts 13.5 to 14, and 0 for an even one, which
  // leaves 12.5 at 12.
  return seconds - below === 0.5 ? below + (below % 2) : Math.round(seconds)
}

/** How long the video will be. */
function targetDuration({ mode, form, follows }: Facts): number {
  const { duration } = form.video ?? {}
  // Without a known video length, or when the result doesn't follow the video, the chosen duration
  // counts.
  if (!duration || !follows) return form.duration
  // Motion rounds halves up instead: 12.5 seconds become 13.
  return mode === 'motion' ? Math.floor(duration + 0.5) : roundHalfEven(duration)
}

function soundProblems(facts: Facts): Problems {
  const { form, capabilities } = facts
  const { seed, voiceMode, audioAsset } = form
  const isSeeded = capabilities.family === 'happyhorse'
  const target = targetDuration(facts)
  const { duration: voice = 0 } = audioAsset ?? {}
  // Only an uploaded voice is measured against the target, with 0.05 seconds of tolerance; a
  // template needs just a voice and some text that isn't blank.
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
 * Why a video can't be ordered with this form, each reason once and the first one first; nothing when it can.
 * Without `checkPrompt` the prompt is still to be written, with `planning` the director's script.
 */
export function validateCreation(
  mode: CreationMode,
  form: CreationForm,
  model: CreationModel | undefined,
  checkPrompt = true,
  planning = false,
): string[] {
  // No rule can be judged without capabilities, so nothing is added to this message.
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
  // Drops the rules that didn't apply, then repeats; a Set keeps the order in which messages were
  // first added.
  return [...new Set(problems.filter(problem => typeof problem === 'string'))]
}
