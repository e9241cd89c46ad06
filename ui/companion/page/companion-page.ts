import {
  type CompanionState,
  type CompanionTopic,
  type CopyVariant,
  type TopicInput,
  topicState,
  variantOf,
} from '#common/companion/state.ts'
import { type CreationTargetId, findTarget } from '#common/companion/targets.ts'
import { Failure } from '#common/failure.ts'
import { isSameJson } from '#common/merge-changes.ts'
import { shownInToast, tellWhile, toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { whenState } from '#ui/kit/store.ts'
import { type CoreNeeds, createCore } from './core.ts'
import { daysShown, onNewDay } from './days.ts'
import { createDiagnosis, type DiagnosisNeeds } from './diagnosis.ts'
import { createPlanner, newestList, type PlannerNeeds } from './planner.ts'
import { alsoShown, type CompanionPlace } from './state.ts'
import type { TopicBrief } from './topic-brief.ts'

/** Turns topics into articles and projects, and reads their results. None of it depends on the page being mounted. */
type HandOff = {
  /**
   * Opens the topic's article or project, and creates it first if needed. Resolves to false if it wasn't opened because
   * the user no longer waited for it.
   */
  start(
    topic: CompanionTopic,
    target: CreationTargetId,
    isAwaited: () => boolean,
    variant?: CopyVariant,
  ): Promise<boolean>
  /** Resolves to false if the result's article or project was deleted. */
  openOutput(target: CreationTargetId, projectId: string, isAwaited: () => boolean): Promise<boolean>
  /** Records the results of the linked projects on their topics. Resolves to the new state. */
  syncOutputs(companion: CompanionState): Promise<CompanionState>
  /** Opens the mentor with a question in the composer, not sent. */
  chat(prompt: string, isAwaited: () => boolean): Promise<void>
}

export type CompanionNeeds = CoreNeeds &
  Omit<PlannerNeeds, 'core'> & {
    handOff: HandOff
    diagnosis: Pick<DiagnosisNeeds, 'cloud' | 'records' | 'analyse'>
    /** Whether another project can be opened at the moment. */
    isWorkspaceIdle(): boolean
    /** Saves the open project. */
    flush(): Promise<unknown>
  }

export const UNSYNCED = '选题的进展没有更新'

/** The last URL opened, with its account: after a change of account it still names the former one's data. */
let lastOpened = { key: '', ownerId: '' }

export type CompanionPage = ReturnType<typeof createCompanionPage>

/** State and operations of "导师陪跑" and "内容日历" for one account, as long as the page is mounted. */
export function createCompanionPage(needs: CompanionNeeds) {
  const { operation, handOff, newId, isWorkspaceIdle } = needs
  const core = createCore(needs)
  const { store, set, take, fail, work, operate } = core
  const planner = createPlanner({ ...needs, core })
  const diagnosis = createDiagnosis({ ...needs.diagnosis, core, newId, ownerId: core.ownerId })
  /** The URL opened last, so that it is opened only once and a later render doesn't undo the user's steps. */
  let arrived = ''
  let syncs = 0
  /** The number of the running sync; 0 if none is. */
  let syncing = 0
  let isCalling = false
  /** Counts the views that the user has opened. */
  let views = 0

  async function load() {
    set({ loading: true, error: '' })
    try {
      const companion = take(await operation('read'))
      set({ unread: false, pending: companion.pending ?? null, ...newestList(companion) })
      planner.resume()
    } catch (error) {
      if (core.isShown()) fail(error)
    } finally {
      set({ loading: false })
    }
  }

  /** Finds what the URL names; reads the store again if needed, as the mentor may have added it since. */
  async function find<Found>(pick: (companion: CompanionState) => Found | undefined, missing: string): Promise<Found> {
    const found = pick(store.read().companion) ?? pick(await operate('read'))
    if (!found) throw new Failure(missing)
    return found
  }

  /** Opening another project would fail while the present one is being saved. */
  function checkIdle() {
    if (!isWorkspaceIdle()) throw new Failure('请等待当前工程保存完成')
  }

  /** Updates the results of all linked topics, or of a single one. */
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

  /** Also syncs the topic's results, which may have been finished since the last sync. */
  function openTopic(topic: CompanionTopic) {
    set({ selected: topic, error: '' })
    const isMade = store.read().companion.creationLinks.some(({ topicId }) => topicId === topic.id)
    if (isMade && !syncing && isWorkspaceIdle()) void sync(topic.id)
  }

  /** Returns whether the view and its dialog still stand as they did at the call. */
  function whileOpen(): () => boolean {
    const { selected, copyTopic, edited } = store.read()
    const view = views
    return () => {
      const now = store.read()
      const isSameDialog = now.selected === selected && now.copyTopic === copyTopic && now.edited === edited
      return core.isShown() && view === views && isSameDialog
    }
  }

  /** Opens a work from a dialog, which shows how it goes; once that is closed, notices do. */
  const openWork = (target: CreationTargetId, open: (isAwaited: () => boolean) => Promise<unknown>) =>
    work(async () => {
      checkIdle()
      const isAwaited = whileOpen()
      const ended = whenState(store, ({ opening }) => !opening)
      void whenState(store, ({ opening }) => !(opening && isAwaited())).then(() =>
        tellWhile(`正在准备${findTarget(target)?.name}…`, ended),
      )
      try {
        await open(isAwaited)
        if (isAwaited()) set({ selected: null, copyTopic: null })
      } catch (error) {
        // On the page it would seem to be the failure of what the user is doing there by now.
        if (isAwaited() || !core.isShown()) throw error
        toastFailure(error)
      }
    }, 'opening')

  /** Opens the project or article that takes the place of a deleted one. */
  async function openNext(projectId: string, isAwaited: () => boolean) {
    const { creationLinks, topics } = store.read().companion
    const link = creationLinks.find(each => each.projectId === projectId)
    const topic = topics.find(({ id }) => id === link?.topicId)
    if (!link || !topic) throw new Failure('原作品已删除')
    const variant = variantOf(link)
    if (await handOff.start(topic, link.target, isAwaited, variant === 'default' ? undefined : variant))
      toast.info('原作品已删除，可以在这里重新创作')
  }

  /** At midnight, dates that pointed to the former today move on to the new one. */
  function startNewDay(today: string, before: string) {
    const { anchor, startDay } = store.read()
    set({ today, anchor: anchor === before ? today : anchor, startDay: startDay === before ? today : startDay })
  }

  /** Undoes the removal of a topic, with its results and their "published" marks. */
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

  /** Reloads after a refused change: the mentor may have changed the same topic. */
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
      planner.setDirection({ direction, routeDiagnosis: snapshot })
    } else if (batch) {
      const { id, topics } = await find(({ batches }) => batches.find(each => each.id === batch), '原候选批次已不存在')
      const { batchId, candidates } = store.read()
      // A batch that is shown already keeps its ticks.
      if (id === batchId && candidates.length > 0) return set({ planning: true })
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
      const stop = onNewDay(startNewDay)
      void load()
      return () => {
        stop()
        hide()
      }
    },

    /** Resets the page for another view, or for a click on the present view's navigation link. */
    changeView() {
      arrived = ''
      views++
      set({ planning: false, centreTab: 'questions', selected: null })
      const { unread, loading } = store.read()
      if (unread && !loading) void load()
    },

    /** Opens what the URL names, once for each URL. */
    async arrive(place: CompanionPlace) {
      const { topic, batch, diagnosis } = place
      const key = JSON.stringify(place)
      if (key === arrived) return
      arrived = key
      if (!(topic || batch || diagnosis)) return set({ planning: place.view !== 'center' && planner.hasReturned() })
      const { ownerId } = core
      if (lastOpened.key === key && lastOpened.ownerId !== ownerId) return
      lastOpened = { key, ownerId }
      if (store.read().edited) {
        // Another topic would cover the half-written one, and its "去生成" would discard it.
        toast.info('先写完手上的选题', { description: '保存或关闭后，就为你打开。' })
        await whenState(store, ({ edited }) => edited === null)
        if (key !== arrived) return
      }
      await open(place).catch(fail)
    },

    openTopic,
    sync: () => sync(),
    stopSync: () => void syncs++,

    /** `opened` holds the form's initial values: only changed fields are saved, so the mentor's other changes stay. */
    async saveTopic(brief: TopicBrief, opened?: TopicBrief) {
      const { id, title = '', date = '', targets = [], version = 0 } = brief
      const isSaved = await work(async () => {
        // Saving an unscheduled topic with a date schedules it.
        const topic: TopicInput = { ...brief, id: id || newId(), title, date, targets, version, scheduled: true }
        const changed = opened && Object.entries(opened).filter(([name, value]) => !isSameJson(value, topic[name]))
        const { topics } = await operate('save_topic', {
          topic,
          ...(changed && { before: Object.fromEntries(changed) }),
        })
        const { anchor, span, shownStates } = store.read()
        // Shows the topic's day, which the mentor may have changed, and its kind: a topic that vanished on saving would
        // look lost.
        const { date: day = date, outputs = [] } = topics.find(each => each.id === topic.id) ?? {}
        set({
          edited: null,
          anchor: daysShown(anchor, span).includes(day) ? anchor : day,
          shownStates: alsoShown(shownStates, topicState({ outputs })),
        })
      })
      if (!isSaved) await refresh()
    },

    async removeTopic(topic: CompanionTopic) {
      if (!(await work(() => operate('remove_topic', { id: topic.id })))) return refresh()
      const undo = () => void restore(topic).catch(fail)
      const { title } = topic
      const description = shownInToast(title, 40)
      toast.success('已移出日历', { description, duration: 15_000, action: { label: '撤销', run: undo } })
    },
    /** Not limited to one at a time, since the store queues the changes. */
    markPublished: (topicId: string, outputId: string, published: boolean) =>
      operate('mark_published', { topicId, outputId, published }).catch(fail),

    /** Opens the topic's article or project, and creates it first if there is none. For a copy, the user chooses one of three variants first. */
    async create(target: CreationTargetId, topic: CompanionTopic, variant?: CopyVariant) {
      if (store.read().opening) return
      if (target === 'copy' && !variant) return set({ copyTopic: topic, selected: null, error: '' })
      await openWork(target, isAwaited => handOff.start(topic, target, isAwaited, variant))
    },

    async openOutput(target: CreationTargetId, projectId: string) {
      await openWork(target, async isAwaited => {
        if (!(await handOff.openOutput(target, projectId, isAwaited))) await openNext(projectId, isAwaited)
      })
    },

    async chat(prompt: string) {
      // Starting the mentor takes a moment: a second click must not open a second conversation.
      if (isCalling) return
      isCalling = true
      set({ error: '' })
      await tellWhile('正在请Kessa老师过来…', handOff.chat(prompt, whileOpen())).catch(fail)
      isCalling = false
    },
  }
}
