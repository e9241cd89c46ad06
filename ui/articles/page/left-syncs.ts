import type { SyncReceipt } from '#common/articles/records.ts'
import { singleFlight } from '#common/queues.ts'
import { follow } from '#common/waiting.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { requestWechatGrowth } from '../request.ts'
import { isMoving } from './accounts.ts'

type Outcome = Pick<SyncReceipt, 'articleId' | 'state' | 'message'> & Partial<Pick<SyncReceipt, 'revisionId'>>

const ASK_MS = 2000
const PATIENCE_MS = 600_000

/** Syncs whose page was left: they go on, and a notice on any screen says how they ended. */
export function createLeftSyncs(openArticle: (articleId: string) => Promise<void>) {
  async function tell({ articleId, revisionId, state, message }: Outcome): Promise<void> {
    // Another account may be signed in by now. It doesn't have the article, and must not read of it.
    const growth = await requestWechatGrowth('state').catch(() => null)
    const article = growth?.articles.find(row => row.articleId === articleId)
    if (!article) return
    const title = `《${article.title}》`
    const action = { label: '打开文章', run: () => void openArticle(articleId).catch(toastFailure) }
    const trouble = (description: string) => ({ description, action, duration: 15_000 })
    if (isMoving({ state })) toast.warning(`${title}还没有同步完`, trouble('请稍后打开文章，查看“同步记录”'))
    else if (state !== 'succeeded') toast.error(`${title}没有同步到微信`, trouble(message))
    else if (article.revisionId === revisionId) toast.success(`${title}已保存到公众号草稿箱`)
    else toast.warning(`${title}已同步，但不含最新修改`, trouble('请打开文章，再点一次“同步到微信”'))
  }

  return {
    tell,
    follow: (receipt: SyncReceipt) =>
      following(receipt.id, async () => {
        const last = await follow({
          read: () => requestWechatGrowth('syncStatus', { id: receipt.id }),
          ended: now => !isMoving(now),
          everyMs: ASK_MS,
          // Reading also fails while the user is signed out.
          patience: Number.POSITIVE_INFINITY,
          limit: { ms: PATIENCE_MS, late: () => new Error('The sync has not ended in time') },
        }).catch(() => receipt)
        await tell(last)
      }),
  }
}

/** Of all pages: the same article may be opened and left again meanwhile. */
const following = singleFlight()
