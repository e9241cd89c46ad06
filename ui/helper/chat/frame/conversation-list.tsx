import { Plus, Settings as SettingsIcon } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { SessionRow } from '#common/agent/wire.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { ConfirmDialog } from '#ui/kit/parts/over/alert-dialogs.tsx'
import { focusComposer } from '../composer/composer.tsx'
import { Slot } from '../services/slots.tsx'
import { useConversations, usePage } from '../services/use-page.ts'
import { groupsOf } from './conversation-groups.ts'
import { ConversationRow } from './conversation-row.tsx'
import { RenameDialog } from './rename-dialog.tsx'

/** All conversations; in a narrow page a drawer over the talk. */
export function ConversationList() {
  const { conversations, panes } = usePage()
  const phase = useConversations(state => state.phase)
  const rows = useConversations(state => state.rows)
  const activeId = useConversations(state => state.activeId)
  const [renaming, setRenaming] = useState<SessionRow | null>(null)
  const [removing, setRemoving] = useState<SessionRow | null>(null)
  const [busy, setBusy] = useState(false)

  const groups = useMemo(
    () =>
      groupsOf(
        Object.values(rows).filter(({ blank, archived }) => !blank && !archived),
        Date.now(),
      ),
    [rows],
  )

  const begin = () => {
    panes.set({ list: false })
    // A blank conversation that is open already stays, and still waits for words.
    conversations.begin().then(focusComposer, toastFailure)
  }
  const remove = async () => {
    if (!removing) return
    setBusy(true)
    try {
      await conversations.remove(removing.sessionId)
      setRemoving(null)
    } catch (failure) {
      toastFailure(failure)
    }
    setBusy(false)
  }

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
                onRemove={setRemoving}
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
        text={`“${removing?.projections.values.title ?? ''}”会从列表里移走，做好的文件仍然保留。`}
        confirmLabel="移除"
        destructive
        busy={busy}
        onConfirm={remove}
        onCancel={() => setRemoving(null)}
      />
    </aside>
  )
}
