import type { ConsoleRecord } from './records.ts'

/** Prepared materials for conversations: tags, quick replies, customer fields and pictures. */

export type MaterialKind = 'tag' | 'quick_reply' | 'field'
export type GroupKind = 'tag_group' | 'quick_group'
export type Material = ConsoleRecord & { kind: MaterialKind | GroupKind }

export type MaterialScope = 'enterprise' | 'personal'
/** A picture in the materials, without its data. */
export type MaterialAsset = {
  id: string
  name: string
  data?: { mime?: string; width?: number; height?: number }
}

/** A picture's data as base64. */
export type StoredPicture = { name?: string; content_base64: string; data?: { mime?: string } }
/** A picture in the materials with its data. */
export type MaterialPicture = MaterialAsset & StoredPicture
