/** The people who can appear in a video: real ones who have agreed, ready-made ones, and the platform's own. */

/** How far a person or one of their photos has come; what the cloud adds later is shown as it is. */
export type PortraitStatus =
  'active' | 'processing' | 'failed' | 'unknown' | 'submitting' | 'awaiting_authorization' | 'expired'

/** A real person of the user's. */
export type PortraitGroup = {
  id: string
  name: string
  status: PortraitStatus
  /** When the code can't be scanned any more, in Unix seconds of the cloud's clock. */
  authorization_expires_at?: number
  /** The cloud's clock when it answered, in Unix seconds. */
  server_time?: number
  /** The code that the person scans to agree, as a picture. */
  qr_data_url?: string
  /** When the record came here, in milliseconds of this machine's clock: the two clocks needn't agree. */
  authorization_received_at?: number
}

/** A photo of a person that videos can use. */
export type PortraitItem = {
  id: string
  group_id: string
  asset_id: string
  name: string
  status: PortraitStatus
}

/** A look of a ready-made person; those with the same `group_name`, or else the same name, show one person. */
export type PortraitPreset = { id: string; name: string; group_name?: string; url: string }

export type PortraitCatalog = {
  groups: readonly PortraitGroup[]
  items: readonly PortraitItem[]
  presets?: readonly PortraitPreset[]
  /** Whether another real person can agree now. */
  authorization_available: boolean
}

export type PortraitGroupRequest = Pick<PortraitGroup, 'id' | 'name'>
export type PortraitLookRequest = Pick<PortraitItem, 'id' | 'group_id' | 'asset_id' | 'name'>

/** A look of one of the platform's people. Its id begins with "platform_". */
export type PlatformPortraitLook = { id: string; name: string; look: string; url: string }

/** One of the platform's people, with at least one look. */
export type PlatformPortrait = {
  id: string
  name: string
  country: string
  gender: string
  /** Years; null where it isn't known. */
  age: number | null
  description: string
  images: readonly PlatformPortraitLook[]
}

export type PlatformPortraitPage = { items: readonly PlatformPortrait[]; total: number; has_more: boolean }

/** What the platform's people are narrowed by; an empty text narrows nothing. */
export type PlatformPortraitFilters = {
  page: number
  search: string
  gender: string
  country: string
  /** Two numbers of years joined by "-". */
  age: string
}
