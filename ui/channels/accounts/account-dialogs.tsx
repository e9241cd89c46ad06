/*
 * The dialogs of a channel account's menu: remark, reception, conversation settings and revoking
 * the authorisation. The first three keep a draft and hand it to `onControl`; the request, its
 * busy flag and its error belong to the parent. Revoking runs its own requests, because its
 * outcome can stay unknown and must then be looked up under the same key. In each dialog the
 * content is a separate component, whose state starts anew when it is mounted.
 */
import { type ReactNode, useState } from 'react'
import {
  type ChannelAccount,
  type ChannelControl,
  type ConversationSettings,
  conversationDefaults,
  type OperationAnswer,
} from '#common/channels/accounts.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { customerRequest, isOutdated, isUnclear, newRequestKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  Choices,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  SideSheet,
  SideSheetContent,
  SideSheetFooter,
  SideSheetTitle,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** The props of the menu's dialogs. Only one request runs at a time, and its dialog can't be closed meanwhile. */
export type AccountDialogProps = {
  account: ChannelAccount
  open: boolean
  /**
   * While true, the inputs, the cancel button and the dialog's own close control are disabled.
   */
  busy: boolean
  /**
   * The text of the last failure; an empty one draws nothing.
   */
  error: string
  onClose(): void
  /** Saves one setting of the account. The dialog closes once it is stored. */
  onControl(control: ChannelControl): void
}

/**
 * The limit for the remark, used by the input and by the counter beside it, which reads '0/50' for
 * an empty one. Both count UTF-16 units, so an emoji outside the basic plane takes two.
 */
const MOST = 50

/**
 * The `open` prop decides what is shown. The dialog's own wish to close is passed on as `onClose`,
 * and a wish to open is ignored.
 */
export const RemarkDialog = (props: AccountDialogProps) => (
  <Dialog open={props.open} onOpenChange={next => !next && props.onClose()}>
    <DialogContent aria-describedby={undefined} closeDisabled={props.busy}>
      <RemarkForm {...props} />
    </DialogContent>
  </Dialog>
)

