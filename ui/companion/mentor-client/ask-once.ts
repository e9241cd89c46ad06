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
  /** The number of polls for the answer in one call. */
  polls?: number
  wait?(ms: number): Promise<unknown>
}

export type MentorQuestion = {
  /** Idempotency key: the question is asked once, and its answer can be looked up by this id. */
  id: string
  text: string
  /** Identifies the input from which the question was made. */
  fingerprint: string
}
type StoredQuestion = PlainRecord & { fingerprint: string }

/** One kind of question: how it is stored, and its error messages. */
export type MentorQuestionKind = {
  /** The prefix of its storage keys, followed by account and question id. */
  prefix: string
  newRecord(question: MentorQuestion, sessionId: string): StoredQuestion
  /** The fields that an outcome adds to the record. */
  outcomeFields(receipt: MentorReceipt): PlainRecord
  /** The answer stored in a record, if any. */
  storedAnswer(record: StoredQuestion): MentorReceipt | null
  signedOutMessage: string
  accountChangedMessage: string
  /** The id was already used for another question. */
  idTakenMessage: string
  /** Sending failed, which leaves open whether the question has arrived. */
  sendingFailed(cause: unknown): Error
  /** The outcome can't be looked up at the moment. */
  lookupFailed(cause: unknown): unknown
  refused(receipt: MentorReceipt): Error
  timedOut(): Error
}

/** The storage of all pending requests of this page, with the key prefix "ip-". */
export const companionRecords = () => pageStorage('ip-')

/** Stores a request before it is sent. Throws if that fails, as a request without a record couldn't be looked up. */
export async function keepRecord(storage: MirroredStorage, key: string, record: object): Promise<void> {
  await storage.set(key, JSON.stringify(record)).catch(cause => {
    throw new Failure('本机存储暂时无法写入，请求没有发出。请清理磁盘空间后重试', { cause })
  })
}

const isStatus = isAmong<MentorReceipt['status']>(['succeeded', 'failed', 'unknown', 'pending'])
const receiptOf = (answer: unknown): MentorReceipt =>
  isRecord(answer) && isStatus(answer.status) ? (answer as MentorReceipt) : { status: 'unknown' }

/** Asks the mentor and polls for the answer. Deduplicates by the question's id: a repeated one is only looked up. */
export async function askMentorOnce(
  kind: MentorQuestionKind,
  question: MentorQuestion,
  bridge: MentorBridge,
  { storage, polls = 60, wait = pause }: MentorOptions,
): Promise<MentorReceipt> {
  const { id, text, fingerprint } = question
  const account = await accountIfAny(bridge.getSession, { sentence: kind.accountChangedMessage })
  if (!account) throw new Failure(kind.signedOutMessage)
  const own = `${kind.prefix}${account.scope.ownerId}:`
  const key = own + id

  const mentor = account.bind({
    open: () => bridge.mentorAgent({ operation: 'create' }),
    ask: (sessionId: string) =>
      bridge.mentorAgent({ operation: 'ask', id: sessionId, key: id, text }).catch(cause => {
        throw kind.sendingFailed(cause)
      }),
    look: () =>
      bridge.mentorAgent({ operation: 'request', key: id }).catch(cause => {
        throw kind.lookupFailed(cause)
      }),
  })

  async function begin(): Promise<StoredQuestion> {
    const created = await mentor.open()
    if (!isRecord(created) || !isId(created.id)) throw new Failure('导师对话未能打开，请重试')
    const record = kind.newRecord(question, created.id)
    await keepRecord(storage, key, record)
    // Deletes earlier records, which are large: only the newest request can still be pending.
    const earlier = storage.keys().filter(each => each.startsWith(own) && each !== key)
    await Promise.allSettled(earlier.map(storage.remove))
    await mentor.ask(created.id)
    return record
  }

  await storage.ready
  const stored = JSON.parse(storage.get(key) ?? 'null') as StoredQuestion | null
  if (stored && stored.fingerprint !== fingerprint) throw new Failure(kind.idTakenMessage)
  const record = stored ?? (await begin())
  const known = kind.storedAnswer(record)
  if (known) return known

  for (let poll = 1; poll <= polls; poll++) {
    const receipt = receiptOf(await mentor.look())
    if (receipt.status !== 'pending') {
      // Ignores a full disk, since the conversation with the mentor contains the answer, too.
      await storage.set(key, JSON.stringify({ ...record, ...kind.outcomeFields(receipt) })).catch(() => {})
      if (receipt.status === 'succeeded') return receipt
      throw kind.refused(receipt)
    }
    if (poll < polls) await wait(EVERY_MS)
  }
  throw kind.timedOut()
}

/** Parses an answer as JSON, without the code fence that models often add; `fence` matches its start. */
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
