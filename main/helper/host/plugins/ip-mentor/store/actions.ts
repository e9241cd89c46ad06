/*
 * Turns an action on the content calendar into the parts of the state that it changes. Each change
 * takes the current state and unchecked input, throws a `Failure` if they don't fit, and otherwise
 * returns new values for the fields it alters; the store lays these over the old state and raises
 * the revision. The changes build on one another through that state: topics are adopted from a
 * saved batch, outputs need a creation link, and only a recorded output can be marked as
 * published.
 */
import { isAmong, isRecord, type PlainRecord } from '#common/checks.ts'
import {
  type CompanionAction,
  type CompanionState,
  type CompanionTopic,
  type CreationLink,
  creationVariants,
  type DiagnosisSnapshot,
  diagnosisPlatforms,
  type TopicOutput,
  topicState,
  variantOf,
} from '#common/companion/state.ts'
import { isCreationTarget } from '#common/companion/targets.ts'
import { isIdentity, type TopicRequest } from '#common/companion/topics.ts'
import { Failure } from '#common/failure.ts'
import { mergeChanges } from '#common/merge-changes.ts'
import { isDay, isTextWithin, topicOf } from './topic.ts'

const MOST_TOPICS = 5000
const BATCH = 10
const MOST_ITEMS = 100
const MOST_REQUEST = 100_000
const MOST_WORKS = 200
const MOST_ACCOUNT_ID = 300

/** The changed parts of the state. The state itself is immutable, since others may still be reading it. */
type Change = (state: CompanionState, input: PlainRecord) => Partial<CompanionState>

const isPlatform = isAmong(diagnosisPlatforms)
const isVariant = isAmong(creationVariants)

/** Validates the number of rows and each row, or throws the failure. */
function rowsOf<Row>(value: unknown, most: number, fits: (row: unknown) => row is Row, failure: string): Row[] {
  // An empty list passes; callers that need at least one row check that themselves.
  if (Array.isArray(value) && value.length <= most && value.every(fits)) return value
  throw new Failure(failure)
}

const haveRepeats = (values: readonly string[]) => new Set(values).size < values.length
const findTopic = ({ topics }: CompanionState, id: unknown) => topics.find(topic => topic.id === id)

/**
 * With 4999 topics stored, one more passes and two are refused. Adding none passes even when the
 * calendar is full.
 */
function checkRoom({ topics }: CompanionState, more: number) {
  if (topics.length + more > MOST_TOPICS) throw new Failure('日历选题数量已达上限')
}

/**
 * The other rows keep their identity, which the store uses to cache their JSON. A row altered in
 * place would be written with its old JSON.
 */
const withTopic = ({ topics }: CompanionState, changed: CompanionTopic) => ({
  topics: topics.map(topic => (topic.id === changed.id ? changed : topic)),
})

/**
 * Adds a topic with an unknown id; otherwise replaces the stored one if the caller saw its latest
 * version, or else merges both changes if it can.
 */
const saveTopic: Change = (state, { topic: given, before }) => {
  const topic = topicOf(given)
  const stored = findTopic(state, topic.id)
  if (!stored) {
    checkRoom(state, 1)
    return { topics: [...state.topics, topic] }
  }
  // These three come from the stored topic whatever the caller sends, so an edit can't undo
  // recorded outputs or pick its own version.
  const { version, outputs, status } = stored
  const withOwn = (each: CompanionTopic) => ({ ...each, version, outputs, status })
  const isNewest = isRecord(given) && given.version === version
  // Conflict: the mentor or another window has changed it since it was opened.
  const base = !isNewest && isRecord(given) && isRecord(before) ? topicOf({ ...given, ...before }) : null
  // For an outdated version, `base` is the topic as it was opened: the given one with the old
  // values from `before` laid over it. If the angle was A when opened, is B here and still A in
  // the store, B is taken; if the store has C by now, there is no merge and the save is refused.
  // Giving `base` and `topic` the same version, outputs and status keeps those from counting as
  // edits.
  const next = isNewest ? topic : base && mergeChanges(withOwn(base), withOwn(topic), stored)
  if (!next) throw new Failure('选题已被更新，请刷新')
  return withTopic(state, { ...withOwn(next), version: version + 1 })
}

const removeTopic: Change = (state, { id }) => {
  if (!findTopic(state, id)) throw new Failure('选题不存在')
  return { topics: state.topics.filter(topic => topic.id !== id) }
}

