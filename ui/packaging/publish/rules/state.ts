import type {
  MetadataInput,
  PlatformMetadata,
  PublishJob,
  PublishRequest,
  SocialAccount,
  SocialAuthorization,
  SocialPlatform,
} from '#common/cloud/answers/social.ts'
import { deepEqual } from '#common/deep-equal.ts'

type PendingPublish = {
  key: string
  body: PublishRequest
  /** The cloud has accepted it: sent again, it publishes nothing. */
  taken?: boolean
}

/** The requests with an unknown outcome, and the QR code on the screen. */
export type Outstanding = {
  pending: PendingPublish | null
  authorization: SocialAuthorization | null
  adding: { key: string; platform: SocialPlatform; label: string } | null
  refreshing: { key: string; id: string } | null
  /** The reference of the account that is being authorized again. */
  reauthorizing: string | null
}

export type DraftField = 'title' | 'summary' | 'keywords'

export type MetadataDraft = PlatformMetadata & {
  /** The keyword field as it was typed. */
  keywordText: string
  /** The fields that the user has edited; the AI doesn't overwrite them. */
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

type AccountForm = Pick<PublishSnapshot, 'platform' | 'label'>
const emptyForm: AccountForm = { platform: 'douyin', label: '' }

export function outstandingOf({ pending, authorization, adding, refreshing, reauthorizing }: Outstanding): Outstanding {
  return { pending, authorization, adding, refreshing, reauthorizing }
}

export type PublishRegistry = ReturnType<typeof createPublishRegistry>

const emptyContents = () => ({
  ...nothingOutstanding,
  ...emptyForm,
  /** Deduplicates publishes: the requests with their idempotency keys, by canonical text. */
  requests: new Map<string, PendingPublish>(),
  metadata: new Map<string, MetadataRecord>(),
  /** By asset: the drafts that the user has edited, as they were last shown. */
  edited: new Map<string, readonly PlatformMetadata[]>(),
  /** By asset: the narration that the user typed, and the page's own at that time. */
  manualNarrations: new Map<string, string>(),
  manualNarrationSources: new Map<string, string>(),
  /** By asset: the accounts that were chosen for it. */
  selections: new Map<string, string[]>(),
})

function losesWork({ pending, requests, edited }: ReturnType<typeof emptyContents>): boolean {
  const published = [...requests.values()].flatMap(({ taken, body }) => (taken ? body : []))
  const isPublished = (assetId: string, draft: PlatformMetadata) =>
    published.some(body => body.asset_id === assetId && body.platform_metadata.some(each => deepEqual(each, draft)))
  return pending !== null || [...edited].some(([id, drafts]) => drafts.some(draft => !isPublished(id, draft)))
}

/** The user in a scope, which is an `accountKey`. */
const userOf = (scope: string) => scope.slice(0, Math.max(0, scope.lastIndexOf(':')))

/**
 * The state that outlives a publish dialog, kept per user, also across a sign-out. When another user signs in, only the
 * first one's publishes are kept: without their idempotency keys they could go out twice.
 */
export function createPublishRegistry() {
  /** The contents of the users who aren't signed in. */
  const others = new Map<string, ReturnType<typeof emptyContents>>()
  const registry = {
    /** The account and session that are signed in. */
    scope: '',
    ...emptyContents(),
    enter(scope: string): void {
      if (scope === registry.scope) return
      const user = userOf(scope)
      others.set(userOf(registry.scope), { ...registry })
      for (const [other, { pending, requests }] of others)
        if (user && other !== user) others.set(other, { ...emptyContents(), pending, requests })
      Object.assign(registry, emptyContents(), others.get(user), { scope })
      others.delete(user)
    },
    /**
     * Whether closing the window would lose a publish with an unknown outcome, or texts that a user has edited and that
     * weren't published: both are in memory only.
     */
    isUnsaved: (): boolean => [registry, ...others.values()].some(losesWork),
  }
  return registry
}

/** Why the lists were read when that failed. What was done before has succeeded: the user mustn't do it again. */
export type ListsError = 'lists' | 'bound' | 'published'

/** The state of the dialog. */
export type PublishSnapshot = Outstanding & {
  open: boolean
  /** An exclusive operation is running. */
  busy: boolean
  error: string
  /** What the error is about, where that matters: polling for the QR code, the lists, or a platform's draft. */
  errorAbout?: 'poll' | ListsError | SocialPlatform
  /** The last reading of the lists has succeeded, and nothing was published since: an empty list is really empty. */
  listed: boolean
  accounts: SocialAccount[]
  jobs: PublishJob[]
  /** The form for a new account. */
  platform: SocialPlatform
  label: string
  /** The title of the current tab's draft, or of the pending publish. */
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

/** The error if it is about the lists, which are then being read again. */
export const listsErrorOf = ({ errorAbout: about }: Pick<PublishSnapshot, 'errorAbout'>): ListsError | undefined =>
  about === 'lists' || about === 'bound' || about === 'published' ? about : undefined

export const MOST_ACCOUNTS = 4

/** The initial state. Requests that an earlier dialog has left open are taken over. */
export function firstSnapshot(kept: Outstanding & AccountForm): PublishSnapshot {
  const { pending, adding, platform, label } = kept
  return {
    ...outstandingOf(kept),
    open: false,
    busy: false,
    error: '',
    listed: false,
    accounts: [],
    jobs: [],
    platform: adding?.platform ?? platform,
    label: adding?.label ?? label,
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

/** Whether the content is locked, because it is being confirmed or published. */
export const isLocked = ({ busy, pending, confirmation }: PublishSnapshot) => Boolean(busy || pending || confirmation)
