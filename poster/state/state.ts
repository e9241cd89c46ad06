import type { PosterBrandAsset } from '#common/posters/frame.ts'
import {
  type PosterAngle,
  type PosterCapabilities,
  type PosterMaterialRole,
  type ProductMode,
  posterAngles,
  productModes,
} from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type {
  HistoryRow,
  Item,
  Layer,
  MaterialPicker,
  Materials,
  Picker,
  PlanScope,
  Replacement,
  Result,
  ReturnPicker,
} from './records.ts'
import { type Draft, initialRatios, type Step, sceneDefaults } from './scenes.ts'

/** The whole state of the page. It is only in memory. */
type Stored = {
  route: PosterScene
  mode: ProductMode
  step: Step
  drafts: Record<PosterScene, Draft>
  productDrafts: Record<ProductMode, Draft>
  /** The last aspect ratio chosen in each product mode. */
  productRatios: Record<ProductMode, string>
  sceneAssets: Partial<Record<PosterScene, Materials>>
  /** The following four are indexed by result key. */
  scenePlans: Record<string, PlanScope>
  results: Record<string, Result>
  selected: Record<string, number>
  downloadModes: Record<string, boolean>
  history: HistoryRow[]
  /** Whether detail pictures are shown as one long image. */
  long: boolean
  /** Increases when the user's session is interrupted. Without a new press, nothing more is ordered after that. */
  session: number
  nextId: number
  layerId: number
  brandAssets: PosterBrandAsset[]
  capabilities?: PosterCapabilities
  serviceError: string
  /** The slots whose pictures are being read, as `scene:role`. */
  uploads: Set<string>
  picker: Picker | null
  materialPicker: MaterialPicker | null
  returnPicker: ReturnPicker | null
}

export type PosterState = Stored & {
  /** The materials of the current scene. */
  assets: Materials
  /** Whether the current posters are previewed and saved without the user's layers. */
  downloadOriginal: boolean
}

/** The initial state. */
export function startState(): Stored {
  const drafts = {
    moments: sceneDefaults('moments'),
    remake: sceneDefaults('remake'),
    product: sceneDefaults('product'),
    activity: sceneDefaults('activity'),
  }
  return {
    route: 'product',
    mode: 'main',
    step: 1,
    drafts,
    productDrafts: productDraftsOf(drafts, initialRatios),
    productRatios: { ...initialRatios },
    sceneAssets: {},
    scenePlans: {},
    results: {},
    selected: {},
    downloadModes: {},
    history: [],
    long: false,
    session: 1,
    nextId: 1,
    layerId: 1,
    brandAssets: [],
    serviceError: '',
    uploads: new Set(),
    picker: null,
    materialPicker: null,
    returnPicker: null,
  }
}

export const state = startState() as PosterState
Object.defineProperties(state, {
  assets: {
    get: () => materialsOf(state.route),
    set: (materials: Materials) => {
      state.sceneAssets[state.route] = materials
    },
  },
  downloadOriginal: {
    get: () => state.downloadModes[key()] ?? false,
    set: (original: boolean) => {
      state.downloadModes[key()] = original
    },
  },
})

/** Creates the drafts of the product modes, which share fields through accessors: facts, angles and screens. */
function productDraftsOf(
  drafts: Record<PosterScene, Draft>,
  ratios: Readonly<Record<ProductMode, string>>,
): Record<ProductMode, Draft> {
  const made = {} as Record<ProductMode, Draft>
  const share = (draft: Draft, name: keyof Draft, owner: () => Draft) =>
    Object.defineProperty(draft, name, {
      enumerable: true,
      get: () => owner()[name],
      set: value => Object.assign(owner(), { [name]: value }),
    })
  for (const mode of productModes) {
    const draft = { ...sceneDefaults('product'), ratio: ratios[mode], scene: mode === 'main' ? '卖点展示' : '' }
    for (const name of ['name', 'price', 'benefits'] as const) share(draft, name, () => drafts.product)
    made[mode] = draft
  }
  share(made.bundle, 'angles', () => made.angles)
  share(made.bundle, 'modules', () => made.detail)
  return made
}