const schedule: Change = (state, { items }) => {
  const moves = rowsOf(items, MOST_ITEMS, isRecord, '排期无效')
  if (!moves.length) throw new Failure('排期无效')
  // A map keeps its order when a value is replaced, so topics stay in their places. Being a copy,
  // it also lets a bad row further down refuse the whole list without a trace.
  const topics = new Map(state.topics.map(topic => [topic.id as unknown, topic]))
  for (const { id, date } of moves) {
    const topic = topics.get(id)
    if (!topic || !isDay(date)) throw new Failure('排期无效')
    // Reads from the map, so a topic listed twice ends on its later date, with its version raised
    // by two.
    topics.set(id, { ...topic, date, scheduled: true, version: topic.version + 1 })
  }
  return { topics: [...topics.values()] }
}

/**
 * At most one request is pending. Null clears it; another request is refused until then, though
 * the same one may be sent again.
 */
const setPending: Change = ({ pending }, { request, id }) => {
  if (request === null) {
    // Without an id, whatever is pending is cleared.
    if (id !== undefined && id !== pending?.requestId) throw new Failure('原请求身份已变化')
    return { pending: null }
  }
  const text = JSON.stringify(request)
  // `isRecord` has to come first: for a missing request `text` is undefined and has no length.
  if (!isRecord(request) || !isIdentity(request.requestId) || text.length > MOST_REQUEST)
    throw new Failure('候选请求无效')
  // Compared as JSON, so a repeated request must have its keys in the same order.
  if (pending && JSON.stringify(pending) !== text) throw new Failure('请先查询原候选请求')
  return { pending: request as TopicRequest }
}

const saveBatch: Change = ({ batches, pending }, { id, topics: given }) => {
  const failure = '候选批次须包含十条选题'
  const rows = rowsOf(given, BATCH, isRecord, failure)
  // `rowsOf` allows no more than ten rows and this no fewer, so a batch has exactly ten.
  if (!isIdentity(id) || rows.length < BATCH) throw new Failure(failure)
  const topics = rows.map(topicOf)
  if (haveRepeats(topics.map(topic => topic.id)) || haveRepeats(topics.map(({ title }) => title.trim())))
    throw new Failure('候选重复')
  const stored = batches.find(batch => batch.id === id)
  // Saving the same result again is allowed, so a caller may repeat a save whose answer it missed.
  if (stored && JSON.stringify(stored.topics) !== JSON.stringify(topics)) throw new Failure('批次身份已用于另一份结果')
  // A repeated save adds no second batch, but it still clears the pending request whose id the
  // batch bears.
  return {
    ...(!stored && { batches: [...batches, { id, topics, createdAt: Date.now(), adopted: [] }] }),
    ...(pending?.requestId === id && { pending: null }),
  }
}

const adopt: Change = (state, { batchId, topics: given }) => {
  const failure = '请选择有效批次和选题'
  const batch = state.batches.find(({ id }) => id === batchId)
  const rows = rowsOf(given, BATCH, isRecord, failure)
  if (!batch || !rows.length) throw new Failure(failure)
  const chosen = rows.map(topicOf)
  if (haveRepeats(chosen.map(({ id }) => id))) throw new Failure('选题重复')
  if (!chosen.every(({ id }) => batch.topics.some(topic => topic.id === id))) throw new Failure('选题不属于本批次')
  // Topics already in the calendar are skipped, not overwritten. The others go in as the caller
  // sent them, so a new date counts rather than the one in the batch.
  const added = chosen.filter(({ id }) => !findTopic(state, id))
  checkRoom(state, added.length)
  const adopted = [...batch.adopted, ...added.map(({ id }) => id)]
  return {
    topics: [...state.topics, ...added],
    batches: state.batches.map(each => (each === batch ? { ...batch, adopted } : each)),
  }
}

/**
 * The status is worked out from the outputs here, so the two can't drift apart.
 */
const withOutputs = (state: CompanionState, topic: CompanionTopic, outputs: TopicOutput[]) =>
  withTopic(state, { ...topic, outputs, status: topicState({ outputs }) })

/**
 * The given list replaces all earlier outputs of this project, and an empty one removes them;
 * outputs of other projects stay.
 */
