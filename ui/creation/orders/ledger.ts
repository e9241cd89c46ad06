import type { SnapshotSource } from '#common/account.ts'
import { hasExactly, hasOnly, isId, isKey, isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { GenerationJob, GenerationKind, GenerationRequest, JobLookup } from '#common/creation/jobs.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { Failure, isGone } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { createSendOnce, type PendingStore } from '#common/send-once.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { orderOf } from '../model/projects/recovery.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { coverJobBody, matchesPendingPackaging } from '../model/requests/bodies.ts'
import { isGenerationRequest } from '../model/requests/checks.ts'
import { atTextRevision, generationFingerprint, type OrderMarks, orderFingerprint } from '../model/requests/jobs.ts'
import { isRunKey } from '../model/requests/quick-video-run.ts'
import { isUnclearJobOutcome, settlementOf } from '../model/requests/settling.ts'
import { sameCoverRequest } from '../model/templates/cover-requests.ts'
import { jobMatchesRequest } from '../model/templates/standard-requests.ts'
import { isSilent, matchCaptionRecipe } from '../model/workflow/effects.ts'
import { resultKinds, type WorkflowArtifact, type WorkflowState } from '../model/workflow/state.ts'

/** A stored order whose outcome isn't known yet. */
export type PendingGenerationEntry = {
  key: string
  /** The `orderFingerprint` of the workflow that it was made from. */
  fingerprint: string
  body: GenerationRequest
  /** `body` as text: every retry sends exactly this. */
  serialized: string
  /** Set once the cloud has answered with the job. */
  jobId?: string
}

/** An order of a one-click video; without `jobId` its answer is lost, or still awaited. */
export type SentOrder = Pick<PendingGenerationEntry, 'key' | 'body' | 'jobId'>
/** An order whose job runs or has a result. */
export type PaidOrder = Required<Pick<PendingGenerationEntry, 'body' | 'jobId'>> & { isUnderWay: boolean }

const MOST_ENTRIES = 20
const MOST_BYTES = 1_048_576

const storageFailure = (cause?: unknown) => new Failure('无法保存或读取待确认生成请求，请检查本地存储后重试', { cause })

const isEntry = (value: unknown, kind: GenerationKind): value is PendingGenerationEntry =>
  hasOnly(value, ['key', 'fingerprint', 'body', 'serialized', 'jobId']) &&
  isKey(value.key) &&
  value.key.length >= 16 &&
  typeof value.fingerprint === 'string' &&
  isGenerationRequest(value.body, kind) &&
  value.serialized === JSON.stringify(value.body) &&
  (value.jobId === undefined || isId(value.jobId))

const areDifferent = (values: readonly string[]) => new Set(values).size === values.length

/**
 * The stored list of open orders of one kind, for one user and project. An invalid list is never written; one that is
 * found in storage blocks new orders of its kind, because it may hold paid ones.
 */
function createPendingEntries({
  storage,
  owner,
  kind,
}: {
  storage: MirroredStorage
  owner: string
  kind: GenerationKind
}) {
  const place = storageKeys.generation(owner, kind)

  function parse(text: string | null): PendingGenerationEntry[] {
    if (text === null) return []
    const record: unknown = new TextEncoder().encode(text).length <= MOST_BYTES && JSON.parse(text)
    const isOurs =
      hasExactly(record, ['version', 'owner', 'kind', 'entries']) &&
      record.version === 1 &&
      record.owner === owner &&
      record.kind === kind
    const entries: unknown = isOurs && record.entries
    if (!Array.isArray(entries) || entries.length > MOST_ENTRIES) throw storageFailure()
    const fit = entries.every(entry => isEntry(entry, kind))
    if (!fit || !areDifferent(entries.map(({ key }) => key)) || !areDifferent(entries.map(entry => entry.fingerprint)))
      throw storageFailure()
    return entries
  }

  function written(entries: readonly PendingGenerationEntry[]): string | null {
    if (entries.length === 0) return null
    const text = JSON.stringify({ version: 1, owner, kind, entries })
    parse(text)
    return text
  }

  return {
    read(): PendingGenerationEntry[] {
      try {
        return parse(storage.get(place))
      } catch (cause) {
        throw storageFailure(cause)
      }
    },
    /** Resolves once the new list would survive a crash. */
    async change(next: (entries: PendingGenerationEntry[]) => readonly PendingGenerationEntry[]): Promise<void> {
      try {
        await storage.update(place, text => written(next(parse(text))))
      } catch (cause) {
        throw storageFailure(cause)
      }
    },
  }
}

type LedgerNeeds = {
  /** The `ownerScope` of user and project. */
  owner: string
  storage: MirroredStorage
  snapshot: SnapshotSource
  /** `create` of `cloudApi`, where the request goes out. */
  submitJob(body: GenerationRequest, key: string): Promise<GenerationJob>
  jobByKey(key: string): Promise<JobLookup>
  job(id: string): Promise<GenerationJob>
  newKey?(): string
}

/** `isNew`: it was ordered just now, and isn't the job of an earlier order. */
type FoundJob = { jobId: string; isNew?: boolean }
type SubmittedJob = FoundJob & { fingerprint: string }
export type PendingGenerationLedger = ReturnType<typeof createPendingGenerationLedger>

type Named = Pick<PendingGenerationEntry, 'key' | 'fingerprint'>

/** The cover that the workflow would order now. */
export function coverBodyOf(state: WorkflowState): GenerationRequest | undefined {
  try {
    return coverJobBody(state)
  } catch {
    return undefined // Settings are missing, so no stored request can match.
  }
}

/**
 * The workflow with the revisions of a stored order, for comparison: they grow when the user switches between videos, or
 * takes back an edit of the copy.
 */
function whenOrdered(state: WorkflowState, { source_revision: revision, voice_design: design }: GenerationRequest) {
  const textRevision = isRecord(design) ? Number(design.text_revision) : 0
  return atTextRevision(typeof revision === 'number' ? { ...state, sourceRevision: revision } : state, textRevision)
}

const steps: readonly GenerationKind[] = ['voice', 'outfit', 'avatar', 'effects', 'cover']

/** What a new result of this step would replace or take out of the project: results, jobs under way and the title. */
function replacedBy(kind: GenerationKind, { artifacts, pendingJobs, title }: WorkflowState): unknown[] {
  const later = steps.slice(steps.indexOf(kind))
  // An edited photo stays with a new voice.
  const made = later.filter(step => kind !== 'voice' || step !== 'outfit').map(step => artifacts[resultKinds[step]]?.id)
  const results = [...made, ...later.map(step => pendingJobs[step])]
  return [...results, kind !== 'cover' && title].filter(Boolean)
}

/** The marks that a stored order of effects may have in its fingerprint: older ones don't say that the film is silent. */
function marksOf(body: GenerationRequest): OrderMarks[] {
  const recipe = matchCaptionRecipe(body) ?? {}
  return body.mute_source === true ? [{ ...recipe, sound: 'silent' }, recipe] : [recipe]
}

/**
 * The stored orders that match the current workflow. They may have an earlier caption recipe, or other inputs of the
 * packaging template: only of the latter there can be several.
 */
function ordersOf(
  entries: readonly PendingGenerationEntry[],
  kind: GenerationKind,
  state: WorkflowState,
  remix: boolean,
): PendingGenerationEntry[] {
  if (entries.length === 0) return []
  const cover = kind === 'cover' && state.coverRecipe ? coverBodyOf(state) : undefined
  const same =
    entries.find(({ fingerprint, body }) => fingerprint === orderFingerprint(whenOrdered(state, body), kind, remix)) ??
    entries.find(({ body }) => cover && sameCoverRequest(body, cover)) ??
    // The fingerprint also has the effects that are off.
    entries.find(
      ({ body }) => kind === 'effects' && deepEqual(body, asStored(orderOf(kind, whenOrdered(state, body), remix))),
    ) ??
    entries.find(
      ({ fingerprint, body }) =>
        kind === 'effects' &&
        (remix || (body.mute_source === true) === isSilent(state)) &&
        marksOf(body).some(marks => fingerprint === orderFingerprint(whenOrdered(state, body), kind, remix, marks)),
    )
  if (same || kind !== 'effects') return same ? [same] : []
  return entries.filter(({ jobId, body }) => !jobId && matchesPendingPackaging(state, body, remix))
}

/** A copy without the members that aren't stored: requests are compared as they come back from storage. */
const asStored = (request: unknown): unknown => JSON.parse(JSON.stringify(request ?? null))

function checkedRequest(kind: GenerationKind, request: unknown): GenerationRequest {
  const body = asStored(request)
  if (!isGenerationRequest(body, kind)) throw new Error('生成参数不完整，请检查当前素材和配置')
  return body
}

const isUnderWay = ({ status }: GenerationJob) => status === 'queued' || status === 'running'
const statuses: readonly unknown[] = ['queued', 'running', 'succeeded', 'failed', 'cancelled']
/** The steps whose open orders the user can look up. */
export const checkableKinds = ['avatar', 'effects', 'cover'] as const

/**
 * Orders each distinct request of a single step at most once. A request is stored with its idempotency key before it is
 * sent; as long as its outcome is unknown, retries send the same body under the same key.
 */
export function createPendingGenerationLedger(needs: LedgerNeeds) {
  const { owner, storage, submitJob, newKey = () => crypto.randomUUID() } = needs
  if (!owner) throw storageFailure()
  const listOf = (kind: GenerationKind) => createPendingEntries({ storage, owner, kind })
  const underWay = new Set<GenerationKind>()
  /** Keys of settled entries whose removal from storage is still under way. */
  const leaving = new Set<string>()
  /** What each order was sent to replace, by its key. Whatever else is there by now may be newer than the order. */
  const replaceable = new Map<string, readonly unknown[]>()
  const forgetting = serialQueue()
  let disposed = false
  const snapshot: SnapshotSource = () => (disposed ? null : needs.snapshot())

  const bind = (kind: GenerationKind, { key, fingerprint }: Named, jobId: string) =>
    listOf(kind).change(entries => {
      if (!entries.some(entry => entry.key === key && entry.fingerprint === fingerprint)) throw storageFailure()
      return entries.map(entry => (entry.key === key ? { ...entry, jobId } : entry))
    })

  /** Removes settled orders, for readers even before the storage is written. Returns whether there were any. */
  async function drop(kind: GenerationKind, isOver: (entry: PendingGenerationEntry) => boolean): Promise<boolean> {
    if (disposed) return false
    const list = listOf(kind)
    const over = list.read().flatMap(entry => (isOver(entry) ? [entry.key] : []))
    if (over.length === 0) return false
    for (const key of over) leaving.add(key)
    try {
      await forgetting(() => list.change(entries => entries.filter(({ key }) => !over.includes(key))))
      return true
    } finally {
      for (const key of over) leaving.delete(key)
    }
  }

  /**
   * Drops the orders whose jobs have ended without a result. If there are none, the oldest with a result goes, provided
   * that the user also finds this in "我的作品".
   */
  async function makeRoom(kind: GenerationKind): Promise<void> {
    const looks = listOf(kind)
      .read()
      .filter(({ jobId }) => jobId)
      .map(async entry => ({ key: entry.key, job: await lookUp(kind, entry).catch(() => undefined) }))
    const found = await Promise.all(looks)
    const over = found.filter(({ job }) => job === 'over')
    const isInWorks = checkableKinds.some(listed => listed === kind)
    const made = found.find(({ job }) => isInWorks && typeof job === 'object' && job.status === 'succeeded')
    const dropped = over.length > 0 || !made ? over : [made]
    await drop(kind, entry => dropped.some(({ key }) => key === entry.key))
  }

  /** Stores an order, in place of the one with the key `over`. */
  async function add(kind: GenerationKind, added: PendingGenerationEntry, over?: string): Promise<void> {
    const list = listOf(kind)
    const others = (entries: PendingGenerationEntry[]) => entries.filter(({ key }) => key !== over)
    if (others(list.read()).length >= MOST_ENTRIES) await makeRoom(kind)
    await list.change(entries => {
      if (entries.some(({ key }) => key === added.key)) throw storageFailure()
      return [...others(entries), added]
    })
  }

  /** Sends the order stored under `fingerprint`, or stores a new one first. */
  async function order(
    kind: GenerationKind,
    state: WorkflowState,
    fingerprint: string,
    body: GenerationRequest,
  ): Promise<FoundJob | undefined> {
    const list = listOf(kind)
    let key = ''
    let isNew = false
    let failure: unknown
    const store: PendingStore = {
      async read() {
        const entry = list.read().find(entry => entry.fingerprint === fingerprint)
        return entry ? { key: entry.key, body: entry.serialized, at: 0 } : null
      },
      write(_, { key, body: serialized }) {
        isNew = true
        return add(kind, { key, fingerprint, body: JSON.parse(serialized), serialized })
      },
      // An order that has a job stays until the job has ended.
      remove: () => list.change(entries => entries.filter(entry => entry.key !== key || entry.jobId)),
    }
    const orders = createSendOnce<GenerationJob>({
      store,
      snapshot,
      newKey,
      async send(sent, sentKey) {
        key = sentKey
        replaceable.set(key, replacedBy(kind, state))
        try {
          const job = await submitJob(sent as GenerationRequest, key)
          if (isId(job?.id) && jobMatchesRequest(job, sent, kind) && statuses.includes(job.status)) return job
          throw new Error('生成提交结果尚未确认，请重试核对同一请求')
        } catch (error) {
          failure = error
          return failedAnswer(error)
        }
      },
      // A resent request may have arrived the first time, whatever error the retry gets.
      settles: (error, resent) =>
        resent && error.code !== 'PORTRAIT_PREPARATION_FAILED' ? 'unclear' : settlementOf('generation', error),
      keep: ({ id }) => bind(kind, { key, fingerprint }, id),
    })
    const outcome = await orders.send(fingerprint, body)
    if (outcome.state === 'changed') return undefined
    if (outcome.state !== 'done') throw failure
    return { jobId: outcome.value.id, isNew }
  }

  /** Looks up the outcome of an earlier order. Returns its job while that runs or has a result to take over. */
  async function lookUp(kind: GenerationKind, { key, jobId, body }: PendingGenerationEntry) {
    let job: JobLookup
    try {
      job = await (jobId ? needs.job(jobId) : needs.jobByKey(key))
    } catch (error) {
      if (jobId && isGone(error)) return 'over'
      throw error
    }
    if (job.status === 'unknown') return 'never arrived'
    if (!isId(job.id) || (jobId && job.id !== jobId) || !jobMatchesRequest(job, body, kind))
      throw new Error('上次生成任务回执不匹配，请核对原任务')
    if (!statuses.includes(job.status)) throw new Error('上次生成任务状态不明确，请核对原任务')
    // A finished result that the workflow doesn't have yet is taken over: a new order would be paid for again.
    const hasResult = job.status === 'succeeded' && job.artifact_id
    return isUnderWay(job) || hasResult || isUnclearJobOutcome(kind, job) ? job : 'over'
  }

  async function findOrOrder(
    kind: GenerationKind,
    state: WorkflowState,
    remix: boolean,
    buildBody: () => GenerationRequest,
    retry: boolean,
  ): Promise<FoundJob | undefined> {
    const entries = listOf(kind).read()
    const [found, another] = ordersOf(entries, kind, state, remix)
    if (another) throw new Error('有多个待确认包装请求，请先确认原请求')
    let entry = found
    if (!entry) {
      const body = checkedRequest(kind, buildBody())
      // A one-click video writes the members of its requests in another order.
      entry = entries.find(entry => deepEqual(entry.body, body))
      if (!entry) return order(kind, state, orderFingerprint(state, kind, remix), body)
    }
    if (retry && checkableKinds.some(checkable => checkable === kind)) {
      const earlier = await lookUp(kind, entry)
      if (disposed) return undefined
      if (earlier === 'over') {
        // The next press orders what is shown by then, which may be other defaults than those of this order.
        await drop(kind, ({ key }) => key === entry.key)
        throw new Error('生成失败，请重试')
      }
      if (earlier !== 'never arrived') {
        await bind(kind, entry, earlier.id)
        return { jobId: earlier.id }
      }
    }
    return entry.jobId ? { jobId: entry.jobId } : order(kind, state, entry.fingerprint, entry.body)
  }

  function openOrders(kind: GenerationKind, state: WorkflowState, remix: boolean): PendingGenerationEntry[] {
    try {
      const open = listOf(kind)
        .read()
        .filter(({ key }) => !leaving.has(key))
      return ordersOf(open, kind, state, remix)
    } catch {
      return [] // The error is shown when the user orders something.
    }
  }

  return {
    /** Whether there is an open order that matches the current workflow. */
    hasPending: (kind: GenerationKind, state: WorkflowState, remix = false) =>
      openOrders(kind, state, remix).length > 0,

    /**
     * Orders a step, or resumes a matching open order. With `retry` the outcome of that order is looked up first.
     * Returns undefined while another order of the kind is being submitted, and after `dispose`.
     */
    async submit(
      kind: GenerationKind,
      state: WorkflowState,
      remix: boolean,
      buildBody: () => GenerationRequest,
      retry = false,
    ): Promise<SubmittedJob | undefined> {
      if (disposed || underWay.has(kind)) return undefined
      underWay.add(kind)
      try {
        await storage.ready.catch(cause => {
          throw storageFailure(cause)
        })
        await forgetting.idle()
        const job = disposed ? undefined : await findOrOrder(kind, state, remix, buildBody, retry)
        return disposed || !job ? undefined : { ...job, fingerprint: generationFingerprint(state, kind, remix) }
      } catch (error) {
        if (disposed) return undefined
        throw error
      } finally {
        underWay.delete(kind)
      }
    },

    /**
     * Finds the job of an order whose answer was lost, unless its result might replace something newer: then the user has
     * to ask for it. Never orders anything. `current` returns undefined once the job wouldn't be followed any more.
     */
    async findLost(
      kind: GenerationKind,
      current: () => WorkflowState | undefined,
      remix = false,
    ): Promise<SubmittedJob | undefined> {
      await storage.ready
      const started = current()
      const [entry] = started ? openOrders(kind, started, remix) : []
      // A one-click video goes on with its own order, at a press.
      if (!entry || isRunKey(entry.key, kind)) return undefined
      const known = replaceable.get(entry.key) ?? []
      /** The workflow, if the order still belongs to it. The user may have typed or ordered something meanwhile. */
      const fitting = (jobId?: string): WorkflowState | undefined => {
        const state = disposed || underWay.has(kind) ? undefined : current()
        const isOpen =
          state && openOrders(kind, state, remix).some(open => open.key === entry.key && open.jobId === jobId)
        if (!isOpen) return undefined
        // New music replaces nothing but the film that it was ordered for.
        const replaced = remix ? [state.pendingJobs[kind]].filter(Boolean) : replacedBy(kind, state)
        return replaced.every(part => known.includes(part)) ? state : undefined
      }
      if (!fitting()) return undefined
      const job = await lookUp(kind, entry)
      if (typeof job !== 'object' || !fitting()) return undefined
      await bind(kind, entry, job.id)
      const state = fitting(job.id)
      return state && { jobId: job.id, fingerprint: generationFingerprint(state, kind, remix) }
    },

    /** The finished job of a matching order that the workflow doesn't wait for. A one-click video offers its own. */
    async findMade(kind: GenerationKind, state: WorkflowState): Promise<GenerationJob | undefined> {
      await storage.ready
      const [entry] = openOrders(kind, state, false)
      if (!entry?.jobId || isRunKey(entry.key, kind)) return undefined
      const job = await lookUp(kind, entry)
      return typeof job === 'object' && job.status === 'succeeded' ? job : undefined
    },

    /**
     * The matching open order if it is paid: another one would be paid for in vain. One that has ended without a result is
     * removed, so that `keep` can store its successor.
     */
    async findPaid(kind: GenerationKind, state: WorkflowState): Promise<PaidOrder | undefined> {
      await storage.ready
      const [entry] = openOrders(kind, state, false)
      if (!entry) return undefined
      const job = await lookUp(kind, entry)
      if (job === 'over') await drop(kind, ({ key }) => key === entry.key)
      return typeof job === 'object' ? { body: entry.body, jobId: job.id, isUnderWay: isUnderWay(job) } : undefined
    },

    /**
     * Adds an order that the workflow waits for, unless it is there, so that `submit` finds it. A job that was ordered
     * again in "我的作品" is missing, or its failed predecessor stands in its place. Without a body nothing is added.
     */
    async keep(
      kind: GenerationKind,
      { key = newKey(), jobId }: Partial<SentOrder>,
      state: WorkflowState,
      remix: boolean,
      buildBody: () => GenerationRequest | undefined,
    ): Promise<void> {
      await storage.ready
      const list = listOf(kind)
      let entries: PendingGenerationEntry[]
      try {
        entries = list.read()
      } catch {
        return // An unreadable list blocks all orders of its kind, so this one can't be paid for again either.
      }
      if (entries.some(entry => entry.key === key || (jobId && entry.jobId === jobId))) return
      const [earlier] = ordersOf(entries, kind, state, remix)
      if (earlier && jobId) return bind(kind, earlier, jobId)
      // This order may never have arrived, and the earlier one is paid for.
      if (earlier?.jobId) return
      const request = buildBody()
      if (!request) return
      const body = checkedRequest(kind, request)
      const fingerprint = orderFingerprint(whenOrdered(state, body), kind, remix)
      const entry = { key, fingerprint, body, serialized: JSON.stringify(body), ...(jobId && { jobId }) }
      await add(kind, entry, earlier?.key)
    },

    /** Removes the order of a job that has definitely ended. */
    settled: (kind: GenerationKind, jobId: string) => drop(kind, entry => entry.jobId === jobId),

    /** Removes the order with this request: the workflow has its result, or there is none. */
    settledMatching(kind: GenerationKind, body: GenerationRequest) {
      const request = asStored(body)
      return drop(kind, entry => deepEqual(entry.body, request))
    },

    /**
     * Removes the matching open order if the cloud says that this is its result, or that it has none: then its job was
     * ordered again in "我的作品". Returns whether it did. A voice that `hasJustCome` also settles an earlier order of the
     * same: that one's result would replace the voice, and take out of the project what was made from it.
     */
    async settledByResult(
      kind: GenerationKind,
      state: WorkflowState,
      { id, snapshot }: Pick<WorkflowArtifact, 'id' | 'snapshot'>,
      hasJustCome = false,
    ): Promise<boolean> {
      await storage.ready
      const [entry] = openOrders(kind, state, false)
      if (!entry) return false
      const { text, reference_id: voice } = entry.body
      const isRepeated = hasJustCome && kind === 'voice' && snapshot.text === text && snapshot.reference_id === voice
      const job = isRepeated ? 'over' : await lookUp(kind, entry)
      const isSettled = job === 'over' || (typeof job === 'object' && job.artifact_id === id)
      return isSettled && drop(kind, ({ key }) => key === entry.key)
    },

    dispose() {
      disposed = true
    },
  }
}