/** Resets the drafts of the product modes, except for their aspect ratios. */
export function resetProductDrafts(): void {
  state.productDrafts = productDraftsOf(state.drafts, state.productRatios)
}

/** The key under which results, plans and selections are stored. */
export const resultKey = (scene: PosterScene, mode: ProductMode) => (scene === 'product' ? `product-${mode}` : scene)
export const key = () => resultKey(state.route, state.mode)

export const draft = (): Draft =>
  state.route === 'product' ? state.productDrafts[state.mode] : state.drafts[state.route]

const materialsOf = (scene: PosterScene): Materials => {
  state.sceneAssets[scene] ??= {}
  return state.sceneAssets[scene]
}

/** The plan scope of the current scene and mode. Asynchronous code must keep the one with which it started. */
export function planState(): PlanScope {
  const name = key()
  state.scenePlans[name] ??= {}
  return state.scenePlans[name]
}

/** Whether the user has written or changed this form's caption. */
export const hasOwnCaption = ({ copy }: Draft, { caption }: PlanScope = {}): boolean =>
  copy.trim() !== '' && copy !== caption

export const current = (): Result | undefined => state.results[key()]

export function selectedIndex(): number {
  const last = (current()?.items.length ?? 1) - 1
  return Math.max(0, Math.min(state.selected[key()] ?? 0, last))
}

export const currentItem = (): Item | undefined => current()?.items[selectedIndex()]
export const readyItems = (): Item[] => current()?.items.filter(item => item.status === 'ready') ?? []

/** The picture was not made, so it has to be ordered again. */
export const isMissing = ({ status, receipt }: Item) => status === 'failed' && receipt?.status !== 'succeeded'

export const layers = (): Layer[] => currentItem()?.attachmentDraft ?? []
export const selectedLayer = (): Layer | undefined => layers().find(layer => layer.id === currentItem()?.selectedLayer)

/** The replacement pictures of the remake scene, even if another scene is shown. */
export function replacementAssets(): Replacement[] {
  const materials = materialsOf('remake')
  materials.replacements ??= []
  return materials.replacements
}

/** The angles covered by the current scene's materials. */
export function materialAngles(): PosterAngle[] {
  const { replacements, reference, ...byRole } = state.assets
  const angles = Object.entries(byRole).map(([role, material]) => material?.view || (role as PosterMaterialRole))
  return posterAngles.filter(angle => angles.includes(angle))
}

/** The size of the finished poster in pixels. */
export function dimensions({ fields }: { fields: Pick<Draft, 'ratio'> }): { width: number; height: number } {
  const height = fields.ratio === '1:1' ? 1080 : fields.ratio === '9:16' ? 1920 : 1440
  return { width: 1080, height }
}

/** Deep copy of plain data that shares strings, unlike `structuredClone`: pictures are strings of several megabytes. */
export function clone<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(clone) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, clone(part)])) as Value
}

/** Initialises the layer editor's working copy of each item's layers. */
export function openAttachmentDrafts(): void {
  for (const item of current()?.items ?? []) item.attachmentDraft ??= clone(item.attachments)
}

/**
 * Marks the scene's plans as outdated after a change of the form, so that they aren't ordered. `shared`: the change
 * affects all modes of the product scene.
 */
export function markInputsChanged(scene: PosterScene = state.route, shared = false): void {
  const isConcerned = (name: string) =>
    scene !== 'product' ? name === scene : shared ? name.startsWith('product-') : name === key()
  for (const [name, scope] of Object.entries(state.scenePlans)) {
    if (!isConcerned(name)) continue
    scope.inputVersion = (scope.inputVersion ?? 0) + 1
    scope.planDirty = true
  }
}
