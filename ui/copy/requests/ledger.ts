import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import type { TextResult } from '#common/cloud/answers/texts.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import type { CloudError } from '#common/cloud/exchange.ts'
import { cleanBridgeError, codeOf, Failure, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found, type PendingStore, type SettleTable, settlementBy } from '#common/send-once.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import type { TextPath } from '#ui/creation/model/workflow/copy-records.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'

export const textIntentPrefix = 'morvia-text-intent:v1:'
export const ACCOUNT_CHANGED = '登录账号已变化，请重新操作'
const STILL_PENDING = '生成结果尚待确认，请稍后点击原按钮继续查询'
const OTHER_PENDING = '上一条文案的结果尚待确认，请返回原操作继续查询'

/** The one pending text request of an account, whose outcome is unknown. */
export type TextIntent = {
  /** The JSON text of its path and body. */
  signature: string
  key: string
  /** The kind that its answer must have. */
  kind: string
  operation?: 'revision'
  /** The copy as it was when the revision was asked for. */
  baseline?: string
}

export type TextAnswer = TextResult

type TextCallOptions = Pick<TextIntent, 'operation' | 'baseline'> & {
  /** Runs before the request is removed: the place to persist a paid text. */
  keep?(answer: TextAnswer): Promise<unknown>
}

export type TextLedger = {
  /**
   * Has a text written, or fetches the result of the same request when it is pending. A pending request for another
   * text is looked up first: a text that has come goes into the history, and undefined is returned without an order.
   * Errors are shown as they are.
   */
  write(path: TextPath, body: PlainRecord, kind: string, more?: TextCallOptions): Promise<TextAnswer | undefined>
  /**
   * Drops the pending request, although its text may still be written. One that has come by now goes into the history
   * and is returned. Fails when the cloud can't be asked.
   */
  giveUp(): Promise<TextAnswer | undefined>
}

type TextLedgerNeeds = {
  request: CloudCall
  /** Empty while no user is signed in. */
  currentUser(): string
  currentGeneration?(): number
  storage: {
    get(key: string): Promise<TextIntent | undefined>
    set(key: string, intent: TextIntent): Promise<void>
    remove(key: string): Promise<void>
  }
  newKey(): string
  /** Puts a text into the history whose own screen isn't there to take it. */
  keepInHistory(answer: TextAnswer): Promise<unknown>
  /** The accounts for which a ledger is at work. A request that is being sent must not be taken for a lost one. */
  atWork?: Set<string>
}

type Ending = { answer: TextAnswer } | { failure: string }

/** The code of a look-up that was answered, but brought no text. */
export const NO_TEXT = 'TEXT_NOT_READY'

/** Which failed look-ups count as an answer, too: the cloud refuses this request for good. */
const lookUpSettling: SettleTable = { '408': 'unclear', '429': 'unclear', '4xx': 'refused' }

const failureOf = (error: unknown): CloudError => ({
  status: statusOf(error),
  message: cleanBridgeError(error, ''),
  code: codeOf(error),
})

/**
 * Looks the pending request up once more, and drops it if there is no answer yet. Fails when the cloud can't be asked.
 */
export async function dropPending<Answer>(
  sender: Pick<ReturnType<typeof createSendOnce<Answer>>, 'resume' | 'forget'>,
  slot: string,
): Promise<Answer | undefined> {
  const outcome = await sender.resume(slot)
  if (outcome?.state === 'changed') throw new Error(ACCOUNT_CHANGED)
  if (outcome?.state === 'done') return outcome.value
  if (outcome && outcome.error.code !== NO_TEXT && settlementBy(lookUpSettling, outcome.error) === 'unclear')
    throw new CloudCallError(outcome.error)
  await sender.forget(slot)
  return undefined
}

/**
 * Allows an account one pending text request at a time: stored before it is sent, looked up by its key, never paid
 * twice.
 */
export function createTextRequestLedger(needs: TextLedgerNeeds): TextLedger {
  const { request, currentUser, currentGeneration = () => 0, storage, newKey, atWork = new Set() } = needs

  /** `signature` is that of the request to write, and empty when none is to be written. */
  function senderFor(user: string, signature = '', asked = '', { operation, baseline, keep }: TextCallOptions = {}) {
    const storageKey = textIntentPrefix + user
    let kind = asked
    /** Whether the stored request is for another text. */
    let isOther = false

    const store: PendingStore = {
      async read() {
        const intent = await storage.get(storageKey)
        if (!intent) return null
        kind = intent.kind
        isOther = intent.signature !== signature
        return { key: intent.key, body: intent.signature, at: 0 }
      },
      async write(_, { key, body }) {
        kind = asked
        isOther = false
        await storage.set(storageKey, { signature: body, key, kind, ...(operation && { operation, baseline }) })
      },
      remove: () => storage.remove(storageKey),
    }

    function accept(answer: unknown): Ending {
      const fits = isRecord(answer) && (isOther || answer.kind === kind)
      if (fits && isFilledText(answer.text, Number.POSITIVE_INFINITY)) return { answer: answer as TextAnswer }
      throw new Failure('文字服务响应异常，请查询原请求', { code: NO_TEXT })
    }

    async function find(key: string): Promise<Found<Ending>> {
      try {
        const found = await request('GET', `/v1/text/requests/${encodeURIComponent(key)}`)
        if (found?.status === 'succeeded') return { state: 'found', value: accept(found.result) }
        if (found?.status !== 'failed') throw new Failure(isOther ? OTHER_PENDING : STILL_PENDING, { code: NO_TEXT })
        if (isOther) return { state: 'none' }
        return { state: 'found', value: { failure: found.error?.message || '本次文案生成失败，请重新生成' } }
      } catch (thrown) {
        const error = failureOf(thrown)
        return { state: error.status === 404 ? 'none' : 'unclear', error }
      }
    }

    return createSendOnce<Ending>({
      store,
      snapshot: () => ({
        user: { id: currentUser(), phone_masked: '' },
        generation: currentGeneration(),
        reason: 'login',
      }),
      async send(signed, key) {
        const { path, body } = signed as { path: TextPath; body: CloudBody<'POST', TextPath> }
        return accept(await request('POST', path, body, key))
      },
      find,
      async keep(ending) {
        if ('answer' in ending) await (isOther ? needs.keepInHistory : keep)?.(ending.answer)
      },
      settles: ({ status }) => settling.text[status] ?? 'unclear',
      resendLost: true,
      newKey,
    })
  }

  async function alone<Answer>(work: (user: string) => Promise<Answer>): Promise<Answer> {
    const user = currentUser()
    if (!user) throw new Error('请先登录')
    if (atWork.has(user)) throw new Error('当前文案正在处理中')
    atWork.add(user)
    try {
      return await work(user)
    } finally {
      atWork.delete(user)
    }
  }

  return {
    write: (path, body, kind, more) =>
      alone(async user => {
        const signed = { path, body }
        const outcome = await senderFor(user, JSON.stringify(signed), kind, more).send('text', signed)
        if (outcome.state === 'changed') throw new Error(ACCOUNT_CHANGED)
        if (outcome.state !== 'done') throw new CloudCallError(outcome.error)
        if ('failure' in outcome.value) throw new Error(outcome.value.failure)
        return outcome.earlier ? undefined : outcome.value.answer
      }),

    giveUp: () =>
      alone(async user => {
        const ending = await dropPending(senderFor(user), 'text')
        return ending && 'answer' in ending ? ending.answer : undefined
      }),
  }
}