/** Mounted only while the dialog is open, so that every opening starts with the stored remark. */
function RemarkForm({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // Read once, at mounting. If the account is refreshed while the user types, the typed text
  // stays.
  const [remark, setRemark] = useState(account.data.remark ?? '')
  return (
    <>
      <DialogTitle>编辑备注</DialogTitle>
      <dl className="account-fact">
        <dt className="quiet">账号名称</dt>
        <dd>{account.name}</dd>
      </dl>
      <Field label="备注" hint={`${remark.length}/${MOST}`} error={error}>
        <Input
          placeholder="请输入备注"
          maxLength={MOST}
          value={remark}
          disabled={busy}
          onChange={event => setRemark(event.target.value)}
        />
      </Field>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={() => onControl({ operation: 'remark', value: remark })}>
          {busy ? '保存中…' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}

export const ReceptionDialog = (props: AccountDialogProps) => (
  <Dialog open={props.open} onOpenChange={next => !next && props.onClose()}>
    <DialogContent closeDisabled={props.busy}>
      <ReceptionQuestion {...props} />
    </DialogContent>
  </Dialog>
)

function ReceptionQuestion({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // Frozen at the opening: the account changes before the dialog has faded out.
  const [turnsOn] = useState(account.data.reception_enabled === false)
  return (
    <>
      <DialogTitle>{turnsOn ? '开启接待' : '关闭接待'}</DialogTitle>
      <DialogDescription>
        {turnsOn ? '开启后将处理后续的顾客咨询。' : '关闭后停止该账号的自动接待，已有顾客和消息仍可查看。'}
      </DialogDescription>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={() => onControl({ operation: 'reception', value: turnsOn })}>
          {busy ? '保存中…' : '确定'}
        </Button>
      </DialogFooter>
    </>
  )
}

/** When conversations are created on a Douyin account. */
export const ConversationSettingsSheet = (props: AccountDialogProps) => (
  <SideSheet open={props.open} onOpenChange={next => !next && props.onClose()}>
    <SideSheetContent className="douyin-settings" aria-describedby={undefined} closeDisabled={props.busy}>
      <SettingsForm {...props} />
    </SideSheetContent>
  </SideSheet>
)

/**
 * The type parameter keeps the literal, so `option('enter', …)` has the value type 'enter' and not
 * string, and the choice can be stored in the settings without a cast. The name is passed on as
 * plain text too, because the label is markup.
 */
const option = <Value extends string>(value: Value, name: string, text: string) => ({
  value,
  name,
  label: (
    <>
      <b>{name}</b>
      <small className="quiet">{text}</small>
    </>
  ) as ReactNode,
})

/**
 * The values are those of `create_on`; the next list holds those of `platform_messages`.
 */
const beginnings = [
  option('enter', '顾客进入私信窗口', '顾客打开与账号的私信窗口时创建对话'),
  option('message', '顾客发送私信消息', '顾客发出私信消息后才创建对话'),
]
const messages = [
  option('create', '同步消息并自动创建对话', '收到平台消息时，如果该顾客还没有对话，则自动创建对话'),
  option('existing', '仅同步已有对话的消息', '收到平台消息时，如果该顾客还没有对话，则不同步该消息'),
]

function SettingsForm({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // The stored settings are spread over the defaults, so an account with none, or with just one of
  // the two, still gets both. Each change replaces the whole object, which is why both handlers
  // below pass the other field along.
  const [{ create_on, platform_messages }, setSettings] = useState<ConversationSettings>({
    ...conversationDefaults,
    ...account.data.conversation_settings,
  })
  // Saving sends both settings together, even when one was changed.
  return (
    <>
      <SideSheetTitle className="paper-title">对话设置</SideSheetTitle>
      <fieldset className="stack" disabled={busy}>
        <div>
          <h3>创建对话时机</h3>
          <p className="quiet">选择顾客发生以下哪种行为时创建对话</p>
        </div>
        <Choices
          label="创建对话时机"
          value={create_on}
          options={beginnings}
          onChange={create_on => setSettings({ create_on, platform_messages })}
        />
        <div>
          <h3>同步平台消息</h3>
          <p className="quiet">选择收到平台消息时的处理方式</p>
        </div>
        <Choices
          label="同步平台消息"
          value={platform_messages}
          options={messages}
          onChange={platform_messages => setSettings({ create_on, platform_messages })}
        />
      </fieldset>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      <SideSheetFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button
          busy={busy}
          onClick={() => onControl({ operation: 'conversation_settings', value: { create_on, platform_messages } })}
        >
          {busy ? '保存中…' : '保存'}
        </Button>
      </SideSheetFooter>
    </>
  )
}

/**
 * Has no `busy` or `error`, unlike the other dialogs' props, since this dialog tracks its own
 * request.
 */
type RevocationDialogProps = { account: ChannelAccount; open: boolean; onClose(): void; onSaved(): void }

const UNKNOWN = '撤销结果尚未确认，请查询原请求'

export function RevocationDialog({ open, ...rest }: RevocationDialogProps) {
  // Held outside the content because the dialog frame needs `busy` too, to refuse closing while a
  // request runs.
  const work = useAlone()
  // Every way of closing goes through here, the cancel button included, so the result of a running
  // request isn't lost from view.
  const close = () => !work.busy && rest.onClose()
  return (
    <Dialog open={open} onOpenChange={next => !next && close()}>
      <DialogContent closeDisabled={work.busy}>
        <Revocation {...rest} {...work} onClose={close} />
      </DialogContent>
    </Dialog>
  )
}

type RevocationProps = Omit<RevocationDialogProps, 'open'> & ReturnType<typeof useAlone>

/**
 * Revokes the authorisation. Each opening has one idempotency key: that of a revocation with an unclear outcome, or a
 * new one.
 */
function Revocation({ account, busy, alone, onClose, onSaved }: RevocationProps) {
  const { id, name, version, data } = account
  // Created in the initialiser, so it stays the same across renders. A second press after a plain
  // failure repeats the request under the same key, which lets the server recognise it as the same
  // revocation.
  const [key] = useState(() => data.revocation_key ?? newRequestKey())
  // Decides which action is offered: '' the revocation, 'unknown' the query, and any other status
  // from the server neither. An account that already carries a key starts with the query.
  const [state, setState] = useState(data.revocation_key ? 'unknown' : '')
  const [message, setMessage] = useState(data.revocation_key ? UNKNOWN : '')
  const [error, setError] = useState('')

  // Shared by both requests. An answer replaces the state and the message; a failure is sorted by
  // whether the server may have acted on the request.
  const run = (request: () => Promise<OperationAnswer>) =>
    void alone(async () => {
      setError('')
      try {
        const answer = await request()
        setState(answer.status)
        setMessage(answer.message)
      } catch (failure) {
        setError(cleanBridgeError(failure, '撤销结果尚未确认'))
        // A clear failure leaves the state alone, so the same button can be pressed again. If the
        // account was outdated, the parent is told as well, because the `version` held here no
        // longer fits.
        if (!isUnclear('standard', failure)) {
          if (isOutdated(failure)) onSaved()
          return
        }
        // From here on the revocation button is gone and the query takes its place, so an unclear
        // revocation isn't simply sent again.
        setState('unknown')
        setMessage(UNKNOWN)
      }
      // Reached after an answer and after an unclear outcome, since the account may have changed
      // in both cases.
      onSaved()
    })
  // `expected_version` ties the request to the account as it was shown, so one that has changed
  // meanwhile can be refused as outdated.
  const revoke = () =>
    run(() => customerRequest('POST', `/channels/${id}/revocations`, { expected_version: version }, key))
  // The key in the path names the revocation to look up. This request carries no key of its own,
  // as it starts nothing new.
  const query = () => run(() => customerRequest('POST', `/channels/${id}/revocations/${key}/query`))

  // After an unclear failure the error and the status message appear together. The left button
  // reads '关闭' once the state is 'revoked', because there is nothing left to cancel.
  return (
    <>
      <DialogTitle>取消授权</DialogTitle>
      <DialogDescription>{`确定取消“${name}”的授权？取消后该账号不能继续接收和发送客服消息。`}</DialogDescription>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      {message && <p role="status">{message}</p>}
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          {state === 'revoked' ? '关闭' : '取消'}
        </Button>
        {state === '' && (
          <Button variant="destructive" busy={busy} onClick={revoke}>
            取消授权
          </Button>
        )}
        {state === 'unknown' && (
          <Button busy={busy} onClick={query}>
            查询撤销结果
          </Button>
        )}
      </DialogFooter>
    </>
  )
}
