/*
 * Shows a platform switcher above the accounts it is given, and gives each account row a menu of
 * actions. The list keeps no state of its own: selection and accounts arrive as props, and clicks
 * leave through callbacks. What state there is sits in each row's menu, which remembers the open
 * action, the account version at its opening and the last error. A change is sent as a PUT with
 * that version, and onSaved then tells the parent that its accounts are out of date.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import {
  CHANNEL_STATUS_LABELS,
  type ChannelAccount,
  type ChannelContract,
  type ChannelPlatform,
} from '#common/channels/accounts.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { ConsoleEmptyState } from '#ui/console/shared/lists/record-table.tsx'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import { customerRequest, isOutdated } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, classes, Menu, MenuContent, MenuItem, MenuTrigger, oneStop, Tool } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import {
  type AccountDialogProps,
  ConversationSettingsSheet,
  ReceptionDialog,
  RemarkDialog,
  RevocationDialog,
} from './account-dialogs.tsx'

type AccountListProps = {
  /** The platforms on which the shop has accounts. */
  platforms: readonly ChannelContract[]
  /** The selected platform. It may have no accounts. */
  shown: ChannelContract | undefined
  /**
   * Shown as given, without filtering by platform. They must belong to `shown`, because its
   * revoke_configured is applied to every row.
   */
  accounts: readonly ChannelAccount[]
  onShow(platform: ChannelPlatform): void
  onConnect(platform: ChannelPlatform): void
  onCards(account: ChannelAccount): void
  /**
   * Called after a stored change, but also when a change was refused as outdated, so it doesn't
   * prove success.
   */
  onSaved(): void
}

/**
 * Whatever isn't named here is spread onto every row, so a new prop meant for the list alone has
 * to be named here too.
 */
export function AccountList({ platforms, shown, accounts, onShow, ...actions }: AccountListProps) {
  return (
    <>
      {platforms.length > 0 && (
        <nav ref={oneStop} className="platforms" aria-label="已接入平台">
          {platforms.map(({ id, name }) => (
            <button key={id} type="button" className="row" aria-pressed={id === shown?.id} onClick={() => onShow(id)}>
              <PlatformMark platform={id} />
              {name}
            </button>
          ))}
        </nav>
      )}
      <section aria-label={shown?.name ?? '新媒体账号'}>
        <h2>{shown?.name ?? '新媒体账号'}</h2>
        {accounts.length === 0 ? (
          <ConsoleEmptyState text="暂无已接入账号" />
        ) : (
          <ul className="account-rows">
            {accounts.map(account => (
              <AccountRow
                key={account.id}
                account={account}
                configured={shown?.revoke_configured === true}
                {...actions}
              />
            ))}
          </ul>
        )}
      </section>
    </>
  )
}

type AccountRowProps = Pick<AccountListProps, 'onConnect' | 'onCards' | 'onSaved'> & {
  account: ChannelAccount
  /**
   * True only if the selected platform reports exactly true; with no platform selected it is
   * false.
   */
  configured: boolean
}

function AccountRow({ account, configured, onConnect, onCards, onSaved }: AccountRowProps) {
  const { name, status = '', created_at, data } = account
  // An unconfirmed revocation outranks the status: an account that is 'authorized' but still has a
  // revocation_key gets the danger badge.
  const isValid = status === 'authorized' && !data.revocation_key
  // A status without a label is shown as it came, so an unfamiliar one stays visible.
  const state = data.revocation_key ? '撤销结果尚未确认' : (CHANNEL_STATUS_LABELS[status] ?? status)
  return (
    <li>
      <PlatformMark platform={data.platform} size={40} />
      <div className="who">
        <p className="beside">
          <b className="cut" title={name}>
            {name}
          </b>
          <span className="badge">{data.reception_enabled === false ? '接待关闭' : '接待中'}</span>
          <span className={classes('badge', isValid ? 'done' : 'danger')}>{state}</span>
        </p>
        {data.remark && (
          <p className="cut" title={data.remark}>
            {data.remark}
          </p>
        )}
        {created_at !== undefined && <p className="small quiet">{`${formatLocalDateTime(created_at)} 创建`}</p>}
      </div>
      <Button variant="outline" size="sm" onClick={() => onConnect(data.platform)}>
        重新授权
      </Button>
      <ChannelAccountMenu
        account={account}
        configured={configured}
        onSaved={onSaved}
        onManageCards={() => onCards(account)}
      />
    </li>
  )
}

