import { isAmong } from '../../checks.ts'
import { listOf, optional, recordOf, type Shape, shaped, text } from './shapes.ts'

/** In the order of every list by platform. */
export const socialPlatforms = ['douyin', 'tencent', 'kuaishou', 'xiaohongshu'] as const
export type SocialPlatform = (typeof socialPlatforms)[number]
export const isSocialPlatform = isAmong(socialPlatforms)

export type SocialAccount = {
  account_ref: string
  platform: string
  display_name: string
  /** `user_label`: the name is the note that the user typed. */
  name_source?: string
  status: string
}

/** One scanning of a code; `qr` is absent while it is being prepared. */
export type SocialAuthorization = { id: string; status: string; qr?: string; message?: string }

export type PublishJob = {
  id: string
  platform: string
  title: string
  status: string
  stage?: string
  message?: string
}

/** What is published on one platform; keywords have no "#". */
export type PlatformMetadata = { platform: SocialPlatform; title: string; summary: string; keywords: string[] }

export type PublishRequest = {
  asset_id: string
  account_refs: string[]
  title: string
  description: string
  tags: string[]
  platform_metadata: PlatformMetadata[]
}

/** `script` only where the user has typed the narration. */
export type MetadataInput = { asset_id: string; script?: string; platforms: SocialPlatform[] }

const note = optional(text)
/** Whole or not at all: what isn't listed counts as gone. */
const itemsOf = <Item>(item: Shape) => shaped<{ items: Item[] }>(recordOf({ items: listOf(item) }))

export const readAccounts = itemsOf<SocialAccount>(
  recordOf({ account_ref: text, platform: text, display_name: text, status: text }),
)
export const readPublishes = itemsOf<PublishJob>(
  recordOf({ id: text, platform: text, title: text, status: text, stage: note, message: note }),
)
