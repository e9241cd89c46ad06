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

/** The types of the page's state. */

/** A picture provided by the user: from the library, or a local one that is uploaded for planning. */
export type Material = {
  id: string
  name: string
  /** The displayed picture. */
  url: string
  kind?: string
  /** The angle that the picture shows. */
  view?: PosterAngle | ''
  [measure: string]: unknown
}
export type Replacement = Material & { role?: Purpose }
/** One scene's materials by role, shared by all product modes. */
export type Materials = Partial<Record<PosterMaterialRole, Material>> & { replacements?: Replacement[] }

/** In pixels of the finished poster. */
type LayerBox = { id: number; x: number; y: number; w: number; h: number }

export type TextLayer = LayerBox & {
  type: 'text'
  text: string
  /** A font role; may be an unknown one, written by a model. */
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
  /** The following properties are only set in base layers, not in the user's own. */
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
/** Defaults: no shadow and no outline, and their initial settings when switched on. */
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
  /** A data URL. */
  src: string
  /** Width divided by height. */
  aspect: number
  sourceAssetId?: string
}
export type Layer = TextLayer | ImageLayer

export type ItemStatus = 'pending' | 'submitting' | 'running' | 'loading' | 'ready' | 'failed' | 'unknown'

/** A poster's printed words that the user can correct. */
export type Words = Readonly<Record<'headline' | 'benefits' | 'price', string>>

/** One picture of a result. */
export type Item = {
  label: string
  kind: ProductMode
  fields: Draft
  panel: PosterPanel
  status: ItemStatus
  revision: number
  /** Earlier versions, oldest first, without nested versions. */
  versions?: Item[]
  key?: string
  /** The order belonging to the idempotency key; a repeated request must be identical. */
  order?: PosterOrder
  job_id?: string
  /** The session in which the user has pressed the button. */
  session?: number
  /** The cloud doesn't know the order, which may only be delayed: it is sent again under its own key. */
  isLost?: boolean
  receipt?: PosterReceipt
  artifact_id?: string
  /** The finished picture as a data URL; displayed through `pictureAddress`. */
  src?: string
  /** The id of the asset in `src`. */
  shownAsset?: string
  baseLayers: TextLayer[]
  attachments: Layer[]
  /** The words from before the user's corrections, if there are any. */
  copyEdited?: Words
  /** A request about texts that wasn't ordered at the first press of "修改这张". */
  heldWish?: string
  error?: string
  previewAttempts?: number
  /** The state of the layer editor: unconfirmed layers, selection and undo history. */
  attachmentDraft?: Layer[]
  selectedLayer?: number | null
  layerUndo?: Layer[][]
}

export type ResultStatus = 'running' | 'loading' | 'unknown' | 'ready' | 'partial' | 'failed'

/** A batch of pictures ordered together. */
export type Result = {
  id: number
  fields: Draft
  plan: PosterPlan
  items: Item[]
  status: ResultStatus
  progress?: number
}

/** The state of planning and ordering, for one result key. */
export type PlanScope = {
  /** The outcome of the last planning request is unknown: it is polled, and the scene is locked meanwhile. */
  planUnknown?: boolean
  /** A plan from the form that hasn't been ordered yet. */
  freshPlan?: PosterPlan
  /** The plan whose pictures are being ordered. */
  pendingPlan?: PosterPlan
  preparing?: boolean
  preparationStage?: string
  confirming?: boolean
  error?: string
  /** The field with the error: a field of the draft, or `asset-<role>`. */
  errorField?: string
  regenerateIndex?: number
  retryIndexes?: number[]
  revisionPrompt?: string
  inputVersion?: number
  planDirty?: boolean
  /** The text of the field "调整要求". */
  rewriteText?: string
  /** The caption that came with the last plan: any other one is the user's own. */
  caption?: string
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

/** The state of the open library picker. */
export type Picker = {
  /** `layer` in the editor, otherwise the role of the material. */
  role: 'layer' | PosterMaterialRole
  category: string
  search: string
  limit: number
  viewToken: string
  selectionRequest: string
}
export type ReturnPicker = Pick<Picker, 'role' | 'category'>

type MaterialChoice =
  | { local: true; name: string; dataUrl: string; url: string }
  | { local?: false; brandId: string; id: string; name: string; url: string }

/** The state of the open material picker. */
export type MaterialPicker = {
  role: PosterMaterialRole | 'replacement'
  scene: PosterScene
  /** References to the scene's own objects, not copies, to detect that they were replaced. */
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
