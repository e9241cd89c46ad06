import type { BrandAsset } from '../../creation/media.ts'
import { recordOf, text } from './shapes.ts'
import { readItems } from './works.ts'

/** The space that the account's materials take in the cloud. */
export type StorageUsage = {
  used_bytes: number
  /** The space is nearly full. */
  warning: boolean
  last_auto_cleanup_at?: number | null
  auto_cleanup_count_7d?: number
}

/** What the account is in the partner programme. */
export type ReferralSummary = { profile: { user_id: string; name?: string; role_label?: string } }

/** What the user has told about the business, one category a subject. */
export type StoredContext = {
  categories: readonly { id: string; title: string; values: Record<string, unknown> }[]
  updated_at: number
}

/** A person that texts can be written for, as earlier versions described the business. */
export type Persona = {
  id: string
  name?: string
  description?: string
  background?: string
  industry?: string
  solutions?: string
  updated_at: number
}

export const readBrandAssets = readItems<BrandAsset>(recordOf({ id: text, name: text }))
