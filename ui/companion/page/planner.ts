import type { MyContextDocument } from '#common/bridge/records.ts'
import type { CompanionState, DiagnosisSnapshot, TopicBatch, TopicInput } from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import {
  buildTopicRequest,
  runTopicGenerator,
  type TopicCandidate,
  type TopicReference,
  type TopicRequest,
} from '#common/companion/topics.ts'
import { codeOf, Failure, messageOf } from '#common/failure.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import type { CompanionOperation } from '../calendar-request.ts'
import type { TopicMentor } from '../mentor-client/topic-generator.ts'
import type { CompanionCore } from './core.ts'
import { addDays, today } from './days.ts'
import { createNewestWaiter } from './newest-waiter.ts'
import { alsoShown, type CompanionPageState } from './state.ts'

/** Failure code: the user has to name a target audience in "我的资料" first. */
export const NO_AUDIENCE = 'NO_AUDIENCE'

/** Merges the values of all preset categories into one record. */
export const mergePresetContext = ({ categories }: Pick<MyContextDocument, 'categories'>): Record<string, string> =>
  Object.assign({}, ...categories.filter(({ preset }) => preset).map(({ values }) => values))

function profileOf(context: MyContextDocument) {
  const merged = mergePresetContext(context)
  if (!merged.audience) throw new Failure('请先在我的资料中补充业务和目标客群', { code: NO_AUDIENCE })
  const { businessName, name, industry, audience } = merged
  return { ...merged, brand: businessName || name || industry || '已保存的业务上下文', audience }
}

// Keeps a request below 100,000 characters, the calendar's limit. The mentor reads even less of each reference.
const MOST_REFERENCES = 5
const MOST_REFERENCE_LENGTH = 1000
const MOST_RECENT = 50
const MOST_ANGLE_LENGTH = 200

const referencesIn = ({ topics }: CompanionState): TopicReference[] =>
  topics
    .filter(({ source, copy, referenceText }) => source === 'viral' && (copy || referenceText))
    .slice(-MOST_REFERENCES)
    .map(({ id, title, copy, referenceText, sourceRefs }) => ({
      id,
      title,
      text: (copy || referenceText).slice(0, MOST_REFERENCE_LENGTH),
      source: sourceRefs.join(' ') || '用户选用原文',
    }))

/** A diagnosis reduced to what the mentor needs. */
function briefDiagnosis({ knowledge: _, works, ...diagnosis }: DiagnosisSnapshot) {
  return { ...diagnosis, works: works.map(work => ({ id: (work as { id?: unknown } | null)?.id })) }
}

type Parts = {
  context: MyContextDocument
  companion: CompanionState
  direction: string
  /** The diagnosis from which the planner was opened; null uses the newest one. */
  diagnosis: DiagnosisSnapshot | null
  requestId: string
}

/** Builds the request for ten topics from the calendar and "我的资料". */
function topicRequestOf({ context, companion, direction, diagnosis, requestId }: Parts): TopicRequest {
  const known = diagnosis ?? companion.diagnoses.at(-1)
  return buildTopicRequest({
    profile: profileOf(context),
    direction,
    diagnosis: known ? briefDiagnosis(known) : null,
    references: referencesIn(companion),
    topics: companion.topics
      .slice(-MOST_RECENT)
      .map(topic => ({ ...topic, angle: topic.angle.slice(0, MOST_ANGLE_LENGTH) })),
    requestId,
  })
}

function batchIn({ batches }: CompanionState, id: string): TopicBatch | undefined {
  const batch = batches.find(each => each.id === id)
  if (!batch) return undefined
  const ids = new Set(batch.topics.map(topic => topic.id))
  if (batch.topics.length !== 10 || ids.size !== 10 || ![...ids].every(each => each.startsWith(`${id}:`)))
    throw new Error('原批次身份不完整，请保留原结果后核对')
  return batch
}

/** Stores a batch of ten candidates. Idempotent: an existing batch with this id is returned unchanged. */
export async function saveTopicBatch(
  id: string,
  topics: TopicInput[],
  operation: CompanionOperation,
): Promise<TopicBatch> {
  const stored = batchIn(await operation('read'), id)
  if (stored) return stored
  let failure: unknown = new Error('陪跑数据响应无效')
  try {
    const saved = batchIn(await operation('save_batch', { id, topics }), id)
    if (saved) return saved
  } catch (error) {
    if (!messageOf(error).includes('批次身份已用于另一份结果')) throw error
    failure = error
  }
  const earlier = batchIn(await operation('read'), id)
  if (earlier) return earlier
  throw failure
}

/** The newest ten topics as the planner's list. */
export function newestList({ batches }: CompanionState): Partial<CompanionPageState> {
  const batch = batches.at(-1)
  return batch ? { candidates: batch.topics, batchId: batch.id } : {}
}

export type PlannerNeeds = {
  core: CompanionCore
  mentor: TopicMentor
  readContext(): Promise<MyContextDocument>
  newId(): string
}

const answers = createNewestWaiter<TopicCandidate[]>()

/** The direction for new topics. */
type TopicDirection = Pick<CompanionPageState, 'direction' | 'routeDiagnosis'>

/** The typed directions by account, kept while the user leaves the page to fill in "我的资料". */
const directions = new Map<string, TopicDirection>()
/** The accounts whose user has left for "我的资料" and will return to the planner. */
const leftForContext = new Set<string>()

const WAY_BACK = 'topics-way-back'

