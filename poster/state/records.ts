import type {
  PosterAngle,
  PosterMaterialRole,
  PosterOrder,
  PosterPanel,
  PosterPlan,
  PosterReceipt,
  ProductMode,
} from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type { Draft, Purpose } from './scenes.ts'

/** The records that the page keeps in its state. */

/** A picture that the user gave: from the library, or from this machine until planning uploads it. */
export type Material = {
  id: string
  name: string
  /** What the page shows. */
  url: string
  kind?: string
  /** The angle that the picture shows. */
  view?: PosterAngle | ''
  [measure: string]: unknown
}
export type Replacement = Material & { role?: Purpose }
/** One scene's materials by role, shared by all product modes. */
export type Materials = Partial<Record<PosterMaterialRole, Material>> & { replacements?: Replacement[] }

/** Everything is in pixels of the finished poster. */
type LayerBox = { id: number; x: number; y: number; w: number; h: number }

export type TextLayer = LayerBox & {
  type: 'text'
  text: string
  /** A role of the font table, or whatever a model wrote. */
  font: string
  fontSize: number
  bold: boolean
  color: string
  shadow: boolean
  shadowColor: string
  shadowBlur: number
  shadowX: number
  shadowY: number
  stroke: boolean
  strokeColor: string
  strokeWidth: number
  /** What follows comes with the text that is part of a poster, never with the user's own layers. */
  weight?: number
  lineHeight?: number
  exactLines?: readonly string[]
  lineOffsets?: readonly number[]
  backing?: boolean
  backingColor?: string
  textPadding?: number
  regionBackground?: string | null
  regionRadius?: number
}
/** A text without shadow and outline, and how these begin when they are switched on. */
export const plainText = {
  shadow: false,
  shadowColor: '#ffffff',
  shadowBlur: 6,
  shadowX: 2,
  shadowY: 3,
  stroke: false,
  strokeColor: '#ffffff',
  strokeWidth: 2,
} as const

export type ImageLayer = LayerBox & {
  type: 'image'
  role: '图片' | 'Logo' | '二维码'
  name: string
  /** A data address. */
  src: string
  /** Width divided by height. */
  aspect: number
  sourceAssetId?: string
}
export type Layer = TextLayer | ImageLayer

export type ItemStatus = 'pending' | 'submitting' | 'running' | 'loading' | 'ready' | 'failed' | 'unknown'

/** One picture of a result. */
export type Item = {
  label: string
  kind: ProductMode
  fields: Draft
  panel: PosterPanel
  status: ItemStatus
  revision: number
  /** Earlier versions, oldest first, each without versions of its own. */
  versions?: Item[]
  key?: string
  /** What is ordered under the key: sent again, it has to be the same to the letter. */
  order?: PosterOrder
  job_id?: string
  receipt?: PosterReceipt
  artifact_id?: string
  /** The finished picture as a data address; on the screen it is drawn from `pictureAddress`. */
  src?: string
  /** The asset that `src` was read from. */
  shownAsset?: string
  baseLayers: TextLayer[]
  attachments: Layer[]
  copyEdited?: boolean
  error?: string
  previewAttempts?: number
  /** The layer editor's own: its working list, what is selected in it, and the way back. */
  attachmentDraft?: Layer[]
  selectedLayer?: number | null
  layerUndo?: Layer[][]
}

export type ResultStatus = 'running' | 'loading' | 'unknown' | 'ready' | 'partial' | 'failed'

/** One batch of pictures that was ordered together. */
export type Result = {
  id: number
  fields: Draft
  plan: PosterPlan
  items: Item[]
  status: ResultStatus
  progress?: number
}

/** Planning and its troubles, for one result key. */
export type PlanScope = {
  /** The last planning request ended without a definite answer: it is asked for, and the scene is locked until then. */
  planUnknown?: boolean
  pendingPlan?: PosterPlan
  preparing?: boolean
  preparationStage?: string
  confirming?: boolean
  error?: string
  /** The draft field, or "asset-" and a role, that the error belongs to. */
  errorField?: string
  regenerateIndex?: number
  retryIndexes?: number[]
  revisionPrompt?: string
  inputVersion?: number
  planDirty?: boolean
  /** The text of the box "调整要求". */
  rewriteText?: string
  'download-scope'?: string
  'download-format'?: string
}

export type HistoryRow = {
  id: number
  route: PosterScene
  mode: ProductMode
  key: string
  title: string
  status: ResultStatus
  first: Item | undefined
  count: number
  job: Result
}

/** The open brand asset picker. */
export type Picker = {
  /** `layer` for the editor, else the material role that it fills. */
  role: 'layer' | PosterMaterialRole
  category: string
  search: string
  limit: number
  viewToken: string
}
export type ReturnPicker = Pick<Picker, 'role' | 'category'>

type MaterialChoice =
  | { local: true; name: string; dataUrl: string; url: string }
  | { local?: false; brandId: string; id: string; name: string; url: string }

/** The open material picker. */
export type MaterialPicker = {
  role: PosterMaterialRole | 'replacement'
  scene: PosterScene
  /** The scene's own map and list, not copies. */
  assets: Materials
  replacements: Replacement[] | null
  step: 'type' | 'image'
  purpose: Purpose | null
  source: 'local' | 'library'
  selected: MaterialChoice | null
  pendingBrandId: string | null
  selectionLoading: boolean
  selectionError: string
  selectionRequest: string
  search: string
  limit: number
  loading: boolean
  libraryError: string
  busy: boolean
  view: string
}
