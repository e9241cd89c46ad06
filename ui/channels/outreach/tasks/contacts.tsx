/*
 * Finds customers by a search on the server and lets several be picked. Pages of up to 100 arrive
 * on demand, and everybody found so far is collected in a map that feeds the picker, so a new
 * search adds choices instead of replacing them. The map and the search text live as long as the
 * component, which is why other accounts need a new one.
 */
import { useState } from 'react'
import type { RecordPage } from '#common/console/records.ts'
import { useGrowingList } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { Button, SearchInput } from '#ui/kit/parts/index.ts'
import { OutreachPicker } from './outreach-picker.tsx'

/**
 * The fields of a row that are used here; the id is what gets chosen.
 */
type Contact = { id: string; name: string }

type ContactsProps = {
  channelIds: readonly string[]
  /**
   * Ids of the chosen customers. They may include some that haven't been loaded here, as after
   * copying a task; the picker then shows a number instead of names.
   */
  value: readonly string[]
  onChange(ids: string[]): void
}

/** Customers of the chosen accounts, one by one. Other accounts need another `key`. */
export function Contacts({ channelIds, value, onChange }: ContactsProps) {
  const [q, setQ] = useState('')
  const hasAccounts = channelIds.length > 0
  // Accounts and search text are part of the key, so a change of either starts a list of its own.
  // Without accounts nothing is requested.
  const list = useGrowingList<Contact, RecordPage<Contact>>({
    key: ['outreach', 'contacts', channelIds, q],
    read: offset => customerRequest('POST', '/outreach/contacts', { channel_ids: channelIds, q, offset, limit: 100 }),
    enabled: hasAccounts,
  })
  /** Whoever was found once can still be chosen when something else is looked for. */
  const [known, setKnown] = useState<ReadonlyMap<string, Contact>>(new Map())
  // Sets state while rendering, so the condition has to become false afterwards: once the rows are
  // in the map under their current names, no further render is triggered. A renamed customer
  // replaces the old entry, as later pairs win in a `Map`.
  if (list.rows.some(row => known.get(row.id)?.name !== row.name))
    setKnown(new Map([...known, ...list.rows.map(row => [row.id, row] as const)]))

  // One line shows either failure, but the retry differs: a failed further page is asked for
  // again, while a failed list is retried as a whole.
  const trouble = list.failure || list.moreFailed
  return (
    <div className="stack">
      <SearchInput
        aria-label="搜索联系人"
        placeholder="搜索联系人"
        maxLength={100}
        disabled={!hasAccounts}
        value={q}
        onChange={event => setQ(event.target.value)}
      />
      <OutreachPicker
        label={hasAccounts ? '请选择要群发的用户' : '请先选择账号'}
        disabled={!hasAccounts}
        choices={[...known.values()]}
        loading={hasAccounts && list.loading && known.size === 0}
        value={value}
        onChange={onChange}
      />
      {list.hasMore && (
        <Button variant="ghost" size="sm" className="start" busy={list.loadingMore} onClick={() => void list.more()}>
          加载更多联系人
        </Button>
      )}
      {trouble && (
        <p className="beside trouble" role="alert">
          {trouble}
          <Button variant="outline" size="sm" onClick={() => (list.moreFailed ? void list.more() : list.retry())}>
            重试
          </Button>
        </p>
      )}
    </div>
  )
}