const recordOutputs: Change = (state, { topicId, target, projectId, outputs }) => {
  const failure = '成果关联无效'
  const topic = findTopic(state, topicId)
  const link = state.creationLinks.find(
    each => each.topicId === topicId && each.target === target && each.projectId === projectId,
  )
  const isFinished = (output: unknown): output is TopicOutput =>
    isRecord(output) && isIdentity(output.id) && output.target === target && output.status === 'succeeded'
  const finished = rowsOf(outputs, MOST_ITEMS, isFinished, failure)
  if (!topic || !link) throw new Failure(failure)
  const isOwn = (output: TopicOutput) => output.projectId === link.projectId
  // The caller's list isn't asked about publication, so the mark is carried over by output id.
  const published = topic.outputs.filter(output => isOwn(output) && output.published).map(({ id }) => id)
  return withOutputs(state, topic, [
    ...topic.outputs.filter(output => !isOwn(output)),
    ...finished.map(({ id }): TopicOutput => {
      const output: TopicOutput = { id, target: link.target, status: 'succeeded', projectId: link.projectId }
      return published.includes(id) ? { ...output, published: true } : output
    }),
  ])
}

const markPublished: Change = (state, { topicId, outputId, published }) => {
  const topic = findTopic(state, topicId)
  if (!topic?.outputs.some(({ id }) => id === outputId) || typeof published !== 'boolean')
    throw new Failure('请选择真实成果再记录发布状态')
  const record = (output: TopicOutput): TopicOutput =>
    output.id === outputId ? { ...output, published, publicationSource: 'user-recorded' } : output
  return withOutputs(state, topic, topic.outputs.map(record))
}

/**
 * The first reservation wins: later callers get its link and continue with that project, unless it was deleted. The
 * last link counts then; the earlier ones keep their results.
 */
const linkCreation =
  (phase: CreationLink['phase']): Change =>
  (state, { topicId, target, projectId, variant: given, version, replaces }) => {
    const { creationLinks } = state
    const topic = findTopic(state, topicId)
    if (!topic || !isCreationTarget(target) || !isIdentity(projectId)) throw new Failure('创作关联无效')
    // Only copy has variants; for other targets a given one is ignored, not refused.
    const variant = target === 'copy' ? (given ?? 'original') : 'default'
    if (!isVariant(variant)) throw new Failure('创作方式无效')
    // The last link, because replaced ones stay in the list.
    const stored = creationLinks.findLast(
      link => link.topicId === topic.id && link.target === target && variantOf(link) === variant,
    )
    // `replaces` must name the project that is linked now. If two windows both replace p1, the
    // first adds p4; the second no longer matches and gets p4.
    if (!stored || stored.projectId === replaces) {
      const madeFrom = Number.isSafeInteger(version) ? (version as number) : 0
      const link: CreationLink = { topicId: topic.id, target, variant, projectId, version: madeFrom, phase }
      return { creationLinks: [...creationLinks, link] }
    }
    // Losing a reservation is no error: the caller finds the winning project in the returned
    // state.
    if (phase === 'prepared') return {}
    if (stored.projectId !== projectId) throw new Failure('该类型已有草稿，请继续原工程')
    return { creationLinks: creationLinks.map(link => (link === stored ? { ...stored, phase } : link)) }
  }

/**
 * `expectedRevision` belongs to the request, so it is taken out before the rest is stored.
 */
const saveDiagnosis: Change = ({ diagnoses, accounts }, { expectedRevision: _, ...given }) => {
  const { id, platform, account, works, insights } = given
  const isWhole =
    isIdentity(id) &&
    isPlatform(platform) &&
    isRecord(account) &&
    account.id !== '' &&
    isTextWithin(account.id, MOST_ACCOUNT_ID) &&
    Array.isArray(works) &&
    works.length <= MOST_WORKS &&
    Array.isArray(insights)
  if (!isWhole) throw new Failure('诊断数据无效')
  // In seconds, whereas `createdAt` of a batch is in milliseconds.
  const snapshot = { ...given, capturedAt: given.capturedAt ?? Date.now() / 1000 } as DiagnosisSnapshot
  const isKnown = diagnoses.some(diagnosis => diagnosis.id === id)
  // The same id on another platform is another account. A replaced account moves to the end, while
  // a replaced diagnosis keeps its place.
  const others = accounts.filter(each => each.id !== account.id || each.platform !== platform)
  return {
    diagnoses: isKnown
      ? diagnoses.map(diagnosis => (diagnosis.id === id ? snapshot : diagnosis))
      : [...diagnoses, snapshot],
    accounts: [...others, { ...snapshot.account, platform }],
  }
}

/** The changes of each writing action. */
export const changes: Record<Exclude<CompanionAction, 'read'>, Change> = {
  save_topic: saveTopic,
  remove_topic: removeTopic,
  schedule,
  pending: setPending,
  save_batch: saveBatch,
  adopt,
  record_outputs: recordOutputs,
  mark_published: markPublished,
  reserve_creation: linkCreation('prepared'),
  link_creation: linkCreation('ready'),
  save_diagnosis: saveDiagnosis,
}
