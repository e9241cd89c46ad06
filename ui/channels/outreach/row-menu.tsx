/*
 * Renders the actions of one plan or task and decides which of them its kind and status allow.
 * Querying and closing run at once through the shared writes object, while deleting first opens a
 * confirmation. Details and copying are left to the caller's callbacks, and copying appears only
 * if a callback is given.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { OutreachKind, OutreachRecord } from '#common/channels/outreach.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { Button, ConfirmDialog, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'

/** What already goes out, or may do so, is no record that could be thrown away. */
const removable: Record<OutreachKind, (status: string) => boolean> = {
  auto_reach: status => status === 'closed',
  // Lists the states that forbid deletion, so a status not named here allows it. 'unknown' is
  // among them because messages may have gone out.
  mass_send: status => !['queued', 'running', 'unknown'].includes(status),
}

type OutreachRowMenuProps = {
  kind: OutreachKind
  row: OutreachRecord
  writes: ReturnType<typeof useRecordWrites>
  onDetail(): void
  /** Tasks can be begun again with the same content. */
  onCopy?(): void
}

export function OutreachRowMenu({ kind, row, writes, onDetail, onCopy }: OutreachRowMenuProps) {
  // The confirmation is a sibling of the menu, so it doesn't vanish when the menu closes.
  const [deleting, setDeleting] = useState(false)
  // Closing sends the version this row was read with, so the server can notice that the plan has
  // changed since.
  const { id, name, status, version } = row
  const { busy, run } = writes
  return (
    <>
      <Menu>
        <MenuTrigger asChild>
          <Button variant="ghost" size="icon" aria-label={`操作 ${name}`}>
            <Ellipsis className="icon" />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem onSelect={onDetail}>{kind === 'auto_reach' ? '查看详情' : '详情'}</MenuItem>
          <MenuItem disabled={busy} onSelect={() => void run(() => customerRequest('POST', `/outreach/${id}/query`))}>
            查询原请求与状态
          </MenuItem>
          {kind === 'auto_reach' && status === 'active' && (
            <MenuItem
              disabled={busy}
              onSelect={() =>
                void run(() => customerRequest('POST', `/outreach/${id}/close`, { expected_version: version }))
              }
            >
              关闭
            </MenuItem>
          )}
          {onCopy && <MenuItem onSelect={onCopy}>复制</MenuItem>}
          {removable[kind](status) && (
            <MenuItem destructive onSelect={() => setDeleting(true)}>
              删除
            </MenuItem>
          )}
        </MenuContent>
      </Menu>
      <ConfirmDialog
        open={deleting}
        title="确认删除"
        text={`您确定要删除「${name}」吗？`}
        confirmLabel="删除"
        destructive
        busy={busy}
        onCancel={() => setDeleting(false)}
        onConfirm={async () => {
          // Closes only after a successful removal; otherwise the question stays for another
          // attempt.
          if (await writes.remove(kind, row)) setDeleting(false)
        }}
      />
    </>
  )
}
