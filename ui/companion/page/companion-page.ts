import type { CompanionState, CompanionTopic, CopyVariant, TopicInput } from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import { Failure } from '#common/failure.ts'
import { isStoredAlike } from '#common/merge-changes.ts'
import { tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { type CoreNeeds, createCore } from './core.ts'
import { daysShown, onNewDay } from './days.ts'
import { createDiagnosis, type DiagnosisNeeds } from './diagnosis.ts'
import { createPlanner, type PlannerNeeds } from './planner.ts'
import type { CompanionPlace } from './state.ts'
import type { TopicBrief } from './topic-brief.ts'

/** How a topic becomes work, and how the work comes back. All of it outlives the page. */
type HandOff = {
  /** Opens what is made from the topic, or makes it first. */
  start(topic: CompanionTopic, target: CreationTargetId, variant?: CopyVariant): Promise<void>
  openOutput(target: CreationTargetId, projectId: string): Promise<void>
  /** Records what the linked projects have brought forth; the state afterwards. */
  syncOutputs(companion: CompanionState): Promise<CompanionState>
  /** Opens the mentor with a question, unsent. */
  chat(prompt: string): Promise<void>
}

export type CompanionNeeds = CoreNeeds &
  Omit<PlannerNeeds, 'core'> & {
    handOff: HandOff
    diagnosis: Pick<DiagnosisNeeds, 'cloud' | 'records' | 'analyse'>
    /** Whether another project can be opened now. */
    isWorkspaceIdle(): boolean
    /** Waits until the open project is stored. */
    flush(): Promise<unknown>
  }

export const UNSYNCED = '选题的进展没有更新'

/** So much of a topic's title fits into a notice. */
const MOST_TOLD = 40

/** Which account the window's address has named something of: it stays there when somebody else signs in. */
let addressed = { key: '', ownerId: '' }

export type CompanionPage = ReturnType<typeof createCompanionPage>

/** "导师陪跑" and "内容日历" of one account, as long as they are on the screen. */
export function createCompanionPage(needs: CompanionNeeds) {
  const { operation, handOff, newId, isWorkspaceIdle } = needs
  const core = createCore(needs)
  const { store, set, take, fail, work, operate } = core
  const planner = createPlanner({ ...needs, core })
  const diagnosis = createDiagnosis({ ...needs.diagnosis, core, newId, ownerId: core.ownerId })
  /** The place that was opened last: what the user does there must not be undone by the next answer of the store. */
  let arrived = ''
  let syncs = 0
  /** The one that runs; 0 when none does. */
  let syncing = 0
  let isCalling = false

  async function load() {
    set({ loading: true, error: '' })
    try {
      const companion = take(await operation('read'))
      const batch = companion.batches.at(-1)
      set({
        unread: false,
        pending: companion.pending ?? null,
        ...(batch && { candidates: batch.topics, batchId: batch.id }),
      })
      planner.resume()
    } catch (error) {
      if (core.isShown()) fail(error)
    } finally {
      set({ loading: false })
    }
  }

  /** The mentor may have put there what the address names after this page has read the store. */
  async function find<Found>(pick: (companion: CompanionState) => Found | undefined, missing: string): Promise<Found> {
    const found = pick(store.read().companion) ?? pick(await operate('read'))
    if (!found) throw new Failure(missing)
    return found
  }

  /** What opens another project would be refused. */
  function checkIdle() {
    if (!isWorkspaceIdle()) throw new Failure('请等待当前工程保存完成')
  }

  /** Looks what has become of the topics that were made into something, or of the one of them. */
  async function sync(topicId?: string) {
    const mine = ++syncs
    syncing = mine
    const isStill = () => mine === syncs && core.isShown()
    try {
      await needs.flush()
      const companion = await operation('read')
      if (!isStill()) return
      take(companion)
      const creationLinks = companion.creationLinks.filter(link => topicId === undefined || link.topicId === topicId)
      const synced = await handOff.syncOutputs({ ...companion, creationLinks })
      if (!isStill()) return
      take(synced)
      if (store.read().trouble?.title === UNSYNCED) set({ trouble: null })
    } catch (error) {
      if (isStill()) fail(error, UNSYNCED)
    } finally {
      if (syncing === mine) syncing = 0
    }
  }

  /** What is made from a topic may have been finished while the calendar stood there. */
  function openTopic(topic: CompanionTopic) {
    set({ selected: topic, error: '' })
    const isMade = store.read().companion.creationLinks.some(({ topicId }) => topicId === topic.id)
    if (isMade && !syncing && isWorkspaceIdle()) void sync(topic.id)
  }

  /** What stood on the day that was today goes on with it. */
  function turn(today: string, before: string) {
    const { anchor, startDay } = store.read()
    set({ today, anchor: anchor === before ? today : anchor, startDay: startDay === before ? today : startDay })
  }

  /** A topic that was removed comes back with what was written in it and with what was made from it. */
  async function restore(topic: CompanionTopic) {
    const { id: topicId, outputs: made } = topic
    await operate('save_topic', { topic })
    for (const [projectId, target] of new Map(made.map(output => [output.projectId, output.target]))) {
      const outputs = made.filter(output => output.projectId === projectId)
      await operate('record_outputs', { topicId, target, projectId, outputs })
    }
    for (const { id, published } of made)
      if (published) await operate('mark_published', { topicId, outputId: id, published })
  }

  /** A change of what the mentor has changed meanwhile is refused: then the screen has to show how it stands now. */
  const refresh = () => operate('read').catch(() => {})

  const openPlanner = () => set({ candidates: [], batchId: '', chosen: [], planning: true })

  async function open({ topic, batch, diagnosis, insight = 0 }: CompanionPlace) {
    if (diagnosis) {
      const [snapshot, direction] = await find(({ diagnoses }) => {
        const known = diagnoses.find(({ id }) => id === diagnosis)
        const advice = known?.insights[insight] as { direction?: unknown } | undefined
        return known && advice ? ([known, String(advice.direction ?? '')] as const) : undefined
      }, '原诊断建议已不存在')
      openPlanner()
      planner.aim({ direction, routeDiagnosis: snapshot })
    } else if (batch) {
      const { id, topics } = await find(({ batches }) => batches.find(each => each.id === batch), '原候选批次已不存在')
      openPlanner()
      set({ candidates: topics, batchId: id })
    } else {
      const known = await find(({ topics }) => topics.find(({ id }) => id === topic), '原选题已不存在')
      set({ planning: false, anchor: known.date, span: 'day', selected: known })
    }
  }

  return {
    ...core,
    planner,
    diagnosis,
    load,

    show() {
      const hide = core.show()
      const stop = onNewDay(turn)
      void load()
      return () => {
        stop()
        hide()
      }
    },

    /** Another view begins afresh, and so does this one where the navigation leads to it again. */
    changeView() {
      arrived = ''
      set({ planning: false, centreTab: 'questions', selected: null })
      const { unread, loading } = store.read()
      if (unread && !loading) void load()
    },

    /** Opens what the address names, once. */
    async arrive(place: CompanionPlace) {
      const { topic, batch, diagnosis } = place
      const key = JSON.stringify(place)
      if (key === arrived) return
      arrived = key
      if (!(topic || batch || diagnosis)) return set({ planning: place.view !== 'center' && planner.isBack() })
      const { ownerId } = core
      if (addressed.key === key && addressed.ownerId !== ownerId) return
      addressed = { key, ownerId }
      await open(place).catch(fail)
    },

    openTopic,
    sync: () => sync(),
    stopSync: () => void syncs++,

    /** `opened` is what the form began with: what the mentor has changed elsewhere in the topic meanwhile then stays. */
    async saveTopic(brief: TopicBrief, opened?: TopicBrief) {
      const { id, title = '', date = '', targets = [], version = 0 } = brief
      const isSaved = await work(async () => {
        // Whoever gives a day to a topic that stood on none wants to see it there.
        const topic: TopicInput = { ...brief, id: id || newId(), title, date, targets, version, scheduled: true }
        const changed = opened && Object.entries(opened).filter(([name, value]) => !isStoredAlike(value, topic[name]))
        const { topics } = await operate('save_topic', {
          topic,
          ...(changed && { before: Object.fromEntries(changed) }),
        })
        const { anchor, span } = store.read()
        // What vanished from the screen at the press would look lost. The mentor may have moved it meanwhile.
        const day = topics.find(each => each.id === topic.id)?.date ?? date
        set({ edited: null, anchor: daysShown(anchor, span).includes(day) ? anchor : day })
      })
      if (!isSaved) await refresh()
    },

    async removeTopic(topic: CompanionTopic) {
      if (!(await work(() => operate('remove_topic', { id: topic.id })))) return refresh()
      const undo = () => void restore(topic).catch(fail)
      const { title } = topic
      const description = title.length > MOST_TOLD ? `${title.slice(0, MOST_TOLD)}…` : title
      toast.success('已移出日历', { description, duration: 15_000, action: { label: '撤销', run: undo } })
    },
    /** One tick may follow the other at once: the store takes them in order. */
    markPublished: (topicId: string, outputId: string, published: boolean) =>
      operate('mark_published', { topicId, outputId, published }).catch(fail),

    /** Makes the topic into something. A copy can be written in three ways: which one is asked first. */
    async create(target: CreationTargetId, topic: CompanionTopic, variant?: CopyVariant) {
      if (store.read().busy) return
      if (target === 'copy' && !variant) return set({ copyTopic: topic, selected: null, error: '' })
      await work(async () => {
        checkIdle()
        await handOff.start(topic, target, variant)
        set({ selected: null, copyTopic: null })
      })
    },

    async openOutput(target: CreationTargetId, projectId: string) {
      await work(async () => {
        checkIdle()
        await handOff.openOutput(target, projectId)
        set({ selected: null })
      })
    },

    async chat(prompt: string) {
      // The mentor may have to be started first: a second press would open a second conversation.
      if (isCalling) return
      isCalling = true
      set({ error: '' })
      await tellWhile('正在请Kessa老师过来…', handOff.chat(prompt)).catch(fail)
      isCalling = false
    },
  }
}