type ChannelAccountMenuProps = {
  account: ChannelAccount
  /** Whether this platform's authorisations can be revoked. */
  configured: boolean
  onSaved(): void
  onManageCards(): void
}

type Action = 'revoke' | 'settings' | 'remark' | 'reception'

export function ChannelAccountMenu({ account, configured, onSaved, onManageCards }: ChannelAccountMenuProps) {
  const { id, name, data } = account
  // One value serves all four dialogs, so two can't be open at once; null means none.
  const [action, setAction] = useState<Action | null>(null)
  /**
   * The version when the dialog opened, so that a colleague's change in the meantime causes a conflict instead of being
   * overwritten.
   */
  const [version, setVersion] = useState(account.version)
  // Shared by the three dialogs that save through onControl, which is why opening one clears it.
  const [error, setError] = useState('')
  const { busy, alone } = useAlone()

  function open(next: Action) {
    setError('')
    setVersion(account.version)
    setAction(next)
  }
  // Builds the props of one dialog. `busy` and `error` are the same for all three, which works
  // because only one is open.
  const dialog = (which: Action): AccountDialogProps => ({
    account,
    open: action === which,
    busy,
    error,
    // Ignored while a request runs, so that a failure still has an open dialog to appear in.
    onClose: () => !busy && setAction(null),
    onControl: control =>
      void alone(async () => {
        setError('')
        try {
          // The version comes after the spread, so nothing in `control` can replace it. If the
          // dialog opened at version 7 and the list has since reloaded version 8, this still sends
          // 7.
          await customerRequest('PUT', `/channels/${id}/controls`, { ...control, expected_version: version })
          // Reached only if the request succeeded; after a failure the dialog stays open.
          setAction(null)
          onSaved()
        } catch (failure) {
          setError(cleanBridgeError(failure, '保存失败'))
          // The parent is told, but `version` stays as it was: another attempt from this dialog
          // sends the old number until the action is opened again.
          if (isOutdated(failure)) onSaved()
        }
      }),
  })
  // Revoking stays available while a revocation_key exists, even if the platform isn't configured
  // for it, so an unconfirmed revocation can still be reached.
  return (
    <>
      <Menu>
        <MenuTrigger asChild>
          <Tool label={`账号操作 ${name}`} tip="账号操作">
            <Ellipsis className="icon" />
          </Tool>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem disabled={!configured && !data.revocation_key} onSelect={() => open('revoke')}>
            取消授权
          </MenuItem>
          {data.platform === 'douyin' && (
            <>
              <MenuItem onSelect={onManageCards}>管理卡片</MenuItem>
              <MenuItem onSelect={() => open('settings')}>设置</MenuItem>
            </>
          )}
          <MenuItem onSelect={() => open('remark')}>编辑备注</MenuItem>
          <MenuItem onSelect={() => open('reception')}>
            {data.reception_enabled === false ? '开启接待' : '关闭接待'}
          </MenuItem>
        </MenuContent>
      </Menu>
      <RemarkDialog {...dialog('remark')} />
      <ReceptionDialog {...dialog('reception')} />
      <ConversationSettingsSheet {...dialog('settings')} />
      <RevocationDialog
        account={account}
        open={action === 'revoke'}
        onClose={() => setAction(null)}
        onSaved={onSaved}
      />
    </>
  )
}
