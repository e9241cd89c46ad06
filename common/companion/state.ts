import { isRecord, type PlainRecord } from '../checks.ts'
import type { CreationTargetId } from './targets.ts'
import type { TopicRequest, TopicSource, TopicStatus } from './topics.ts'

/** The ways to write a text; all other targets have only "default". */
export const creationVariants = ['original', 'rewrite', 'secondary', 'default'] as const
export type CreationVariant = (typeof creationVariants)[number]
export type CopyVariant = Exclude<CreationVariant, 'default'>

/** A finished work that was made from a topic. */
export type TopicOutput = {
  /** The id of the asset, the article's revision or the text. */
  id: string
  target: CreationTargetId
  status: 'succeeded'
  /** The id of the project or the article that it belongs to. */
  projectId: string
  published?: boolean
  /** Set once the user has marked it as published or unpublished. */
  publicationSource?: 'user-recorded'
}

export type CompanionTopic = {
  id: string
  title: string
  /** YYYY-MM-DD */
  date: string
  targets: CreationTargetId[]
  source: TopicSource
  sourceContent: string
  copy: string
  referenceText: string
  angle: string
  prompt: string
  goal: string
  rationale: string
  evidence: string[]
  sourceRefs: string[]
  contextOrigin: string
  version: number
  /** For the mentor's tool only. Screens derive the status from `outputs`. */
  status: TopicStatus
  outputs: TopicOutput[]
  scheduled: boolean
}

/** A topic as callers pass it. The store ignores unknown fields and adds defaults. */
export type TopicInput = Pick<CompanionTopic, 'id' | 'title' | 'date' | 'targets'> & PlainRecord

/** The ten suggestions from one request to the mentor. */
export type TopicBatch = {
  /** The id of the request. */
  id: string
  topics: CompanionTopic[]
  /** Unix milliseconds. */
  createdAt: number
  /** The ids of the topics that were added to the calendar, in order. */
  adopted: string[]
}

export type CreationLink = {
  topicId: string
  target: CreationTargetId
  variant?: CreationVariant
  /** The id of the project or the article. It is reserved before the project exists. */
  projectId: string
  /** The topic's version when the link was created. */
  version: number
  phase: 'prepared' | 'ready'
}

export const diagnosisPlatforms = ['douyin', 'xiaohongshu', 'channels'] as const
export type DiagnosisPlatform = (typeof diagnosisPlatforms)[number]

/** A captured account. Capturing and analysis add other members. */
export type DiagnosisSnapshot = {
  id: string
  platform: DiagnosisPlatform
  account: { id: string } & PlainRecord
  works: unknown[]
  insights: unknown[]
  /** Unix seconds. */
  capturedAt: number
  [field: string]: unknown
}

export type DiagnosisAccount = DiagnosisSnapshot['account'] & { platform: DiagnosisPlatform }

/** The companion's stored state for one account. */
export type CompanionState = {
  schema: 1
  /** Increases with every write. */
  revision: number
  topics: CompanionTopic[]
  batches: TopicBatch[]
  accounts: DiagnosisAccount[]
  diagnoses: DiagnosisSnapshot[]
  creationLinks: CreationLink[]
  /** The open request for ten topics, until its answer is stored. */
  pending: TopicRequest | null
}

/** The answer to the page. If `read` names the mark of the current state as `known`, the state itself is omitted. */
export type CompanionAnswer = (CompanionState & { mark: string }) | { schema: 1; unchanged: string }

type Creation = {
  topicId: string
  target: CreationTargetId
  projectId: string
  variant?: CreationVariant
  version?: number
  /** The deleted project or article that this one takes the place of. */
  replaces?: string
}

/** The store's actions and their inputs. All except "read" write, and return the new state. */
export type CompanionActions = {
  read: Record<never, never>
  /**
   * `before`: the previous values of the changed members, for merging. Without it, only the newest version can be
   * changed.
   */
  save_topic: { topic: TopicInput; before?: PlainRecord }
  remove_topic: { id: string }
  schedule: { items: { id: string; date: string }[] }
  /** A null request clears the pending one with this id. */
  pending: { request: TopicRequest } | { request: null; id?: string }
  save_batch: { id: string; topics: TopicInput[] }
  adopt: { batchId: string; topics: TopicInput[] }
  record_outputs: {
    topicId: string
    target: CreationTargetId
    projectId: string
    outputs: Pick<TopicOutput, 'id' | 'target' | 'status'>[]
  }
  mark_published: { topicId: string; outputId: string; published: boolean }
  reserve_creation: Creation
  link_creation: Creation
  save_diagnosis: Omit<DiagnosisSnapshot, 'capturedAt'> & { capturedAt?: number }
}
export type CompanionAction = keyof CompanionActions

const actions: Record<CompanionAction, true> = {
  read: true,
  save_topic: true,
  remove_topic: true,
  schedule: true,
  save_batch: true,
  adopt: true,
  link_creation: true,
  save_diagnosis: true,
  pending: true,
  record_outputs: true,
  reserve_creation: true,
  mark_published: true,
}
export const isCompanionAction = (value: unknown): value is CompanionAction =>
  typeof value === 'string' && Object.hasOwn(actions, value)

const MOST_INPUT_BYTES = 600_000
/** A record that is small enough to be sent and stored. */
export const isCompanionInput = (value: unknown): value is PlainRecord =>
  isRecord(value) && new TextEncoder().encode(JSON.stringify(value)).length <= MOST_INPUT_BYTES

export const emptyCompanionState = (): CompanionState => ({
  schema: 1,
  revision: 0,
  topics: [],
  batches: [],
  accounts: [],
  diagnoses: [],
  creationLinks: [],
  pending: null,
})

/** A topic's status, derived from its works. */
export function topicState({ outputs }: Pick<CompanionTopic, 'outputs'>): TopicStatus {
  if (outputs.some(({ published }) => published === true)) return 'published'
  return outputs.some(({ status }) => status === 'succeeded') ? 'generated' : 'idea'
}

/** The variant of a link; older ones were stored without it. */
export const variantOf = ({ target, variant }: Pick<CreationLink, 'target' | 'variant'>): CreationVariant =>
  target === 'copy' ? (variant ?? 'original') : 'default'
