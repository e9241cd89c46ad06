/*
 * Offers download and deletion of one document in a menu. Deletion is left to the parent through
 * `onDelete`, while the download runs here and keeps the menu disabled until it ends.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { ConsoleRecord } from '#common/console/records.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import { downloadDocument } from './transfer.ts'

type DocumentActionsProps = { row: ConsoleRecord; onDelete(): void }

/** What can be done with a document. While it is on its way nothing else can. */
export function DocumentActions({ row, onDelete }: DocumentActionsProps) {
  const [busy, setBusy] = useState(false)
  async function download() {
    // Noted before the wait: if the workspace has changed by the time the download fails, the
    // error concerns the earlier one and isn't shown.
    const scope = workspaceScopeKey()
    setBusy(true)
    try {
      await downloadDocument(row.id)
    } catch (error) {
      if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, '操作失败'))
    } finally {
      // Runs after a failure, too, or the menu would stay disabled.
      setBusy(false)
    }
  }
  return (
    <Menu>
      <MenuTrigger asChild disabled={busy}>
        <Button variant="ghost" size="icon" aria-label={`${row.name}操作`} busy={busy}>
          <Ellipsis className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItem onSelect={() => void download()}>下载</MenuItem>
        <MenuItem destructive onSelect={onDelete}>
          删除
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}
