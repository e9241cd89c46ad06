import type {
  MetadataInput,
  PlatformMetadata,
  PublishRequest,
  SocialAuthorization,
  SocialPlatform,
} from '#common/cloud/answers/social.ts'

export type PendingPublish = { key: string; body: PublishRequest }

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

export const nothingOutstanding: Outstanding = {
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
