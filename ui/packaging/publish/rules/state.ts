import type {
  MetadataInput,
  PlatformMetadata,
  PublishJob,
  PublishRequest,
  SocialAccount,
  SocialAuthorization,
  SocialPlatform,
} from '#common/cloud/answers/social.ts'

type PendingPublish = { key: string; body: PublishRequest }

/** The requests whose outcome isn't known, and the code on the screen. */
export type Outstanding = {
  pending: PendingPublish | null
  authorization: SocialAuthorization | null
  adding: { key: string; platform: SocialPlatform; label: string } | null
  refreshing: { key: string; id: string } | null
  /** The account's reference. */
  reauthorizing: string | null
}

export type DraftField = 'title' | 'summary' | 'keywords'

export type MetadataDraft = PlatformMetadata & {
  /** The keyword field as it was typed. */
  keywordText: string
  /** What the user has edited: the AI leaves it alone. */
  dirty: Partial<Record<DraftField, boolean>>
}

/** The drafts for one video with one narration, and the last request for them. */
export type MetadataRecord = {
  key?: string
  input?: MetadataInput
  status: 'idle' | 'unknown' | 'ready' | 'failed'
  error: string
  drafts: MetadataDraft[]
}

const nothingOutstanding: Outstanding = {
  pending: null,
  authorization: null,
  adding: null,
  refreshing: null,
  reauthorizing: null,
}

export function outstandingOf({ pending, authorization, adding, refreshing, reauthorizing }: Outstanding): Outstanding {
  return { pending, authorization, adding, refreshing, reauthorizing }
}

export type PublishRegistry = ReturnType<typeof createPublishRegistry>

/** What outlives a dialog. It belongs to one account and session. */
export function createPublishRegistry() {
  const maps = {
    /** Every publish of the session by its canonical text: the same again has the same key. */
    requests: new Map<string, PendingPublish>(),
    metadata: new Map<string, MetadataRecord>(),
    /** By asset: the narration that the user typed, and the page's at that time. */
    manualNarrations: new Map<string, string>(),
    manualNarrationSources: new Map<string, string>(),
  }
  const registry = {
    scope: '',
    ...nothingOutstanding,
    ...maps,
    enter(scope: string): void {
      if (scope === registry.scope) return
      registry.clear()
      registry.scope = scope
    },
    clear(): void {
      Object.assign(registry, nothingOutstanding)
      for (const map of Object.values(maps)) map.clear()
    },
  }
  return registry
}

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
