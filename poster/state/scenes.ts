/*
 * Supplies the fixed tables and the initial form values from which the page's state is built. At
 * the start `sceneDefaults` fills one draft per scene and, for the product scene, another per
 * mode, where `initialRatios` replaces the ratio. `Purpose` comes from the keys of a table, so a
 * new entry there also needs its sentence in the remake guidance.
 */
import type { PosterAngle, PosterMaterialRole, ProductMode } from '#common/posters/orders.ts'
import { type PosterScene, type PosterStep, posterSceneLabels, posterSteps } from '#common/posters/places.ts'

/** Constants of the workspace: labels, limits and default values. */

export { posterAngles, productModes } from '#common/posters/orders.ts'
export { posterStepLabels } from '#common/posters/places.ts'
export const sceneTitles = posterSceneLabels

/** Steps count from 1. */
export type Step = 1 | 2 | 3 | 4
/**
 * Step 1 is entry 0; where `posterSteps` has no entry, the page is `setup`.
 */
export const pageName = (step: Step): PosterStep => posterSteps[step - 1] ?? 'setup'
export const stepOf = (page: PosterStep) => (posterSteps.indexOf(page) + 1) as Step

export const modeLabels: Readonly<Record<ProductMode, string>> = {
  main: '主图',
  scene: '商品场景图',
  angles: '多角度图',
  detail: '详情页组图',
  bundle: '一键整套',
}

export const materialLabels: Readonly<Record<PosterMaterialRole, string>> = {
  product: '商品正面',
  front: '商品正面',
  side: '侧面',
  back: '背面',
  top: '顶部',
  detail: '细节或规格',
  reference: '参考海报',
  person: '人物',
}

/**
 * A role counts if it has a label. `Object.hasOwn` refuses inherited names such as `toString`,
 * which `in` would accept.
 */
export const isMaterialRole = (role: unknown): role is PosterMaterialRole =>
  typeof role === 'string' && Object.hasOwn(materialLabels, role)

export const angleLabels: Readonly<Record<PosterAngle, string>> = {
  front: '正面',
  quarter: '45°',
  detail: '细节',
  side: '侧面',
  back: '背面',
  top: '顶部',
}

/** What a picture can replace in the remake scene, in display order. */
export const purposeLabels = {
  product: '产品',
  person: '人物',
  outfit: '服装',
  background: '场景',
  prop: '道具',
  other: '其他',
} as const
export type Purpose = keyof typeof purposeLabels

/**
 * `dimensions` gives every ratio but `1:1` and `9:16` a height of 1440, so a further one with
 * another height needs its own case there.
 */
export const posterRatios = ['1:1', '3:4', '9:16'] as const

export const limits = {
  replacements: 2,
  screens: 10,
  /** Characters in a text field of one line. */
  line: 120,
  picturesPerPlan: 6,
  versions: 5,
  undoSteps: 30,
  history: 12,
  previewAttempts: 4,
  pollMs: 4000,
  requestMs: 720_000,
  localPictureBytes: 10 * 1024 * 1024,
  noticeMs: 2900,
} as const

const initialScreens = ['商品首屏', '核心卖点', '使用场景', '细节展示'] as const

export const defaultRemakePrompt =
  '以参考图@图片1为复刻基准，保留原图的构图、版式、配色和光影。只替换我指定的内容，其余遵循参考图。文字以我填写的替换文案为准，不新增未提供的信息。'

/** The form's values for a scene or, in the product scene, for a mode. */
export type Draft = {
  name: string
  brief: string
  scene: string
  count: string
  ratio: string
  style: string
  headline: string
  price: string
  benefits: string
  copy: string
  notes: string
  platform?: string
  fullCopy?: string
  start?: string
  end?: string
  conditions?: string
  cta?: string
  contact?: string
  angles?: PosterAngle[]
  modules?: string[]
}
/** The text fields of a draft. */
export type DraftField = Exclude<keyof Draft, 'angles' | 'modules'>

/**
 * Holds only strings, so the shallow copies in `sceneDefaults` share nothing that can be changed
 * in place.
 */
const common: Draft = {
  name: '',
  brief: '',
  scene: '自动按需求设计',
  count: '1',
  ratio: '3:4',
  style: '',
  headline: '',
  price: '',
  benefits: '',
  copy: '',
  notes: '',
}

/** The initial draft of a scene. */
export function sceneDefaults(scene: PosterScene): Draft {
  switch (scene) {
    case 'moments':
      return { ...common }
    case 'remake':
      // This brief equals `remakeReferencePrompt([])`, so `briefAfterChange` takes it as untouched
      // when the first picture is added.
      return { ...common, brief: defaultRemakePrompt, scene: '照版换内容', fullCopy: '' }
    case 'product':
      // Both arrays are new at each call: drafts share them only where `productDraftsOf` links
      // them.
      return { ...common, ratio: '1:1', angles: ['front', 'quarter', 'detail'], modules: [...initialScreens] }
    case 'activity':
      return { ...common, scene: '促销优惠', start: '', end: '', conditions: '', cta: '到店选购', contact: '' }
  }
}

export const initialRatios: Readonly<Record<ProductMode, string>> = {
  main: '1:1',
  angles: '1:1',
  detail: '3:4',
  bundle: '1:1',
  scene: '3:4',
}
