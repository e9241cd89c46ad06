import type { StoredPicture } from './files.ts'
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

/** The same with its bytes. */
export type MaterialPicture = MaterialAsset & StoredPicture
