/*
 * Turns the current scene's draft and materials into the planner's request, and checks the form
 * for what would make that request unusable. Both halves read the shared state. `briefBody` does
 * not validate, so `validate` has to be called first; it returns one message and leaves the field
 * to mark in the plan scope. A remake has its own branch in both halves, as its pictures are
 * referred to by number.
 */
import type { PosterBrief, PosterFacts, PosterMaterial } from '#common/posters/orders.ts'
import { angleLabels, type Draft, isMaterialRole, limits, purposeLabels } from '../state/scenes.ts'
import { draft, planState, replacementAssets, state } from '../state/state.ts'

/**
 * Fields that are sent under their own names. Notes and platform are missing here because
 * `sceneText` works them into the brief.
 */
const factNames = [
  'name',
  'headline',
  'benefits',
  'price',
  'start',
  'end',
  'conditions',
  'cta',
  'contact',
  'style',
  'scene',
] as const

function remakeText({ brief, fullCopy }: Draft): string {
  // Numbers start at 2, as the reference is picture 1. This must match the order in `materialsOf`,
  // or the text would describe the wrong pictures.
  const replacements = replacementAssets().map(
    ({ role = 'product' }, index) => `@图片${index + 2}对应第${index + 2}张图片，用途为${purposeLabels[role]}`,
  )
  return [
    brief,
    '第一张图片是唯一的复刻参考，沿用其版式、构图、配色与光影；其它图片均为需要使用的替换素材，并非都限定为商品',
    ...replacements,
    fullCopy ? '仅使用我提供的替换文案，保留其原文' : '没有填写替换文案时不新增文字，参考图原本无字则保持无字',
  ]
    .filter(Boolean)
    .join('。')
}

function sceneText({ brief, benefits, name, platform, notes }: Draft): string {
  const { product } = state.assets
  const angle = product?.view ? angleLabels[product.view] : '未标注，不能视为已提供其它角度'
  // Falls back to benefits and then the name, so the text has a subject even without a brief.
  // Closing marks are cut before joining: "清新一点。；" becomes "清新一点" and gets a single 。 after it.
  return [brief || benefits || name, product && `商品图可见角度：${angle}`, platform && `图片用途：${platform}`, notes]
    .map(part => (part ?? '').replace(/[。；]+$/, ''))
    .filter(Boolean)
    .join('。')
}

function factsOf(values: Draft): PosterFacts {
  if (state.route === 'remake') {
    return { brief: remakeText(values), ...(values.fullCopy && { full_copy: values.fullCopy }) }
  }
  const facts: PosterFacts = { brief: sceneText(values) }
  // Empty fields are left out rather than sent as empty strings.
  for (const name of factNames) if (values[name]) facts[name] = values[name]
  if (values.fullCopy) facts.full_copy = values.fullCopy
  return facts
}

function materialsOf(): PosterMaterial[] {
  if (state.route === 'remake') {
    const { reference } = state.assets
    // The role chosen by the user is not sent here; `remakeText` puts it into words instead.
    const replacements = replacementAssets().map(({ id }) => ({ asset_id: id, role: 'product' as const }))
    return reference ? [{ asset_id: reference.id, role: 'reference' }, ...replacements] : replacements
  }
  return Object.keys(state.assets)
    .filter(isMaterialRole)
    .flatMap(role => {
      // A slot without a picture id adds nothing to the list.
      const id = state.assets[role]?.id
      return id ? [{ asset_id: id, role }] : []
    })
}

/** The request to the planner, from the current scene, mode, draft and materials. */
export function briefBody(): PosterBrief {
  const { route, mode, capabilities } = state
  const values = draft()
  const isRemake = route === 'remake'
  // The open scene is sent as `custom` only if the host reports the capability; otherwise the
  // scene stays `moments`.
  const isOpen = route === 'moments' && values.scene === '其它创作' && capabilities?.open_scene
  const remakeMode = capabilities?.native_typography ? 'poster_remake' : 'main'
  // An empty, zero or unreadable count becomes 1.
  const count = Number(values.count) || 1
  // Mode, angles and modules have a meaning for products only, so other scenes send fixed values.
  // The lists are copied, which keeps later edits of the draft out of a request already built.
  return {
    kind: 'poster_plan',
    provider: 'qwen',
    brief: {
      scene: isOpen ? 'custom' : route,
      mode: isRemake ? remakeMode : route === 'product' ? mode : 'main',
      ratio: values.ratio,
      facts: factsOf(values),
      count: isRemake ? count : Math.min(count, limits.picturesPerPlan),
      angles: route === 'product' ? [...(values.angles ?? [])] : [],
      modules: route === 'product' ? [...(values.modules ?? [])] : [],
      materials: materialsOf(),
    },
  }
}

