import {
  type CompanionState,
  type CompanionTopic,
  type DiagnosisSnapshot,
  emptyCompanionState,
} from '#common/companion/state.ts'
import type { TopicRequest, TopicStatus } from '#common/companion/topics.ts'
import { type Span, today } from './days.ts'
import type { TopicBrief } from './topic-brief.ts'

/** The route's parameters: the view, and what to open in it. */
export type CompanionPlace = { view: string; topic?: string; batch?: string; diagnosis?: string; insight?: number }

export type CompanionPageState = {
  /** The newest state from the calendar's store. */
  companion: CompanionState
  /** The error of the user's last action. */
  error: string
  /** An error of background work, independent of the user's last action. */
  trouble: { title: string; cause: string; code?: string | undefined } | null
  loading: boolean
  /** The store hasn't been read successfully yet. */
  unread: boolean
  busy: boolean
  /** The work of a topic is being made or opened: no other one can be. */
  opening: boolean
  /** The mentor is generating topics. */
  thinking: boolean

  /** Updated at midnight. */
  today: string
  span: Span
  /** A day within the shown period. */
  anchor: string
  shownStates: readonly TopicStatus[]
  selected: CompanionTopic | null
  edited: TopicBrief | null
  managing: boolean
  /** The topic whose copy variant is being chosen. */
  copyTopic: CompanionTopic | null

  /** The planner is shown instead of the calendar. */
  planning: boolean
  direction: string
  batchId: string
  candidates: readonly CompanionTopic[]
  chosen: readonly string[]
  startDay: string
  cadence: number
  /** The diagnosis from which the planner was opened. */
  routeDiagnosis: DiagnosisSnapshot | null
  /** The pending request for topics. */
  pending: TopicRequest | null

  centreTab: 'questions' | 'diagnosis'
  category: string
  questionSearch: string
}

/** The kinds that the calendar shows, with the one of what was just saved: a topic that vanished would look lost. */
export const alsoShown = (shown: readonly TopicStatus[], saved: TopicStatus): readonly TopicStatus[] => [
  ...new Set([...shown, saved]),
]

export const firstState = (): CompanionPageState => ({
  // Lower than any stored revision, so that the first answer is adopted.
  companion: { ...emptyCompanionState(), revision: -1 },
  error: '',
  trouble: null,
  loading: true,
  unread: true,
  busy: false,
  opening: false,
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
