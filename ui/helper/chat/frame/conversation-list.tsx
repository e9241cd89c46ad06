/*
 * Renders the sidebar of conversations and the actions on them. `ConversationList` takes the rows
 * from the shared conversation store, keeps the listed ones and has `groupsOf` arrange them under
 * titles. A row opens and pins its conversation itself, but reports a wish to rename or remove it
 * upwards. The list then keeps the affected row in its own state, and that state is what opens the
 * matching dialog. Nothing here edits the rows: after a change, the list shows what the store
 * holds next.
 */
import { Ellipsis, Pencil, Pin, PinOff, Plus, Settings as SettingsIcon, Trash2 } from 'lucide-react'
import { type FormEvent, memo, useMemo, useState } from 'react'
import type { SessionRow } from '#common/agent/wire.ts'
import { messageOf } from '#common/failure.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Spinner } from '#ui/kit/parts/buttons.tsx'
import { Field, Input } from '#ui/kit/parts/fields/fields.tsx'
import { ConfirmDialog } from '#ui/kit/parts/over/alert-dialogs.tsx'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '#ui/kit/parts/over/dialogs.tsx'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { focusComposer } from '../composer/composer.tsx'
import { Slot } from '../services/slots.tsx'
import { useConversations, usePage } from '../services/use-page.ts'
import { isListed } from '../talk/conversations.ts'

/** Until a message has words, a conversation has no title. A draft is named by how it begins. */
const titleOf = ({ projections, draft }: SessionRow) => projections.values.title || draft || '新对话'

/**
 * What the confirmation shows. The folder is looked up beforehand; without one, the text ends
 * after saying that the files are kept.
 */
type Removal = { row: SessionRow; folder: string }

const RemovalText = ({ row, folder }: Removal) => (
  <>
    “{titleOf(row)}”会从列表里移走，做好的文件仍然保留{folder ? '在电脑的这个文件夹里：' : '。'}
    <br />
    {folder}
  </>
)

/** The list of conversations; on a narrow page, a drawer. */
export function ConversationList() {
  const { conversations, panes } = usePage()
  const phase = useConversations(state => state.phase)
  const rows = useConversations(state => state.rows)
  const activeId = useConversations(state => state.activeId)
  const [renaming, setRenaming] = useState<SessionRow | null>(null)
  const [removing, setRemoving] = useState<Removal | null>(null)
  const [busy, setBusy] = useState(false)

  // Filtering comes before grouping, so rows that aren't listed can't bring up a group title.
  // Opening a dialog or turning `busy` on renders again without regrouping, since only a new
  // `rows` object causes that.
  const groups = useMemo(() => groupsOf(Object.values(rows).filter(isListed), Date.now()), [rows])

  const begin = () => {
    panes.set({ list: false })
    // Focuses the composer also when the empty conversation was already open.
    conversations.begin().then(focusComposer, toastFailure)
  }
  // Waits for the folder before setting the state, so that the dialog opens with its complete
  // text.
  const askToRemove = async (row: SessionRow) =>
    setRemoving({ row, folder: await conversations.folderOf(row.sessionId) })
  const remove = async () => {
    if (!removing) return
    setBusy(true)
    try {
      // The dialog closes only after the removal succeeded. After a failure `removing` is kept, so
      // the user can confirm again.
      await conversations.remove(removing.row.sessionId)
      setRemoving(null)
    } catch (failure) {
      toastFailure(failure)
    }
    // Reached on both paths, since the `catch` ends the failure there; otherwise the dialog would
    // stay busy.
    setBusy(false)
  }

  // The rename dialog is mounted for each request and so starts with the title of that row, while
  // the confirmation stays mounted and is driven by `open`. The hint for an empty list waits for
  // the phase `ready`, so it doesn't appear while the rows are still loading.
  return (
    <aside className="conversations side">
      <header className="page-brand">
        <Slot name="sidebar.brand.mark" props={{}} />
        <Slot name="sidebar.brand.name" props={{}} otherwise={<b>生意帮手</b>} />
      </header>
      <Button variant="outline" className="begins" onClick={begin}>
        <Plus className="icon" />
        新对话
      </Button>
      <nav className="scrolls" aria-label="对话">
        {groups.map(({ title, rows: inGroup }) => (
          <section key={title} aria-label={title}>
            <h2>{title}</h2>
            {inGroup.map(row => (
              <ConversationRow
                key={row.sessionId}
                row={row}
                isOpen={row.sessionId === activeId}
                onRename={setRenaming}
                onRemove={askToRemove}
              />
            ))}
          </section>
        ))}
        {phase === 'ready' && groups.length === 0 && <p className="quiet small no-talks">聊过的内容会留在这里</p>}
      </nav>
      <button type="button" className="row" onClick={() => panes.set({ settings: '', list: false })}>
        <SettingsIcon className="icon" />
        设置
      </button>

      {renaming && <RenameDialog row={renaming} onClose={() => setRenaming(null)} />}
      <ConfirmDialog
        open={removing !== null}
        title="移除这段对话？"
        text={removing && <RemovalText {...removing} />}
        confirmLabel="移除"
        destructive
        busy={busy}
        onConfirm={remove}
        onCancel={() => setRemoving(null)}
      />
    </aside>
  )
}

