/*
 * Checks a creation form against the rules of the motion, omni and commerce modes. Each check
 * reads the same facts and returns an empty list when the mode is not its own. Otherwise the list
 * has one entry per rule: the message if the rule is broken, or false if it holds, so whoever
 * shows the list has to drop the false entries.
 */
import { codePointLength, isWhole } from '#common/checks.ts'
import { isLocalMediaId } from '#common/creation/media.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { commerceDurationChoices, subjectRole } from '../models.ts'
import { composeProviderPrompt } from '../prompts.ts'
import type { Facts, Problems } from './facts.ts'

export function motionProblems({ mode, form, capabilities: { adapter, durations }, refs, pictures }: Facts): Problems {
  if (mode !== 'motion') return []
  const { video } = form
  const { duration = 0 } = video ?? {}
  // A local video without a positive duration is not known yet, so the length rule below skips it.
  // A known duration is rounded half up before it is looked up: 4.5 becomes 5, and 4.49 becomes 4.
  const isKnown = video !== null && (!isLocalMediaId(video.id) || duration > 0)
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

export function omniProblems({ mode, form, capabilities, pictures, byRole }: Facts): Problems {
  if (mode !== 'omni') return []
  const { video, storyboard, videoPurpose, providerAudio, shots, duration } = form
  const { adapter, shotPromptLimit } = capabilities
  const isKling = adapter === 'kling_omni'
  const hasFrames = byRole('first_frame').length + byRole('last_frame').length > 0
  const isFilled = shots.every(shot => shot.prompt.trim() !== '' && isWhole(shot.duration, 1, 15))
  const total = shots.reduce((sum, shot) => sum + shot.duration, 0)
  // The count has its own check because `every` also accepts an empty list. The total must match
  // exactly: for a duration of 10, shots of 6 and 4 pass, while 5 and 4 fail.
  const fitsShots = shots.length >= 1 && shots.length <= 6 && isFilled && total === duration
  // Measures the composed prompt that includes the shared parts, not just the text typed for the
  // shot. Without a limit no prompt is too long.
  const isTooLong = (prompt: string) =>
    shotPromptLimit !== undefined &&
    codePointLength(composeProviderPrompt(mode, form, capabilities, prompt)) > shotPromptLimit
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
export function commerceProblems({ mode, form, capabilities, refs, byRole }: Facts, planning: boolean): Problems {
  if (!isCommerceMode(mode)) return []
  const { commerce: brief, resolution, ratio, duration } = form
  const persons = byRole('person')
  const usesPicture = brief.avatarMode === 'image'
  // Outside image mode a leftover `presetId` is ignored. A preset adds one to the image count
  // below: with a limit of 9, 9 references and a preset are refused. It also counts as a person,
  // so it excludes uploaded ones.
  const preset = usesPicture && Boolean(brief.presetId)
  const fitsSettings =
    ['480P', '720P'].includes(resolution) &&
    ['9:16', '16:9'].includes(ratio) &&
    commerceDurationChoices(capabilities).includes(duration)
  // Enabling the director lifts the bans on speech and on a showcase description, but then demands
  // a confirmed script, except while planning.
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
