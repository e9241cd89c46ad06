/*
 * Renders one entry of the conversation list: a button that opens the conversation, and a menu to
 * pin, rename or remove it. Opening and pinning go straight to the shared conversations object.
 * Renaming and removing are handed to the parent through the callbacks, which receive the whole
 * row.
 */
import { Ellipsis, Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import { memo } from 'react'
import type { SessionRow } from '#common/agent/wire.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Spinner } from '#ui/kit/parts/buttons.tsx'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { usePage } from '../services/use-page.ts'

type Props = { row: SessionRow; isOpen: boolean; onRename(row: SessionRow): void; onRemove(row: SessionRow): void }

/** A conversation in the list, with a mark while it runs or waits for the user. */
export const ConversationRow = memo(({ row, isOpen, onRename, onRemove }: Props) => {
  const { conversations, panes } = usePage()
  const { sessionId, running, waiting, pinned } = row
  const title = row.projections.values.title || '新对话'
  // Closes the list as well, since as a drawer it would still cover the conversation just opened.
  const open = () => {
    conversations.uiWorkspace.openSession(sessionId)
    panes.set({ list: false })
  }
  // When both flags are set, `waiting` wins over `running`, in the badge as well as in the spoken
  // text. The pin item sends the opposite of the state rendered last and reports a failure as a
  // toast.
  return (
    <div className="conversation">
      <button type="button" className="row" aria-current={isOpen ? 'page' : undefined} title={title} onClick={open}>
        <span className="cut">{title}</span>
        {waiting ? <span className="badge now">等你</span> : running && <Spinner />}
        {(waiting || running) && <span className="only-spoken">{waiting ? '需要你处理' : '正在回答'}</span>}
      </button>
      <Menu>
        <MenuTrigger className="tool" aria-label={`管理“${title}”`}>
          <Ellipsis className="icon" />
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem onSelect={() => void conversations.pin(sessionId, !pinned).catch(toastFailure)}>
            {pinned ? <PinOff className="icon" /> : <Pin className="icon" />}
            {pinned ? '取消置顶' : '置顶'}
          </MenuItem>
          <MenuItem onSelect={() => onRename(row)}>
            <Pencil className="icon" />
            重命名
          </MenuItem>
          <MenuItem destructive onSelect={() => onRemove(row)}>
            <Trash2 className="icon" />
            移除
          </MenuItem>
        </MenuContent>
      </Menu>
    </div>
  )
})
