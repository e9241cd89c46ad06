import type { PosterBrief, PosterFacts, PosterMaterial } from '#common/posters/orders.ts'
import { angleLabels, type Draft, isMaterialRole, limits, purposeLabels } from '../state/scenes.ts'
import { draft, replacementAssets, state } from '../state/state.ts'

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
  for (const name of factNames) if (values[name]) facts[name] = values[name]
  if (values.fullCopy) facts.full_copy = values.fullCopy
  return facts
}

function materialsOf(): PosterMaterial[] {
  if (state.route === 'remake') {
    const { reference } = state.assets
    const replacements = replacementAssets().map(({ id }) => ({ asset_id: id, role: 'product' as const }))
    return reference ? [{ asset_id: reference.id, role: 'reference' }, ...replacements] : replacements
  }
  return Object.keys(state.assets)
    .filter(isMaterialRole)
    .flatMap(role => {
      const id = state.assets[role]?.id
      return id ? [{ asset_id: id, role }] : []
    })
}

/** What the planner is asked for, from the shown scene, mode, draft and materials. */
export function briefBody(): PosterBrief {
  const { route, mode, capabilities } = state
  const values = draft()
  const isRemake = route === 'remake'
  const isOpen = route === 'moments' && values.scene === '其它创作' && capabilities?.open_scene
  const remakeMode = capabilities?.native_typography ? 'poster_remake' : 'main'
  const count = Number(values.count) || 1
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
