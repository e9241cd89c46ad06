import { type AccountScope, accountScope, type SessionScope, type SnapshotSource } from '#common/account.ts'
import type {
  AuthorizationRecord,
  GrowthAccount,
  GrowthArticle,
  GrowthConnections,
  SyncReceipt,
} from '#common/articles/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { Failure, isMissing, messageOf, statusOf } from '#common/failure.ts'
import { outsideHosts } from '#common/product.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { accountCaller, refusal, requestOf } from '../../cloud/account-caller.ts'
import type { CloudClient } from '../../cloud/index.ts'
import { sha256 } from '../../sha256.ts'
import type { ImageImport, JpegMaker } from '../outside/images.ts'
import { type DraftPayload, draftPayload } from './draft-payload.ts'
import { createJournal, isFinished, noteAuthorization, remember, type SyncJob } from './journal.ts'

const submitting = { state: 'connecting', message: '正在提交同步请求' }
const unavailable = '公众号连接暂时不可用'
const recordIn = (answer: unknown): PlainRecord => (isRecord(answer) ? answer : {})
const isRefusal = (error: unknown) => settlementBy(usualSettling, error) === 'refused'

/** The official accounts of a user and the drafts that are sent to them. */
export function createWechatPlatform({
  root,
  snapshot,
  request,
  openExternal,
  imageImport,
  toJpeg,
}: {
  root: string
  snapshot: SnapshotSource
  request: CloudClient['request']
  openExternal(url: string): Promise<void>
  imageImport?: ImageImport
  toJpeg?: JpegMaker
}) {
  const journal = createJournal(root)

  /** Binds one operation to its account, with a cloud caller for it. */
  function open({ ownerId, generation }: SessionScope) {
    const account = accountScope(snapshot, '登录账号已变化，请重新打开文章', { ownerId, generation })
    return { ...account, call: accountCaller(request, account, refusal(unavailable)) }
  }
  type Work = ReturnType<typeof open>

  /** Validates the cloud's answer about a sync. */
  function receiptIn(value: unknown, { id, articleId, revisionId, accountId }: SyncReceipt): SyncReceipt {
    const answer = recordIn(value)
    if (answer.id !== id || typeof answer.state !== 'string') throw new Failure(unavailable)
    return { articleId, revisionId, accountId, message: '', ...answer } as SyncReceipt
  }

  /** The ids of uploads in flight. With many pictures one takes minutes, in which the cloud answers 404 for it. */
  const uploading = new Set<string>()

  async function post({ call }: Work, known: SyncReceipt, payload: DraftPayload) {
    uploading.add(known.id)
    try {
      return receiptIn(await call('POST', '/v1/wechat-platform/drafts', payload), known)
    } finally {
      uploading.delete(known.id)
    }
  }

  const keep = (account: AccountScope, receipt: SyncReceipt, payload?: DraftPayload) =>
    journal.change(account, data => remember(data, receipt, payload))

  const refused = (receipt: SyncReceipt, error: unknown) => ({ ...receipt, state: 'failed', message: messageOf(error) })

  async function jobOf(account: AccountScope, id: string): Promise<SyncJob> {
    const job = (await journal.read(account)).jobs.find(row => row.id === id)
    if (!job) throw new Failure('未找到这次同步')
    return job
  }

  return {
    async state(scope: SessionScope): Promise<GrowthConnections> {
      const account = open(scope)
      const answer = recordIn(await account.call('GET', '/v1/wechat-platform/accounts'))
      const accounts = answer.accounts as GrowthAccount[]
      // An unreadable answer must not count as an empty list: the texts that the user wrote about each account would be
      // deleted.
      if (!Array.isArray(accounts) || !accounts.every(row => isRecord(row) && typeof row.accountId === 'string'))
        throw new Failure(unavailable)
      const { authorizations, jobs } = await journal.read(account)
      return { ...answer, accounts, authorizations, syncs: jobs.map(({ receipt }) => receipt) }
    },

    /** Opens WeChat's page on which the user authorises an official account. */
    async bind(scope: SessionScope) {
      const account = open(scope)
      const answer = recordIn(await account.call('POST', '/v1/wechat-platform/authorizations'))
      const { id, status, expiresAt, qrImage } = answer as AuthorizationRecord
      const url = String(answer.url)
      const login = `https://${outsideHosts.wechatPlatform}/cgi-bin/componentloginpage`
      if (!URL.canParse(url) || new URL(url).origin + new URL(url).pathname !== login)
        throw new Failure('微信授权地址无效')
      await journal.change(account, data => noteAuthorization(data, { id, status, expiresAt }))
      await openExternal(url).catch(cause => {
        // The page shows the QR code instead.
        if (!qrImage) throw new Failure('微信授权页面无法打开，请重试', { cause })
      })
      account.check()
      return { id, status, expiresAt, qrImage }
    },

    async bindStatus(scope: SessionScope, id: string) {
      const account = open(scope)
      const answer = recordIn(await account.call('GET', `/v1/wechat-platform/authorizations/${id}`))
      // The page polls every two seconds: unchanged answers aren't written to the disk.
      if (answer.status !== 'pending')
        await journal.change(account, ({ authorizations }) => {
          const { qrImage, ...news } = answer
          const known = authorizations.find(row => row.id === id)
          if (known) Object.assign(known, news)
        })
      return answer
    },

    /** An account that is already gone counts as detached: the answer to an earlier request may have been lost. */
    async detach(scope: SessionScope, accountId: string) {
      await isMissing(open(scope).call('DELETE', `/v1/wechat-platform/accounts/${encodeURIComponent(accountId)}`))
    },

    /** Sends an article to an account's drafts. The payload is in the journal before it is sent. */
    async sync(scope: SessionScope, article: GrowthArticle, accountId: string, intent = 'sync'): Promise<SyncReceipt> {
      const account = open(scope)
      const payload = await draftPayload(article, { accountId, intent, imageImport, toJpeg })
      checkSendable(payload)
      const { articleId, revisionId } = article
      const id = sha256(`${account.ownerId}:${payload.requestKey}`)
      const receipt = { id, ...submitting, articleId, revisionId, accountId }
      const earlier = await journal.change(account, data => {
        // Race: another sync may have begun while this one fetched its pictures, and two would make two drafts.
        const open = data.jobs.find(job => job.receipt.articleId === articleId && !isFinished(job.receipt))
        if (open && open.id !== id) return open.receipt
        remember(data, receipt, payload)
        return null
      })
      if (earlier) return earlier
      let answer: SyncReceipt
      try {
        answer = await post(account, receipt, payload)
      } catch (error) {
        account.check()
        if (!isRefusal(error)) return { ...receipt, message: '连接中断，正在查询原同步请求' }
        await keep(account, refused(receipt, error), payload)
        throw error
      }
      return keep(account, answer)
    },

    async syncStatus(scope: SessionScope, id: string): Promise<SyncReceipt> {
      const account = open(scope)
      const { receipt, payload } = await jobOf(account, id)
      if (uploading.has(id)) return receipt
      try {
        const news = receiptIn(await account.call('GET', `/v1/wechat-platform/drafts/${id}`), receipt)
        // Polled every two seconds: unchanged receipts aren't written.
        return !payload && deepEqual(news, receipt) ? receipt : await keep(account, news)
      } catch (error) {
        if (statusOf(error) !== 404) throw error
        return journal.change(account, data => {
          const job = data.jobs.find(row => row.id === id)
          // Race: the upload may have been answered meanwhile; then the cloud has the job.
          if (!job || (payload && !job.payload)) throw error
          // The cloud has lost a job that it had taken. An open sync blocks every later one, so it is closed.
          const news = job.payload
            ? { state: 'not_submitted', message: '尚未收到提交回执，可重试同一次同步' }
            : {
                state: 'missing',
                message: '云端已没有这次同步的记录。请先查看公众号草稿箱，没有这篇文章再另存为新草稿',
              }
          return remember(data, { ...job.receipt, ...news }, job.payload)
        })
      }
    },

    /** Retries a sync under its idempotency key: sends the payload again, or has the cloud retry its own job. */
    async retry(scope: SessionScope, id: string): Promise<SyncReceipt> {
      const account = open(scope)
      const { receipt, payload } = await jobOf(account, id)
      const ended = isFinished(receipt)
      // Reopened before the request: while its receipt says "ended", another sync could make a second draft.
      if (ended) await keep(account, { ...receipt, ...submitting }, payload)
      try {
        const answer = payload
          ? await post(account, receipt, payload)
          : receiptIn(await account.call('POST', `/v1/wechat-platform/drafts/${id}/retry`), receipt)
        return await keep(account, answer)
      } catch (error) {
        // An open sync blocks every later one, so one that is refused for good has to be closed.
        if (isRefusal(error) && (payload || ended))
          await keep(account, payload ? refused(receipt, error) : receipt, payload)
        throw error
      }
    },

    whenIdle: journal.whenIdle,
  }
}

export type WechatPlatform = ReturnType<typeof createWechatPlatform>

/**
 * Checks the request against the allow-list first: the cloud client would refuse it, and the journal would keep it as a
 * lost one.
 */
function checkSendable(payload: DraftPayload): void {
  try {
    validateRequest(requestOf('POST', '/v1/wechat-platform/drafts', payload))
  } catch (cause) {
    throw new Failure('文章图片总量过大，请压缩或删减图片后同步', { cause })
  }
}
