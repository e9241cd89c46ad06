import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import type { TextResult } from '#common/cloud/answers/texts.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import type { CloudError } from '#common/cloud/exchange.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found, type PendingStore } from '#common/send-once.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import type { TextPath } from '#ui/creation/model/workflow/copy-records.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'

export const textIntentPrefix = 'morvia-text-intent:v1:'
export const ACCOUNT_CHANGED = '登录账号已变化，请重新操作'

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

/**
 * Has a text written, or fetches the result of the same request when it is pending. Its errors are shown as they are.
 */
export type TextCall = (path: TextPath, body: PlainRecord, kind: string, more?: TextCallOptions) => Promise<TextAnswer>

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
}

type Ending = { answer: TextAnswer } | { failure: string }

const failureOf = (error: unknown): CloudError => ({
  status: statusOf(error),
  message: cleanBridgeError(error, ''),
})

/**
 * Allows an account one pending text request at a time: stored before it is sent, looked up by its key, never paid
 * twice.
 */
export function createTextRequestLedger(needs: TextLedgerNeeds): TextCall {
  const { request, currentUser, currentGeneration = () => 0, storage, newKey } = needs
  let running = false

  function senderFor(storageKey: string, asked: string, { operation, baseline, keep }: TextCallOptions) {
    let kind = asked

    const store: PendingStore = {
      async read() {
        const intent = await storage.get(storageKey)
        if (!intent) return null
        kind = intent.kind
        return { key: intent.key, body: intent.signature, at: 0 }
      },
      write: (_, { key, body }) =>
        storage.set(storageKey, { signature: body, key, kind, ...(operation && { operation, baseline }) }),
      remove: () => storage.remove(storageKey),
    }

    function accept(answer: unknown): Ending {
      if (isRecord(answer) && answer.kind === kind && isFilledText(answer.text, Number.POSITIVE_INFINITY))
        return { answer: answer as TextAnswer }
      throw new Error('文字服务响应异常，请查询原请求')
    }

    async function find(key: string): Promise<Found<Ending>> {
      try {
        const found = await request('GET', `/v1/text/requests/${encodeURIComponent(key)}`)
        if (found?.status === 'succeeded') return { state: 'found', value: accept(found.result) }
        if (found?.status !== 'failed') throw new Error('生成结果尚待确认，请稍后点击原按钮继续查询')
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
      keep: async ending => void ('answer' in ending && (await keep?.(ending.answer))),
      settles: ({ status }) => settling.text[status] ?? 'unclear',
      refuseOthers: '上一条文案的结果尚待确认，请返回原操作继续查询',
      resendLost: true,
      newKey,
    })
  }

  return async (path, body, kind, more = {}) => {
    if (running) throw new Error('当前文案正在处理中')
    const user = currentUser()
    if (!user) throw new Error('请先登录')
    running = true
    try {
      const outcome = await senderFor(textIntentPrefix + user, kind, more).send('text', { path, body })
      if (outcome.state === 'changed') throw new Error(ACCOUNT_CHANGED)
      if (outcome.state !== 'done') throw new CloudCallError(outcome.error)
      if ('failure' in outcome.value) throw new Error(outcome.value.failure)
      return outcome.value.answer
    } finally {
      running = false
    }
  }
}
