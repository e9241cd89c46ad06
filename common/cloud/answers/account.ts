import type { BrandAsset } from '../../creation/media.ts'
import { recordOf, text } from './shapes.ts'
import { readItems } from './works.ts'

/** The storage space that the account uses. */
export type StorageUsage = {
  used_bytes: number
  /** The space is almost used up. */
  warning: boolean
  last_auto_cleanup_at?: number | null
  auto_cleanup_count_7d?: number
}

/** The account's role in the partner programme. */
export type ReferralSummary = { profile: { user_id: string; name?: string; role_label?: string } }

/** What the user has entered about the business, by category. */
export type StoredContext = {
  categories: readonly { id: string; title: string; values: Record<string, unknown> }[]
  updated_at: number
}

/** A persona for which texts can be written. Earlier versions described the business this way. */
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
