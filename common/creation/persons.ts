/** The people who can appear in videos: real people with their consent, preset ones, and the platform's own. */

/** The state of a person or a photo. Unknown states are shown as they are. */
export type PortraitStatus =
  'active' | 'processing' | 'failed' | 'unknown' | 'submitting' | 'awaiting_authorization' | 'expired'

/** A real person whom the user has added. */
export type PortraitGroup = {
  id: string
  name: string
  status: PortraitStatus
  /** When the QR code expires, in Unix seconds of the cloud's clock. */
  authorization_expires_at?: number
  /** The cloud's clock at the time of the answer, in Unix seconds. */
  server_time?: number
  /** The QR code with which the person gives consent, as a data URL. */
  qr_data_url?: string
  /** When the record arrived, in milliseconds of this machine's clock, which may differ from the cloud's. */
  authorization_received_at?: number
}

/** A photo of a real person for use in videos. */
export type PortraitItem = {
  id: string
  group_id: string
  asset_id: string
  name: string
  status: PortraitStatus
}

/** One look of a preset person. Looks with the same `group_name`, or else the same name, belong to one person. */
export type PortraitPreset = { id: string; name: string; group_name?: string; url: string }

export type PortraitCatalog = {
  groups: readonly PortraitGroup[]
  items: readonly PortraitItem[]
  presets?: readonly PortraitPreset[]
  /** Whether another real person can be added now. */
  authorization_available: boolean
}

export type PortraitGroupRequest = Pick<PortraitGroup, 'id' | 'name'>
export type PortraitLookRequest = Pick<PortraitItem, 'id' | 'group_id' | 'asset_id' | 'name'>

/** One look of a platform person. Its id begins with "platform_". */
export type PlatformPortraitLook = { id: string; name: string; look: string; url: string }

/** A platform person with at least one look. */
export type PlatformPortrait = {
  id: string
  name: string
  country: string
  gender: string
  /** Years; null if unknown. */
  age: number | null
  description: string
  images: readonly PlatformPortraitLook[]
}

export type PlatformPortraitPage = { items: readonly PlatformPortrait[]; total: number; has_more: boolean }

/** The filters of platform people. An empty text doesn't filter. */
export type PlatformPortraitFilters = {
  page: number
  search: string
  gender: string
  country: string
  /** A range of years, such as "20-30". */
  age: string
}