/**
 * `field` is absent when no single input can be marked, as with a duplicate picture.
 */
type Fault = { message: string; field?: string }

const isBlank = (text: string | undefined) => !text?.trim()

function remakeFault(): Fault | null {
  const { reference } = state.assets
  const replacements = replacementAssets()
  const { brief } = draft()
  if (!reference) return { field: 'asset-reference', message: '请上传参考图。' }
  if (replacements.length > limits.replacements) return { message: '参考图和替换图片合计最多3张。' }
  // Reference and replacements must give one more id than there are replacements. With reference a
  // and replacements b and a there are 2 ids for 2 replacements, so one is a duplicate.
  if (new Set([reference, ...replacements].map(({ id }) => id)).size <= replacements.length)
    return { message: '同一张图片不能重复添加。' }
  if (isBlank(brief)) return { field: 'brief', message: '请填写复刻要求。' }
  if (brief.includes('[已移除素材]')) return { field: 'brief', message: '复刻要求中有已移除的图片，请更新后再生成。' }
  const numbers = [...brief.matchAll(/@(?:图片|图像|图)\s*(\d+)/g)].map(([, digits = '']) => digits)
  const missing = numbers.find(digits => Number(digits) < 1 || Number(digits) > replacements.length + 1)
  return missing === undefined ? null : { field: 'brief', message: `图片${missing}不存在，请更新复刻要求。` }
}

function productFault(): Fault | null {
  const { assets, mode } = state
  const { angles = [] } = draft()
  if (!assets.product && !assets.front) return { field: 'asset-product', message: '请上传商品图。' }
  // Other modes manage with the one main picture.
  if (mode !== 'angles' && mode !== 'bundle') return null
  // Finds the first chosen side that has no picture. Front, quarter and detail views are not asked
  // for separately.
  const bare = (['side', 'back', 'top'] as const).find(angle => angles.includes(angle) && !assets[angle])
  return bare ? { field: `asset-${bare}`, message: `请上传商品${angleLabels[bare]}图。` } : null
}

function factsFault(unreadDate?: string): Fault | null {
  const { route, mode } = state
  const { name, angles, modules, start, end } = draft()
  if (isBlank(name)) return { field: 'name', message: '请填写名称。' }
  if (route === 'product' && mode === 'angles' && !angles?.length) return { message: '请至少选择一个角度。' }
  if (route === 'product' && (mode === 'detail' || mode === 'bundle') && !modules?.length)
    return { message: '请至少添加一屏详情。' }
  // Comes before the date comparison, which would make no sense with a date that could not be
  // read.
  if (unreadDate) return { field: unreadDate, message: '日期不完整或不存在，请重新填写。' }
  // An offer that starts and ends on the same day passes, and a missing date skips the check.
  if (route === 'activity' && start && end && end < start)
    return { field: 'end', message: '结束日期不能早于开始日期。' }
  return null
}

/** The notice while pictures of the current scene are being read, or "". */
export const readingNotice = (): string =>
  [...state.uploads].some(mark => mark.startsWith(`${state.route}:`)) ? '图片正在读取，请稍候。' : ''

/** Validates the form: returns the first error or "", and stores the field concerned in the plan scope. */
export function validate(unreadDate?: string): string {
  const reading = readingNotice()
  // Reading goes first, because a picture enters the assets only once it is read and would be
  // reported as missing until then. For products, the facts are checked only when the pictures
  // have no fault.
  const fault: Fault | null = reading
    ? { message: reading }
    : state.route === 'remake'
      ? remakeFault()
      : ((state.route === 'product' ? productFault() : null) ?? factsFault(unreadDate))
  // Without a fault this clears the mark of an earlier check.
  planState().errorField = fault?.field
  return fault?.message ?? ''
}