/** Generating takes a minute or two: tells a user who has left the planner, or is still choosing from other topics. */
const tellReady = (batch: string, isChoosing: boolean) =>
  toast.success('10 条选题想好了', {
    description: isChoosing ? '先排好手上这几条，再去挑选。' : '勾选后排进日历。',
    duration: isChoosing ? Number.POSITIVE_INFINITY : 10_000,
    action: {
      label: '去挑选',
      run: () => void navigate({ to: '/ip-companion/$view', params: { view: 'calendar' }, search: { batch } }),
    },
  })

/** "AI 选题": has the mentor generate ten topics, and adds the chosen ones to the calendar. */
export function createPlanner({ core, mentor, readContext, newId }: PlannerNeeds) {
  const { store, set, work, operate, ownerId } = core
  set(directions.get(ownerId) ?? {})
  /**
   * Whether the user is choosing from the shown topics: some were ticked when new ones were ordered, or ticked or changed
   * since, and aren't in the calendar yet.
   */
  let isChoosing = false

  async function register(): Promise<TopicRequest> {
    const context = await readContext()
    const { companion, direction, routeDiagnosis: diagnosis } = store.read()
    const request = topicRequestOf({ context, companion, direction, diagnosis, requestId: newId() })
    mentor.checkPrompt(request)
    await operate('pending', { request })
    set({ pending: request })
    return request
  }

  async function clear({ requestId, direction }: TopicRequest) {
    await operate('pending', { request: null, id: requestId })
    // Puts the request's direction back into its field, also after a restart.
    set({ pending: null, direction: store.read().direction || direction })
  }

  const generate = () =>
    work(async () => {
      isChoosing = store.read().chosen.length > 0
      const account = await core.account()
      const request = store.read().pending ?? (await register())
      const { requestId } = request
      try {
        const { think } = account.bind({ think: () => runTopicGenerator(request, mentor.generator()) })
        const topics = await answers.wait(core.keyOf(requestId), think)
        if (!topics) return
        const dated = topics.map(topic => ({
          ...topic,
          date: today(),
          version: 0,
          contextOrigin: 'desktop-my-context',
        }))
        const { topics: candidates } = await saveTopicBatch(requestId, dated, operate)
        const keepsList = isChoosing && core.isShown() && store.read().candidates.length > 0
        set({ pending: null, ...(!keepsList && { candidates, batchId: requestId, chosen: [] }) })
        directions.delete(ownerId)
        if (keepsList || !(core.isShown() && store.read().planning)) tellReady(requestId, keepsList)
      } catch (error) {
        if (codeOf(error) === 'TOPICS_FAILED') await clear(request)
        throw error
      }
    }, 'thinking')

  return {
    /** Opens the planner. Its list is empty after a look at a diagnosis' advice. */
    open() {
      const { candidates, companion } = store.read()
      set({ planning: true, error: '', ...(candidates.length === 0 && newestList(companion)) })
    },

    setDirection(change: Partial<TopicDirection>) {
      set(change)
      const { direction, routeDiagnosis } = store.read()
      directions.set(ownerId, { direction, routeDiagnosis })
    },

    /** Shows a toast that leads back to the planner, for a user who leaves to fill in "我的资料". */
    awaitReturn() {
      leftForContext.add(ownerId)
      toast.info('保存后，接着想选题', {
        id: WAY_BACK,
        duration: Number.POSITIVE_INFINITY,
        action: {
          label: '回到 AI 选题',
          run: () => void navigate({ to: '/ip-companion/$view', params: { view: 'calendar' } }),
        },
      })
    },
    /** Whether that user has just returned; true only once. */
    hasReturned() {
      dismissToast(WAY_BACK)
      return leftForContext.delete(ownerId)
    },

    /** Idempotent: a pending request is only looked up, until its answer is stored or it has definitely failed. */
    generate,

    /** Continues to wait for a request that was started before the page was left. */
    resume() {
      const { pending } = store.read()
      if (pending && answers.isAwaited(core.keyOf(pending.requestId))) void generate()
    },

    /** Abandons the pending request. */
    abandon: () =>
      work(async () => {
        const { pending } = store.read()
        if (!pending) return
        await clear(pending)
        set({ trouble: null })
        mentor.forget(pending)
      }),

    choose(id: string, isChosen: boolean) {
      isChoosing = true
      const others = store.read().chosen.filter(each => each !== id)
      set({ chosen: isChosen ? [...others, id] : others })
    },

    setTargets(id: string, targets: CreationTargetId[]) {
      isChoosing = true
      set({ candidates: store.read().candidates.map(topic => (topic.id === id ? { ...topic, targets } : topic)) })
    },

    /** Adds the chosen candidates to the calendar, `cadence` days apart. */
    adopt: () =>
      work(async () => {
        const { candidates, chosen, startDay, cadence, batchId } = store.read()
        const topics = candidates
          .filter(({ id }) => chosen.includes(id))
          .map((topic, index) => ({ ...topic, date: addDays(startDay, index * cadence) }))
        await operate('adopt', { batchId, topics })
        isChoosing = false
        set({
          planning: false,
          anchor: startDay,
          span: 'week',
          shownStates: alsoShown(store.read().shownStates, 'idea'),
          chosen: [],
        })
        // Names the dates, as the shown week may contain only the first topics.
        const last = topics.at(-1)?.date
        const days = last === startDay ? startDay : `${startDay} 至 ${last}`
        toast.success(`${topics.length} 条选题已加入日历`, { description: days })
      }),
  }
}
