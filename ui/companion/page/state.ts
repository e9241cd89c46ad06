import {
  type CompanionState,
  type CompanionTopic,
  type DiagnosisSnapshot,
  emptyCompanionState,
} from '#common/companion/state.ts'
import type { TopicRequest, TopicStatus } from '#common/companion/topics.ts'
import { type Span, today } from './days.ts'
import type { TopicBrief } from './topic-brief.ts'

/** What the address asks for beside the view. */
export type CompanionPlace = { view: string; topic?: string; batch?: string; diagnosis?: string; insight?: number }

export type CompanionPageState = {
  /** What the store has answered last. */
  companion: CompanionState
  /** Why what the user did last has failed. */
  error: string
  /** What went wrong meanwhile: it is no answer to what the user does now. */
  trouble: { title: string; cause: string; code?: string | undefined } | null
  loading: boolean
  /** The store has never been read: what it holds is unknown. */
  unread: boolean
  busy: boolean
  /** The mentor is being asked for topics. */
  thinking: boolean

  /** Another day begins while the page is open. */
  today: string
  span: Span
  /** The day that the calendar shows or contains. */
  anchor: string
  shownStates: readonly TopicStatus[]
  selected: CompanionTopic | null
  edited: TopicBrief | null
  managing: boolean
  /** Waits for the way in which its copy is to be written. */
  copyTopic: CompanionTopic | null

  /** Ten topics are planned with the mentor, in the calendar's place. */
  planning: boolean
  direction: string
  batchId: string
  candidates: readonly CompanionTopic[]
  chosen: readonly string[]
  startDay: string
  cadence: number
  /** The diagnosis that the direction comes from. */
  routeDiagnosis: DiagnosisSnapshot | null
  /** Asked, and not answered yet. */
  pending: TopicRequest | null

  centreTab: 'questions' | 'diagnosis'
  category: string
  questionSearch: string
}

export const firstState = (): CompanionPageState => ({
  // Older than any that is stored.
  companion: { ...emptyCompanionState(), revision: -1 },
  error: '',
  trouble: null,
  loading: true,
  unread: true,
  busy: false,
  thinking: false,
  today: today(),
  span: 'month',
  anchor: today(),
  shownStates: ['idea', 'generated', 'published'],
  selected: null,
  edited: null,
  managing: false,
  copyTopic: null,
  planning: false,
  direction: '',
  batchId: '',
  candidates: [],
  chosen: [],
  startDay: today(),
  cadence: 1,
  routeDiagnosis: null,
  pending: null,
  centreTab: 'questions',
  category: 'all',
  questionSearch: '',
})
