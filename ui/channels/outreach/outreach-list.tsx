/*
 * Holds what the outreach lists of plans and tasks share: the query for accounts and tags, the
 * paged list with its filter, the notice for failed resources, and the menu of a row. A page
 * passes its kind and filter to the list hook, which puts both into the request. The row menu
 * sends its changes through the writes object it is given, so one busy state covers the query,
 * close and delete actions. Deleting passes through a confirmation that stays open until the
 * removal has succeeded.
 */
import { useQuery } from '@tanstack/react-query'
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { OutreachKind, OutreachPageAnswer, OutreachRecord } from '#common/channels/outreach.ts'
import { searchedText } from '#common/checks.ts'
import { usePageSize } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { Button, ConfirmDialog, Failure, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'

/**
 * Empty strings mean no restriction. As one shared constant it also serves as the default filter,
 * so callers without a filter pass the same object on each render.
 */
export const noOutreachFilter = { q: '', plan_type: '', channel_id: '', status: '' }

/** The accounts and tags to choose from. */
export const useOutreachResources = () =>
  useQuery({
    queryKey: consoleKey('outreach', 'resources'),
    queryFn: () => customerRequest('GET', '/outreach/resources'),
    retry: false,
  })

/**
 * Both kinds use this hook; the kind chooses the path and separates the lists by key.
 */
export function useOutreachList(kind: OutreachKind, filter = noOutreachFilter) {
  const [size, setSize] = usePageSize()
  const { q, plan_type, channel_id, status } = filter
  // The search text is normalised and encoded, since users type it freely and a character such as
  // & would otherwise start another parameter.
  const words = `q=${encodeURIComponent(searchedText(q))}&plan_type=${plan_type}&channel_id=${channel_id}&status=${status}`
  // The filter and the page size belong to the key because both change what an offset returns:
  // offset 20 is the third page at size 10, but the second at size 20.
  const list = usePagedList<OutreachRecord, OutreachPageAnswer>({
    key: ['outreach', kind, filter, size],
    read: offset => customerRequest('GET', `/outreach/${kind}?${words}&offset=${offset}&limit=${size}`),
    size,
  })
  return { list, onSize: setSize }
}

/**
 * Shown only while there is nothing to choose from. If a refetch fails after an earlier success,
 * the accounts and tags already loaded stay in use and no failure appears.
 */
export const ResourcesFailure = ({ resources }: { resources: ReturnType<typeof useOutreachResources> }) =>
  resources.error &&
  !resources.data && (
    <Failure
      title="账号和标签暂时无法读取"
      cause={resources.error.message}
      action={
        <Button variant="outline" size="sm" onClick={() => void resources.refetch()}>
          重试
        </Button>
      }
    />
  )

/** The states in which records can be deleted: not while messages are being sent or may be sent. */
const removable: Record<OutreachKind, (status: string) => boolean> = {
  // An active plan must be closed first, which the row menu offers for that status.
  auto_reach: status => status === 'closed',
  mass_send: status => !['queued', 'running', 'unknown'].includes(status),
}

type OutreachRowMenuProps = {
  kind: OutreachKind
  row: OutreachRecord
  writes: ReturnType<typeof useRecordWrites>
  onDetail(): void
  /** Only for tasks: creates a new one with the same content. */
  onCopy?(): void
}

export function OutreachRowMenu({ kind, row, writes, onDetail, onCopy }: OutreachRowMenuProps) {
  // Kept outside the menu, because the menu closes on selection while the confirmation has to
  // remain.
  const [deleting, setDeleting] = useState(false)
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
          // A removal that reports no success leaves the dialog open, so the user can try again or
          // cancel.
          if (await writes.remove(kind, row)) setDeleting(false)
        }}
      />
    </>
  )
}
