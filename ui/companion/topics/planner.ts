import type { MyContextDocument } from '#common/bridge/records.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import {
  runTopicGenerator,
  type TopicCandidate,
  type TopicGenerator,
  type TopicRequest,
} from '#common/companion/topics.ts'
import { codeOf } from '#common/failure.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { addDays, today } from '../calendar/days.ts'
import type { CompanionCore } from '../page/core.ts'
import { createRelay } from '../page/newest-waiter.ts'
import type { CompanionPageState } from '../page/state.ts'
import { saveTopicBatch } from './batches.ts'
import { topicRequestOf } from './request.ts'

/** The mentor, as far as it thinks of topics. */
export type TopicMentor = {
  generator(): TopicGenerator | null
  /** Fails when the question would be too long, before anything is stored. */
  checkPrompt(request: TopicRequest): void
  /** Forgets what this machine knows of a request that the user has given up. */
  forget(request: TopicRequest): void
}

export type PlannerNeeds = {
  core: CompanionCore
  mentor: TopicMentor
  readContext(): Promise<MyContextDocument>
  newId(): string
}

const answers = createRelay<TopicCandidate[]>()

/** What ten topics are to be about. */
type Aim = Pick<CompanionPageState, 'direction' | 'routeDiagnosis'>

/** What hasn't been answered yet, by account: the page may be left to fill in "我的资料" first. */
const aims = new Map<string, Aim>()
/** The accounts whose user went to fill it in, and comes back to go on. */
const away = new Set<string>()

const WAY_BACK = 'topics-way-back'

/** The mentor took a minute or two: whoever looks at something else by now is told. */
const tellReady = (batch: string) =>
  toast.success('10 条选题想好了', {
    description: '勾选后排进日历。',
    duration: 10_000,
    action: {
      label: '去挑选',
      run: () => void navigate({ to: '/ip-companion/$view', params: { view: 'calendar' }, search: { batch } }),
    },
  })

/** Ten topics from the mentor, and their way into the calendar. */
export function createPlanner({ core, mentor, readContext, newId }: PlannerNeeds) {
  const { store, set, work, operate, ownerId } = core
  set(aims.get(ownerId) ?? {})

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
    // What the user had asked for stays in its field, also after a new start.
    set({ pending: null, direction: store.read().direction || direction })
  }

  const generate = () =>
    work(async () => {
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
        set({ candidates, batchId: requestId, chosen: [], pending: null })
        aims.delete(ownerId)
        if (!(core.isShown() && store.read().planning)) tellReady(requestId)
      } catch (error) {
        if (codeOf(error) === 'TOPICS_FAILED') await clear(request)
        throw error
      }
    }, 'thinking')

  return {
    aim(change: Partial<Aim>) {
      set(change)
      const { direction, routeDiagnosis } = store.read()
      aims.set(ownerId, { direction, routeDiagnosis })
    },

    /** Shows the way back to a user who leaves to fill in what the mentor has to know first. */
    awaitReturn() {
      away.add(ownerId)
      toast.info('保存后，接着想选题', {
        id: WAY_BACK,
        duration: Number.POSITIVE_INFINITY,
        action: {
          label: '回到 AI 选题',
          run: () => void navigate({ to: '/ip-companion/$view', params: { view: 'calendar' } }),
        },
      })
    },
    /** Whether that user is back; true only once. */
    isBack() {
      dismissToast(WAY_BACK)
      return away.delete(ownerId)
    },

    /** Asks once. What has been asked already is only looked up, until its answer is stored or it has surely failed. */
    generate,

    /** Goes on waiting for what was asked for before the page was left. */
    resume() {
      const { pending } = store.read()
      if (pending && answers.isAwaited(core.keyOf(pending.requestId))) void generate()
    },

    /** The user gives up a request that can't be brought to an end. */
    drop: () =>
      work(async () => {
        const { pending } = store.read()
        if (!pending) return
        await clear(pending)
        set({ trouble: null })
        mentor.forget(pending)
      }),

    choose(id: string, isChosen: boolean) {
      const others = store.read().chosen.filter(each => each !== id)
      set({ chosen: isChosen ? [...others, id] : others })
    },

    setTargets(id: string, targets: CreationTargetId[]) {
      set({ candidates: store.read().candidates.map(topic => (topic.id === id ? { ...topic, targets } : topic)) })
    },

    /** Puts the chosen candidates into the calendar, one every few days. */
    adopt: () =>
      work(async () => {
        const { candidates, chosen, startDay, cadence, batchId } = store.read()
        const topics = candidates
          .filter(({ id }) => chosen.includes(id))
          .map((topic, index) => ({ ...topic, date: addDays(startDay, index * cadence) }))
        await operate('adopt', { batchId, topics })
        set({ planning: false, anchor: startDay, span: 'week', chosen: [] })
        // The week that is shown may hold only the first of them.
        const last = topics.at(-1)?.date
        const days = last === startDay ? startDay : `${startDay} 至 ${last}`
        toast.success(`${topics.length} 条选题已加入日历`, { description: days })
      }),
  }
}
