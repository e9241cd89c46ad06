import type { SyncReceipt } from '#common/articles/records.ts'
import { Button, Failure, Field, NativeSelect, Progress } from '#ui/kit/parts/index.ts'
import { nextFor, wayForChanges } from '../page/accounts.ts'
import { useArticle, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'

const title = '同步到公众号草稿箱'

/** Asks which account's draft box the article is sent to. */
export function TargetDialog() {
  const page = useGrowthPage()
  const { bindAccount, syncToAccount } = usePlatform()
  const accounts = useGrowth(({ growth }) => growth.accounts)
  const target = useGrowth(state => state.syncTarget)
  const busy = useGrowth(state => state.platformBusy)
  const ready = accounts.filter(({ officialState }) => officialState === 'authorized')
  const canSend = ready.length > 0
  const bind = (
    <Button key="bind" variant={canSend ? 'outline' : 'default'} disabled={busy} onClick={bindAccount}>
      绑定公众号
    </Button>
  )
  const send = (
    <Button
      key="send"
      variant={canSend ? 'default' : 'outline'}
      disabled={!target}
      busy={busy}
      onClick={() => syncToAccount(target)}
    >
      同步到草稿箱
    </Button>
  )
  return (
    <GrowthModal
      title={title}
      opensItself
      onClose={() => page.set({ dialog: null, syncBase: null })}
      footer={canSend ? [bind, send] : [send, bind]}
    >
      <Field label="选择公众号" hint={ready.length === 0 && '还没有已授权的公众号，请先绑定。'}>
        <NativeSelect value={target} onChange={event => page.set({ syncTarget: event.target.value })}>
          <option value="">请选择公众号</option>
          {ready.map(({ accountId, name }) => (
            <option key={accountId} value={accountId}>
              {name}
            </option>
          ))}
        </NativeSelect>
      </Field>
    </GrowthModal>
  )
}

/** The state of the article's last sync, and what the user can do about it. */
export function SyncDialog() {
  const page = useGrowthPage()
  const { retrySync, saveAsNewDraft } = usePlatform()
  const receipt = useGrowth(state => state.receipt)
  const busy = useGrowth(state => state.platformBusy)
  if (!receipt) return null
  const close = () => page.set({ dialog: null })
  const next = nextFor(receipt)
  return (
    <GrowthModal
      title={title}
      onClose={close}
      footer={
        <>
          <Button variant={next ? 'outline' : 'default'} onClick={close}>
            关闭
          </Button>
          {(next === 'check' || next === 'retry') && (
            <Button busy={busy} onClick={retrySync}>
              {next === 'check' ? '核对同步结果' : '重试'}
            </Button>
          )}
          {next === 'copy' && (
            <Button busy={busy} onClick={() => saveAsNewDraft(receipt)}>
              另存为新草稿
            </Button>
          )}
        </>
      }
    >
      <SyncState receipt={receipt} />
    </GrowthModal>
  )
}

function SyncState({ receipt }: { receipt: SyncReceipt }) {
  const { state, accountName, uploadedImages = 0, totalImages = 1 } = receipt
  const message = receipt.message || '正在同步'
  const revisionId = useArticle(article => (article?.articleId === receipt.articleId ? article.revisionId : null))
  const way = revisionId && wayForChanges(receipt, revisionId)
  const busy = useGrowth(state => state.platformBusy)
  const hasTrouble = ['failed', 'not_submitted', 'conflict', 'missing'].includes(state)
  // This may not be the last sync: the next one is being sent, or the record is read anew.
  if (busy && way)
    return (
      <div className="stack" aria-live="polite">
        <p>正在更新同步记录，请稍候</p>
      </div>
    )
  return (
    <div className="stack" aria-live="polite">
      {accountName && <b>{accountName}</b>}
      {hasTrouble ? <Failure title="草稿没有同步" cause={message} role="status" /> : <p>{message}</p>}
      {state === 'uploading' && (
        <Progress
          label="图片上传进度"
          value={(uploadedImages / Math.max(1, totalImages)) * 100}
          text={`${uploadedImages} / ${totalImages}`}
        />
      )}
      {state === 'succeeded' && <p className="quiet">可前往微信公众号后台的草稿箱查看和编辑。</p>}
      {way && <Failure title="最新修改不在这次同步里" cause={way} role="status" />}
    </div>
  )
}
