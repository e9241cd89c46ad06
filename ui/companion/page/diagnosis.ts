import type { MentorReceipt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import type { CaptureCapability } from '#common/cloud/answers/mentor.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import type { DiagnosisPlatform, DiagnosisSnapshot } from '#common/companion/state.ts'
import { cleanBridgeError, codeOf, Failure, statusOf } from '#common/failure.ts'
import type { SignedIn } from '#ui/creation/cloud/account.ts'
import { settlementOf } from '#ui/creation/model/requests/settling.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore } from '#ui/kit/store.ts'
import { diagnosisMetrics, joinPages } from '../account-data.ts'
import {
  ANALYSIS_FAILED,
  type Analysis,
  analysisKey,
  diagnosisPrompt,
  MOST_PROMPT,
  parseDiagnosisAnswer,
} from '../mentor-client/analysis.ts'
import { keepRecord } from '../mentor-client/ask-once.ts'
import type { CompanionCore } from './core.ts'
import { createNewestWaiter } from './newest-waiter.ts'

export type Capture = { key: string; body: { platform: DiagnosisPlatform; account: string; cursor: string } }

/** The pending requests and ticked action items of one account. Stored, so they survive a crash. */
function createDiagnosisRecords(open: () => MirroredStorage, ownerId: string) {
  const captureKey = `ip-diagnosis-pending:${ownerId}`
  const analysisPointer = `ip-diagnosis-analysis:${ownerId}`
  const donePrefix = `ip-action:${ownerId}:`
  const stored = (key: string): unknown => JSON.parse(open().get(key) ?? 'null')

  return {
    async read() {
      const storage = open()
      await storage.ready
      return {
        capture: stored(captureKey) as Capture | null,
        analysis: stored(analysisPointer) as Analysis | null,
        done: storage.keys().filter(key => key.startsWith(donePrefix) && storage.get(key) === 'true'),
      }
    },
    keepCapture: (capture: Capture) => keepRecord(open(), captureKey, capture),
    dropCapture: () => open().remove(captureKey),
    keepAnalysis: (analysis: Analysis) => keepRecord(open(), analysisPointer, analysis),
    dropAnalysis: () => open().remove(analysisPointer),
    /** Also deletes the record of the request to the mentor. */
    async giveUpAnalysis(analysis: Analysis) {
      await open().remove(analysisPointer)
      await open().remove(analysisKey(ownerId, analysis))
    },
    /** The storage key of an action item. */
    doneKey: ({ id }: DiagnosisSnapshot, index: number) => `${donePrefix}${id}:${index}`,
    keepDone: (key: string, isDone: boolean) => open().set(key, String(isDone)),
  }
}

const SNAPSHOTS = '/v1/ip-companion/snapshots' satisfies CloudPath<'POST'>
const LEAST_ACCOUNT = 3
const MOST_ACCOUNT = 2048

const captures = createNewestWaiter<{ answer: unknown }>()
const analyses = createNewestWaiter<MentorReceipt>()

export type DiagnosisState = {
  platform: DiagnosisPlatform
  /** The typed account id or profile URL. */
  account: string
  busy: 'capture' | 'analysis' | null
  error: string
  tab: 'analysis' | 'works' | 'actions'
  /** What the cloud can capture; null until it has answered. */
  capabilities: readonly CaptureCapability[] | null
  /** The pending requests. */
  capture: Capture | null
  analysis: Analysis | null
  /** The keys of the ticked action items. */
  done: readonly string[]
}

const first: DiagnosisState = {
  platform: 'douyin',
  account: '',
  busy: null,
  error: '',
  tab: 'analysis',
  capabilities: null,
  capture: null,
  analysis: null,
  done: [],
}

/** What was chosen when the panel was last left, by account. */
const choices = new Map<string, Pick<DiagnosisState, 'platform' | 'account'>>()

export type DiagnosisNeeds = {
  core: CompanionCore
  ownerId: string
  cloud: CloudCall
  records(): MirroredStorage
  analyse(analysis: Analysis): Promise<MentorReceipt>
  newId(): string
}

const isSnapshot = (value: unknown): value is DiagnosisSnapshot =>
  isRecord(value) && isRecord(value.account) && Array.isArray(value.works)

/** Shown when the cloud's capabilities can't be loaded. */
export const UNREACHED = '账号采集服务暂不可用，已有诊断仍可查看'

/** The account as it was typed for this capture. */
const inputOf = (run: DiagnosisSnapshot | undefined) => String(run?.account.input ?? '')

/**
 * The newest diagnosis of the account in the field; if that was never captured, the platform's newest. A link that was
 * copied anew has other parameters, so it is recognised by the account's id in its path.
 */
export function lastOf(
  runs: readonly DiagnosisSnapshot[],
  { platform, account }: Pick<DiagnosisState, 'platform' | 'account'>,
) {
  const typed = account.trim()
  const path = typed.replace(/[?#].*/, '').split('/')
  const ofPlatform = runs.filter(run => run.platform === platform)
  const known = ofPlatform.findLast(run => run.account.input === typed || path.includes(run.account.id))
  return ofPlatform.findLast(run => !known || run.account.id === known.account.id)
}

/**
 * The diagnosis whose advice is shown. A new capture has none yet: until then, the latest advice for the same account
 * stays visible.
 */
export function advisedOf(runs: readonly DiagnosisSnapshot[], shown: DiagnosisSnapshot): DiagnosisSnapshot {
  const { platform, account } = shown
  const own = runs.filter(run => run.platform === platform && run.account.id === account.id)
  return shown.insights.length ? shown : (own.findLast(({ insights }) => insights.length > 0) ?? shown)
}

/** "账号诊断": captures an account and has the mentor analyse it. Both requests are idempotent, as they cost money. */
export function createDiagnosis({ core, ownerId, cloud, records: open, analyse, newId }: DiagnosisNeeds) {
  const store = createStore({ ...first, ...choices.get(ownerId) })
  const { set } = store
  const records = createDiagnosisRecords(open, ownerId)
  /** Resolves when the stored requests have been read: no new one may start before. */
  let reading: Promise<unknown> = Promise.resolve()
  let isOpen = false

  const runs = () => core.store.read().companion.diagnoses
  const shown = () => lastOf(runs(), store.read())

  async function work(busy: 'capture' | 'analysis', task: (account: SignedIn) => Promise<void>) {
    if (store.read().busy) return
    set({ busy, error: '' })
    let account: SignedIn | undefined
    try {
      await reading
      account = await core.account()
      await task(account)
    } catch (error) {
      // Not shown to another account that has signed in since.
      if (!account || (await account.isStill()))
        fail(error, busy === 'capture' ? '采集未完成，请查询原请求' : '分析未完成')
    } finally {
      set({ busy: null })
    }
  }

  function fail(error: unknown, otherwise: string) {
    const sentence = cleanBridgeError(error, otherwise)
    if (isOpen) set({ error: sentence })
    else toast.error(sentence)
  }

  async function dropCapture() {
    await records.dropCapture()
    set({ capture: null })
  }

  async function beginCapture(cursor: string): Promise<Capture> {
    const { platform, account: typed } = store.read()
    // A further page belongs to the shown account, even if another one has been typed.
    const account = (cursor && inputOf(shown())) || typed.trim()
    // Validated before storing, as a stored request that the main process refuses would block all others.
    if (account.length < LEAST_ACCOUNT || account.length > MOST_ACCOUNT) throw new Failure('账号采集请求无效')
    const capture = { key: newId(), body: { platform, account, cursor } }
    await records.keepCapture(capture)
    set({ capture })
    return capture
  }

  async function takeCapture(answer: unknown, { cursor }: Capture['body']) {
    const { status, message, id, snapshot } = isRecord(answer) ? answer : {}
    if (status === 'failed') {
      await dropCapture()
      throw new Failure(String(message || '采集未完成'))
    }
    if (status !== 'succeeded' || !isSnapshot(snapshot)) throw new Failure('原采集请求尚未确认，稍后查询原请求')
    let captured: DiagnosisSnapshot = { ...snapshot, id: String(id), insights: [] }
    const earlier = shown()
    // Already stored before a restart, and possibly analysed since: it must not be overwritten.
    if (!runs().some(run => run.id === captured.id)) {
      if (cursor && earlier) {
        if (captured.account.id !== earlier.account.id || captured.platform !== earlier.platform)
          throw new Failure('分页账号身份不匹配')
        captured = joinPages(earlier, captured)
      }
      await core.operate('save_diagnosis', captured)
    }
    await dropCapture()
    set({ account: inputOf(snapshot) })
  }

  async function beginAnalysis(snapshot: DiagnosisSnapshot): Promise<Analysis> {
    const prompt = diagnosisPrompt(snapshot, diagnosisMetrics(snapshot))
    if (prompt.length > MOST_PROMPT) throw new Failure('本次作品信息过长，请减少样本后分析')
    const analysis = { id: newId(), prompt, snapshotId: snapshot.id }
    await records.keepAnalysis(analysis)
    set({ analysis })
    return analysis
  }

  async function dropAnalysis(analysis: Analysis) {
    await records.giveUpAnalysis(analysis)
    set({ analysis: null })
  }

  function setDone(key: string, isDone: boolean) {
    const others = store.read().done.filter(each => each !== key)
    set({ done: isDone ? [...others, key] : others })
    records.keepDone(key, isDone).catch(error => fail(error, '操作未完成'))
  }

  /** Ticks are stored by index, so those of replaced action items are cleared. */
  function untickReplaced(earlier: DiagnosisSnapshot, actions: readonly string[]) {
    const before = Array.isArray(earlier.actions) ? earlier.actions : []
    for (const [index, action] of before.entries())
      if (action !== actions[index]) setDone(records.doneKey(earlier, index), false)
  }

  async function readRecords() {
    const { capture, analysis, done } = await records.read()
    const analysed = runs().find(({ id }) => id === analysis?.snapshotId)
    set({ capture, analysis, done })
    // Selects the account of the pending capture, as a further page can only be merged into its own account.
    if (capture) set({ platform: capture.body.platform, account: capture.body.account })
    else if (analysed && !choices.has(ownerId))
      set({ platform: analysed.platform, account: store.read().account || inputOf(analysed) })
  }

  /**
   * Captures the account or its next page of works. A pending request is looked up, and sent again with its key only if
   * it never arrived.
   */
  const captureSnapshot = (cursor = '') =>
    work('capture', async account => {
      const earlier = store.read().capture
      const { key, body } = earlier ?? (await beginCapture(cursor))
      const own = account.bind({
        order: () => cloud('POST', SNAPSHOTS, body, key),
        lookUp: () => cloud('GET', `${SNAPSHOTS}/by-key/${key}`),
      })
      const lookUpOrOrder = () =>
        own.lookUp().catch(error => {
          if (statusOf(error) === 404) return own.order()
          throw error
        })
      const answered = await captures
        .wait(core.keyOf(key), async () => ({ answer: await (earlier ? lookUpOrOrder() : own.order()) }))
        .catch(async error => {
          if (settlementOf('capture', error) === 'refused') await dropCapture()
          throw error
        })
      if (!answered) return
      await takeCapture(answered.answer, body)
    })

  const analyseDiagnosis = () =>
    work('analysis', async account => {
      const own = account.bind({ analyse })
      const snapshot = shown()
      if (!snapshot) return
      const analysis = store.read().analysis ?? (await beginAnalysis(snapshot))
      const receipt = await analyses
        .wait(core.keyOf(analysis.id), () => own.analyse(analysis))
        .catch(async error => {
          if (codeOf(error) === ANALYSIS_FAILED) await dropAnalysis(analysis)
          throw error
        })
      if (!receipt) return
      const analysed = runs().find(({ id }) => id === analysis.snapshotId)
      if (!analysed) throw new Failure('原诊断快照不存在')
      const answer = parseDiagnosisAnswer(receipt, analysed)
      await core.operate('save_diagnosis', { ...analysed, ...answer })
      untickReplaced(analysed, answer.actions)
      await records.dropAnalysis()
      set({ analysis: null })
      // The analysis takes a minute or two, so the user may be viewing another diagnosis.
      const now = shown()
      const isShown = now && advisedOf(runs(), now).id === analysed.id
      const description = isShown ? '洞察在图表下方，运营事项在“行动建议”。' : '它属于另一次采集。'
      toast.success('导师诊断已完成', { description })
    })

  /** Continues to wait for a request that was started before the page was left. */
  function resume() {
    const { capture, analysis } = store.read()
    if (capture && captures.isAwaited(core.keyOf(capture.key))) void captureSnapshot()
    else if (analysis && analyses.isAwaited(core.keyOf(analysis.id))) void analyseDiagnosis()
  }

  /** Loads the pending requests of earlier visits, and the cloud's capabilities. */
  async function load() {
    if (store.read().busy) return
    set({ capabilities: null, error: '' })
    reading = readRecords().catch(() => set({ error: '上次诊断请求记录无法读取，请保留原记录' }))
    await reading
    resume()
    try {
      const { platforms } = await cloud('GET', '/v1/ip-companion/capabilities')
      set({ capabilities: platforms })
    } catch {
      set({ error: store.read().error || UNREACHED })
    }
  }

  return {
    store,
    set,

    show() {
      isOpen = true
      void load()
      return () => {
        isOpen = false
        const { platform, account } = store.read()
        choices.set(ownerId, { platform, account })
      }
    },

    load,

    choosePlatform(platform: DiagnosisPlatform) {
      const { capabilities, error } = store.read()
      // An error concerning one platform's account doesn't apply to another, except that of the missing capabilities.
      set({ platform, account: '', error: capabilities ? '' : error })
    },

    captureSnapshot,
    analyseDiagnosis,

    /** Abandons the pending request. */
    giveUpCapture: () => work('capture', dropCapture),
    giveUpAnalysis: () =>
      work('analysis', async () => {
        const { analysis } = store.read()
        if (analysis) await dropAnalysis(analysis)
      }),

    doneKey: records.doneKey,
    setDone,
  }
}
