/*
 * Offers the actions on one account and runs the dialog behind each. Choosing an action records it
 * with the account's current version; remark, reception and settings then save through one shared
 * request function, while revocation gets only the account and callbacks. A successful save closes
 * the dialog before reporting to the parent.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { ChannelAccount, ChannelControl } from '#common/channels/accounts.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { customerRequest, isOutdated } from '#ui/console/shared/requests/request.ts'
import { Menu, MenuContent, MenuItem, MenuTrigger, Tool } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { ConversationSettingsSheet } from './dialogs/conversation-settings.tsx'
import { ReceptionDialog } from './dialogs/reception-dialog.tsx'
import { RemarkDialog } from './dialogs/remark-dialog.tsx'
import { RevocationDialog } from './dialogs/revocation-dialog.tsx'

type ChannelAccountMenuProps = {
  account: ChannelAccount
  /** Whether an authorisation of this platform can be taken back. */
  configured: boolean
  onSaved(): void
  onManageCards(): void
}

/** What every dialog of the menu is given. One request runs at a time, and holds its dialog open. */
export type AccountDialogProps = {
  account: ChannelAccount
  /**
   * True for at most one dialog at a time, since all of them are compared with the same `action`.
   */
  open: boolean
  busy: boolean
  /**
   * Empty when there is nothing to report; cleared at each opening and before each request.
   */
  error: string
  onClose(): void
  /** Changes one thing about the account; the dialog closes when that is stored. */
  onControl(control: ChannelControl): void
}

type Action = 'revoke' | 'settings' | 'remark' | 'reception'

export function ChannelAccountMenu({ account, configured, onSaved, onManageCards }: ChannelAccountMenuProps) {
  const { id, name, data } = account
  const [action, setAction] = useState<Action | null>(null)
  /** Of the opening, like what the dialogs begin with: a colleague's change meanwhile isn't overwritten unseen. */
  const [version, setVersion] = useState(account.version)
  const [error, setError] = useState('')
  const { busy, alone } = useAlone()

  // Every action except card management starts here, so none begins with the error or version of
  // the one before.
  function open(next: Action) {
    setError('')
    setVersion(account.version)
    setAction(next)
  }
  const dialog = (which: Action): AccountDialogProps => ({
    account,
    open: action === which,
    busy,
    error,
    onClose: () => !busy && setAction(null),
    // The promise can be dropped with `void` because request failures are caught inside and become
    // `error`.
    onControl: control =>
      void alone(async () => {
        setError('')
        try {
          // Sends only the fields in `control` plus the version from the opening, not the whole
          // account.
          await customerRequest('PUT', `/channels/${id}/controls`, { ...control, expected_version: version })
          setAction(null)
          onSaved()
        } catch (failure) {
          setError(cleanBridgeError(failure, '保存失败'))
          // A conflict means the parent's copy is old, so it is told although nothing was saved.
          // The dialog stays open with the error.
          if (isOutdated(failure)) onSaved()
        }
      }),
  })
  // Card management has no dialog here and goes straight to the parent; like the settings, it is
  // offered for 'douyin' only.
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
