import { isAmong } from '../../checks.ts'
import { listOf, optional, recordOf, type Shape, shaped, text } from './shapes.ts'

/** In the display order of all lists. */
export const socialPlatforms = ['douyin', 'tencent', 'kuaishou', 'xiaohongshu'] as const
export type SocialPlatform = (typeof socialPlatforms)[number]
export const isSocialPlatform = isAmong(socialPlatforms)

export type SocialAccount = {
  account_ref: string
  platform: string
  display_name: string
  /** `user_label`: the name is a note that the user entered. */
  name_source?: string
  status: string
}

/** A login by QR code. `qr` is absent while the code is being prepared. */
export type SocialAuthorization = { id: string; status: string; qr?: string; message?: string }

export type PublishJob = {
  id: string
  platform: string
  title: string
  status: string
  stage?: string
  message?: string
}

/** The texts for one platform. Keywords have no "#". */
export type PlatformMetadata = { platform: SocialPlatform; title: string; summary: string; keywords: string[] }

export type PublishRequest = {
  asset_id: string
  account_refs: string[]
  title: string
  description: string
  tags: string[]
  platform_metadata: PlatformMetadata[]
}

/** `script`: only if the user typed the narration. */
export type MetadataInput = { asset_id: string; script?: string; platforms: SocialPlatform[] }

const note = optional(text)
/** A broken row fails the whole list: an account or a publication that is missing would count as deleted. */
const itemsOf = <Item>(item: Shape) => shaped<{ items: Item[] }>(recordOf({ items: listOf(item) }))

export const readAccounts = itemsOf<SocialAccount>(
  recordOf({ account_ref: text, platform: text, display_name: text, status: text }),
)
export const readPublishes = itemsOf<PublishJob>(
  recordOf({ id: text, platform: text, title: text, status: text, stage: note, message: note }),
)
