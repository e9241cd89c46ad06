import type { ConsoleRecord } from './records.ts'

/** What a shop keeps ready for its conversations: tags, quick replies, customers' fields and pictures. */

export type MaterialKind = 'tag' | 'quick_reply' | 'field'
export type GroupKind = 'tag_group' | 'quick_group'
export type Material = ConsoleRecord & { kind: MaterialKind | GroupKind }

export type MaterialScope = 'enterprise' | 'personal'
/** A picture of the enterprise's materials, without its bytes. */
export type MaterialAsset = {
  id: string
  name: string
  data?: { mime?: string; width?: number; height?: number }
}

/** A picture's bytes, as base64 text. */
export type StoredPicture = { name?: string; content_base64: string; data?: { mime?: string } }
/** The same with its bytes. */
export type MaterialPicture = MaterialAsset & StoredPicture
