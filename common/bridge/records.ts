/** The records that cross the bridge. */

export type DesktopSettings = { downloadDirectory?: string }
export type SaveOutcome = { canceled: true } | { canceled: false; path: string }
export type WorkflowDraft = Record<string, unknown>
/** An area of the main window, in CSS pixels of its page. */
export type Bounds = { x: number; y: number; width: number; height: number }
/** `opening`: the user has just opened the screen, and types into the view next. */
export type ViewPlace = Bounds & { opening?: boolean }

export type UploadKind =
  | 'voice'
  | 'voice_source'
  | 'avatar'
  | 'music'
  | 'pip_video'
  | 'pip_image'
  | 'photo'
  | 'outfit_material'
  | 'background_material'
  | 'reference_image'
  | 'reference_video'
  | 'live_video'
  | 'brand_image'

const brandImageCategories = ['logo', 'ip', 'product', 'store', 'qr', 'other'] as const
export type BrandImageCategory = (typeof brandImageCategories)[number]
export const isBrandImageCategory = (value: unknown): value is BrandImageCategory =>
  brandImageCategories.some(category => category === value)

export type UploadRequest = {
  kind: UploadKind
  name: string
  bytes?: Uint8Array
  sideBytes?: Uint8Array
  /** Stands for two files that the user picked; the main process holds them. */
  pairTicket?: string
  idempotencyKey?: string
  expectedSession?: { ownerId: string; generation: number }
  category?: BrandImageCategory
  brandId?: string
}

export type AvatarPairTicket = { ticket: string; hashes: [front: string, side: string] }

export type GeneratedKind = 'audio' | 'avatar' | 'video' | 'image' | 'cover'
export type SavedArtifact = { id: string; path: string; url: string }

export type SupportEntry = { role: 'presales' | 'aftersales'; available: boolean; url?: string }
export type SupportEntries = { items: SupportEntry[] }

export type UpdateState = {
  status:
    | 'idle'
    | 'checking'
    | 'available'
    | 'current'
    | 'unavailable'
    | 'downloading'
    | 'preparing'
    | 'saving'
    | 'installing'
    | 'error'
  currentVersion: string
  version?: string
  progress?: number
  error?: string
  errorPhase?: 'check' | 'install'
  manual?: boolean
}

/** The page sends this back unchanged once it has rendered. */
export type ResourceHandshake = { revision: string; epoch: number; bridge: number; api: number; data: number }

export type RelayState = { state: string; transport: 'cloud-relay' }
export type CompanionRequest = { view: string; topicId?: string; batchId?: string }
export type TourAction = { token: string; action: string }

export type MyContextDocument = {
  categories: { id: string; title: string; preset: boolean; values: Record<string, string> }[]
  updated_at: number
  writable: boolean
}