type Props = { row: SessionRow; isOpen: boolean; onRename(row: SessionRow): void; onRemove(row: SessionRow): void }

/** A conversation in the list, marked while it is running or waits for the user. */
export const ConversationRow = memo(({ row, isOpen, onRename, onRemove }: Props) => {
  const { conversations, panes } = usePage()
  const { sessionId, running, waiting, pinned } = row
  const title = titleOf(row)
  const open = () => {
    conversations.uiWorkspace.openSession(sessionId)
    panes.set({ list: false })
  }
  // `waiting` takes precedence: when both flags are set, the badge replaces the spinner, and the
  // spoken text follows the same choice. The menu stands beside the row's button, not in it, as
  // buttons can't be nested.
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

export type Group = { title: string; rows: readonly SessionRow[] }

const day = 24 * 60 * 60 * 1000

/** Groups the conversations: pinned ones, those without messages, and the others by day of the last change. */
function groupsOf(rows: readonly SessionRow[], now: number): Group[] {
  // Midnight in the user's time zone, in milliseconds, as the base of the date limits below.
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  // The first fitting rule wins, so a pinned draft counts as pinned, and a draft changed today
  // stays among the drafts. If midnight is that of the 10th, a change on the 9th at 23:00 fits the
  // second date rule, one on the 4th still fits the third, and one on the 3rd reaches the last
  // rule, which accepts every row.
  const places: [string, (row: SessionRow) => boolean][] = [
    ['置顶', ({ pinned }) => pinned],
    ['草稿', ({ blank }) => blank],
    ['今天', ({ updatedAt }) => updatedAt >= midnight],
    ['昨天', ({ updatedAt }) => updatedAt >= midnight - day],
    ['最近 7 天', ({ updatedAt }) => updatedAt >= midnight - 6 * day],
    ['更早', () => true],
  ]
  const groups = new Map<string, SessionRow[]>()
  // Sorts a copy, as `sort` works in place and `rows` belongs to the caller. Going from new to old
  // leaves each group in that order, too.
  for (const row of [...rows].sort((one, other) => other.updatedAt - one.updatedAt)) {
    // The last rule fits every row, so the fallbacks only satisfy the type checker.
    const [title = ''] = places.find(([, fits]) => fits(row)) ?? []
    groups.set(title, [...(groups.get(title) ?? []), row])
  }
  // Goes through `places` instead of the map, whose order depends on the rows that came first. The
  // empty array makes a title without rows disappear.
  return places.flatMap(([title]) => {
    const found = groups.get(title)
    return found ? { title, rows: found } : []
  })
}

function RenameDialog({ row, onClose }: { row: SessionRow; onClose(): void }) {
  const { conversations } = usePage()
  // Starts from the stored title, not from the draft or placeholder that the list may show in its
  // place.
  const [title, setTitle] = useState(row.projections.values.title)
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  const save = async (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and leave the page.
    event.preventDefault()
    setBusy(true)
    try {
      // `busy` isn't reset after success, as `onClose` makes the list unmount the dialog. Only a
      // failure frees the button again, with its message at the field.
      await conversations.rename(row.sessionId, title.trim())
      onClose()
    } catch (failure) {
      setError(messageOf(failure))
      setBusy(false)
    }
  }
  return (
    <Dialog open onOpenChange={open => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>重命名对话</DialogTitle>
        </DialogHeader>
        <form className="stack" onSubmit={save}>
          <Field label="名称" error={error}>
            <Input value={title} maxLength={80} onChange={event => setTitle(event.target.value)} />
          </Field>
          <DialogFooter>
            <Button type="submit" busy={busy} disabled={!title.trim()}>
              保存
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
