import { useState } from 'react'
import type { accountFields, GrowthAccount } from '#common/articles/records.ts'
import { Button, classes, Field, Input } from '#ui/kit/parts/index.ts'
import { useTextsBeyondSession } from '#ui/kit/session/left-texts.ts'
import { bindingEnd } from '../page/accounts.ts'
import { useAct, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { requestWechatGrowth } from '../request.ts'

const fields: readonly [field: (typeof accountFields)[number], label: string][] = [
  ['name', '公众号名称'],
  ['positioning', '内容定位'],
  ['audience', '目标读者'],
  ['category', '内容分类'],
  ['style', '写作风格'],
]

const textsOf = (settings?: Partial<GrowthAccount>) => fields.map(([field]) => settings?.[field] ?? '')

/** Whether the dialog that is open covers typed settings: it then guards them like their own dialog. */
function useCoveredWork(): boolean {
  const draft = useGrowth(state => state.accountDraft)
  const account = useGrowth(({ growth }) => growth.accounts.find(each => each.accountId === draft?.accountId))
  useTextsBeyondSession(textsOf(draft?.form), textsOf(account))
  return draft !== null
}

/** The QR code with which the owner authorises the program for an official account. */
export function BindDialog() {
  const { bindAccount, closeBinding } = usePlatform()
  const authorization = useGrowth(state => state.authorization)
  const busy = useGrowth(state => state.platformBusy)
  const holdsWork = useCoveredWork()
  if (!authorization) return null
  const waits = authorization.status === 'pending'
  return (
    <GrowthModal
      title="绑定公众号"
      holdsWork={holdsWork}
      onClose={closeBinding}
      footer={
        <Button variant={waits ? 'outline' : 'default'} busy={busy} onClick={bindAccount}>
          重新扫码
        </Button>
      }
    >
      <div className={classes('growth-binding', !waits && 'ended')} role="status">
        {waits ? (
          <>
            {authorization.qrImage && <img src={authorization.qrImage} alt="微信官方公众号授权二维码" />}
            <p>请用微信扫码，选择公众号并确认授权。</p>
            <p className="small quiet">也可以在已打开的微信官方页面完成授权。</p>
          </>
        ) : (
          <p>{bindingEnd(authorization)}</p>
        )}
      </div>
    </GrowthModal>
  )
}

/** The user's own description of an official account, which the writing follows. */
export function AccountSettingsDialog() {
  const page = useGrowthPage()
  const { bindAccount } = usePlatform()
  const accountId = useGrowth(state => state.accountId)
  const binding = useGrowth(state => state.platformBusy)
  const account = useGrowth(({ growth }) => growth.accounts.find(each => each.accountId === accountId))
  const [stored] = useState(() => Object.fromEntries(fields.map(([field]) => [field, account?.[field] ?? ''])))
  const draft = useGrowth(state => state.accountDraft)
  const form = draft?.accountId === accountId ? draft.form : stored
  const close = () => page.set({ dialog: null, accountDraft: null })

  const [save, busy] = useAct(async () => {
    await requestWechatGrowth('account', { accountId, patch: form })
    close()
    await page.reload()
  })

  useTextsBeyondSession(textsOf(form), textsOf(stored), busy)

  return (
    <GrowthModal
      title="公众号设置"
      holdsWork={form !== stored}
      busy={busy}
      onClose={close}
      footer={
        <>
          <div className="note">
            <Button variant="link" busy={binding} onClick={bindAccount}>
              重新授权
            </Button>
            <Button variant="link" onClick={() => page.set({ dialog: 'wechat-detach' })}>
              解除绑定
            </Button>
          </div>
          <Button variant="outline" disabled={busy} onClick={close}>
            取消
          </Button>
          <Button busy={busy} onClick={save}>
            保存
          </Button>
        </>
      }
    >
      <div className="stack">
        {fields.map(([field, label]) => (
          <Field key={field} label={label}>
            <Input
              value={form[field]}
              onChange={({ target }) =>
                page.set({ accountDraft: { accountId, form: { ...form, [field]: target.value } } })
              }
            />
          </Field>
        ))}
      </div>
    </GrowthModal>
  )
}

export function DetachDialog() {
  const page = useGrowthPage()
  const { refreshConnections } = usePlatform()
  const accountId = useGrowth(state => state.accountId)
  const holdsWork = useCoveredWork()
  const back = () => page.set({ dialog: 'account-settings' })

  const [detach, busy] = useAct(async () => {
    await requestWechatGrowth('detachAccount', { accountId })
    // The account is detached by now, even if reading the list fails.
    page.set({ dialog: null, accountDraft: null })
    await refreshConnections()
  })

  return (
    <GrowthModal
      title="解除公众号绑定"
      text="解除后，Morvia将停止访问该公众号。微信侧的第三方授权可在公众号后台管理。"
      holdsWork={holdsWork}
      busy={busy}
      onClose={back}
      footer={
        <>
          <Button variant="outline" disabled={busy} onClick={back}>
            取消
          </Button>
          <Button variant="destructive" busy={busy} onClick={detach}>
            解除绑定
          </Button>
        </>
      }
    />
  )
}
