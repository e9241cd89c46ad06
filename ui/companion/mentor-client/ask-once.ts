import type { MentorReceipt } from '#common/agent/receipts.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isAmong, isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { accountIfAny } from '#ui/creation/cloud/account.ts'
import { type MirroredStorage, pageStorage } from '#ui/kit/storage/mirrored-storage.ts'

const EVERY_MS = 2000

export type MentorBridge = Pick<DovrelDesktop, 'getSession' | 'mentorAgent'>
export type MentorOptions = {
  storage: MirroredStorage
  /** How often one call looks for the answer. */
  polls?: number
  wait?(ms: number): Promise<unknown>
}

export type MentorQuestion = {
  /** Names the question for good: it is asked once, and its answer is found by it. */
  id: string
  text: string
  /** What the question was made from. */
  fingerprint: string
}
type StoredQuestion = PlainRecord & { fingerprint: string }

/** One kind of question: how it is remembered, and what the user reads when something goes wrong. */
export type MentorMatter = {
  /** Begins the names of its records; the account and the question follow. */
  prefix: string
  begun(question: MentorQuestion, sessionId: string): StoredQuestion
  /** What an outcome adds to the record. */
  settled(receipt: MentorReceipt): PlainRecord
  /** The answer in a record that has one. */
  answered(record: StoredQuestion): MentorReceipt | null
  signedOut: string
  changedAccount: string
  /** The id stands for another question. */
  taken: string
  /** Nobody knows whether the question has arrived. */
  unclear(cause: unknown): Error
  /** What became of it can't be asked now. */
  unread(cause: unknown): unknown
  unanswered(receipt: MentorReceipt): Error
  late(): Error
}

/** What the companion remembers of its requests: everything whose name begins with "ip-". */
export const companionRecords = () => pageStorage('ip-')

/** What can't be looked up afterwards must not be asked for. */
export async function keepRecord(storage: MirroredStorage, key: string, record: object): Promise<void> {
  await storage.set(key, JSON.stringify(record)).catch(cause => {
    throw new Failure('本机存储暂时无法写入，请求没有发出。请清理磁盘空间后重试', { cause })
  })
}

const isStatus = isAmong<MentorReceipt['status']>(['succeeded', 'failed', 'unknown', 'pending'])
const receiptOf = (answer: unknown): MentorReceipt =>
  isRecord(answer) && isStatus(answer.status) ? (answer as MentorReceipt) : { status: 'unknown' }

/** Asks the mentor and waits for the answer. A question that was asked before is only looked up. */
export async function askMentorOnce(
  matter: MentorMatter,
  question: MentorQuestion,
  bridge: MentorBridge,
  { storage, polls = 60, wait = pause }: MentorOptions,
): Promise<MentorReceipt> {
  const { id, text, fingerprint } = question
  const account = await accountIfAny(bridge.getSession, { sentence: matter.changedAccount })
  if (!account) throw new Failure(matter.signedOut)
  const own = `${matter.prefix}${account.scope.ownerId}:`
  const key = own + id

  const mentor = account.bind({
    open: () => bridge.mentorAgent({ operation: 'create' }),
    ask: (sessionId: string) =>
      bridge.mentorAgent({ operation: 'ask', id: sessionId, key: id, text }).catch(cause => {
        throw matter.unclear(cause)
      }),
    look: () =>
      bridge.mentorAgent({ operation: 'request', key: id }).catch(cause => {
        throw matter.unread(cause)
      }),
  })

  async function begin(): Promise<StoredQuestion> {
    const created = await mentor.open()
    if (!isRecord(created) || !isId(created.id)) throw new Failure('导师对话未能打开，请重试')
    const record = matter.begun(question, created.id)
    await keepRecord(storage, key, record)
    // Only the newest can still be open, and a record is as long as its question.
    const earlier = storage.keys().filter(each => each.startsWith(own) && each !== key)
    await Promise.allSettled(earlier.map(storage.remove))
    await mentor.ask(created.id)
    return record
  }

  await storage.ready
  const stored = JSON.parse(storage.get(key) ?? 'null') as StoredQuestion | null
  if (stored && stored.fingerprint !== fingerprint) throw new Failure(matter.taken)
  const record = stored ?? (await begin())
  const known = matter.answered(record)
  if (known) return known

  for (let poll = 1; poll <= polls; poll++) {
    const receipt = receiptOf(await mentor.look())
    if (receipt.status !== 'pending') {
      // The conversation holds the answer, too: a full disk doesn't take it from the user.
      await storage.set(key, JSON.stringify({ ...record, ...matter.settled(receipt) })).catch(() => {})
      if (receipt.status === 'succeeded') return receipt
      throw matter.unanswered(receipt)
    }
    if (poll < polls) await wait(EVERY_MS)
  }
  throw matter.late()
}

/** The JSON of an answer. Models like to put it into a fence, whose beginning is `fence`. */
export function answerAsJson(answer: string | undefined, fence: RegExp, otherwise: string): unknown {
  const text = (answer ?? '')
    .trim()
    .replace(fence, '')
    .replace(/\s*```$/, '')
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new Failure(otherwise, { cause })
  }
}
