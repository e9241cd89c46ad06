import type { PublishJob, PublishRequest, SocialAccount, SocialPlatform } from '#common/cloud/answers/social.ts'
import { type MetadataDraft, type MetadataRecord, type Outstanding, outstandingOf } from './registry.ts'

/** All that the dialog draws. */
export type PublishSnapshot = Outstanding & {
  open: boolean
  /** An exclusive operation is running. */
  busy: boolean
  error: string
  /** What the error is about, where that matters: the code's poll, the lists after a publish, or a platform's draft. */
  errorAbout?: 'poll' | 'lists' | SocialPlatform
  /** The lists have been read, and nothing was published since: an empty one is really empty. */
  listed: boolean
  accounts: SocialAccount[]
  jobs: PublishJob[]
  /** The form for a new account. */
  platform: SocialPlatform
  label: string
  /** Of the draft on the current tab, or of the pending publish. */
  title: string
  description: string
  selected: string[]
  confirmation: PublishRequest | null
  /** The pending publish is about another video. */
  assetChanged: boolean
  contentPlatform: SocialPlatform
  metadataDrafts: MetadataDraft[]
  metadataStatus: MetadataRecord['status'] | 'loading'
  metadataError: string
  narration: string
}

export const MOST_ACCOUNTS = 4

/** A dialog begins where the one before has left off. */
export function firstSnapshot(outstanding: Outstanding): PublishSnapshot {
  const { pending, adding } = outstanding
  return {
    ...outstandingOf(outstanding),
    open: false,
    busy: false,
    error: '',
    listed: false,
    accounts: [],
    jobs: [],
    platform: adding?.platform ?? 'douyin',
    label: adding?.label ?? '',
    title: pending?.body.title ?? '',
    description: pending?.body.description ?? '',
    selected: [...(pending?.body.account_refs ?? [])],
    confirmation: null,
    assetChanged: false,
    contentPlatform: 'douyin',
    metadataDrafts: [],
    metadataStatus: 'idle',
    metadataError: '',
    narration: '',
  }
}

/** Nothing that would be published can be changed. */
export const isLocked = ({ busy, pending, confirmation }: PublishSnapshot) => Boolean(busy || pending || confirmation)
