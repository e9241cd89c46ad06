import { isRecord, type PlainRecord } from '../checks.ts'
import type { CreationTargetId } from './targets.ts'
import type { TopicRequest, TopicSource, TopicStatus } from './topics.ts'

/** The ways to a copy; every other target knows only "default". */
export const creationVariants = ['original', 'rewrite', 'secondary', 'default'] as const
export type CreationVariant = (typeof creationVariants)[number]
export type CopyVariant = Exclude<CreationVariant, 'default'>

/** Something finished that was made from a topic. */
export type TopicOutput = {
  /** The asset, the article's revision or the copy's result. */
  id: string
  target: CreationTargetId
  status: 'succeeded'
  /** The project or article that it belongs to. */
  projectId: string
  published?: boolean
  /** Set once the user has said whether it is published. */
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
  /** For the mentor's tool; screens work it out from the outputs. */
  status: TopicStatus
  outputs: TopicOutput[]
  scheduled: boolean
}

/** What a caller gives of a topic: the store takes the fields that it knows, and fills in the rest. */
export type TopicInput = Pick<CompanionTopic, 'id' | 'title' | 'date' | 'targets'> & PlainRecord

/** Ten candidates of one request to the mentor. */
export type TopicBatch = {
  /** The id of the request. */
  id: string
  topics: CompanionTopic[]
  /** Milliseconds since the epoch. */
  createdAt: number
  /** The topics that went from here into the calendar, in order. */
  adopted: string[]
}

export type CreationLink = {
  topicId: string
  target: CreationTargetId
  variant?: CreationVariant
  /** The project or article; its id stands before it is made. */
  projectId: string
  /** The topic's version when the link was made. */
  version: number
  phase: 'prepared' | 'ready'
}

export const diagnosisPlatforms = ['douyin', 'xiaohongshu', 'channels'] as const
export type DiagnosisPlatform = (typeof diagnosisPlatforms)[number]

/** An account as it was captured; whoever captures and analyses it adds more fields. */
export type DiagnosisSnapshot = {
  id: string
  platform: DiagnosisPlatform
  account: { id: string } & PlainRecord
  works: unknown[]
  insights: unknown[]
  /** Seconds since the epoch. */
  capturedAt: number
  [field: string]: unknown
}

export type DiagnosisAccount = DiagnosisSnapshot['account'] & { platform: DiagnosisPlatform }

/** All that the companion keeps of one account. */
export type CompanionState = {
  schema: 1
  /** Grows by one with every write. */
  revision: number
  topics: CompanionTopic[]
  batches: TopicBatch[]
  accounts: DiagnosisAccount[]
  diagnoses: DiagnosisSnapshot[]
  creationLinks: CreationLink[]
  /** The request for ten topics whose answer isn't stored yet. */
  pending: TopicRequest | null
}

/** What the main process answers a page. A `read` that names the stored state's mark as `known` gets no more than that. */
export type CompanionAnswer = (CompanionState & { mark: string }) | { schema: 1; unchanged: string }

type Creation = {
  topicId: string
  target: CreationTargetId
  projectId: string
  variant?: CreationVariant
  version?: number
}

/** The store's actions, with what each is given. Every one but "read" writes, and answers the new state. */
export type CompanionActions = {
  read: Record<never, never>
  /** `before`: the members that were changed, as they were. Without them only the newest version can be changed. */
  save_topic: { topic: TopicInput; before?: PlainRecord }
  remove_topic: { id: string }
  schedule: { items: { id: string; date: string }[] }
  /** Null clears the request with this id. */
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
/** A record that isn't too large to be sent or stored. */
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

/** How far a topic has come, by what was made from it. */
export function topicState({ outputs }: Pick<CompanionTopic, 'outputs'>): TopicStatus {
  if (outputs.some(({ published }) => published === true)) return 'published'
  return outputs.some(({ status }) => status === 'succeeded') ? 'generated' : 'idea'
}

/** The variant of a link that was stored without one, or of a creation that names none. */
export const variantOf = ({ target, variant }: Pick<CreationLink, 'target' | 'variant'>): CreationVariant =>
  target === 'copy' ? (variant ?? 'original') : 'default'
