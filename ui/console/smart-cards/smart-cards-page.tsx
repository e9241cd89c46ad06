/*
 * Lists the smart cards with a filter and pages, and lets the user add, edit and delete them.
 * Typed filters take effect only when applied, since the list reads `filter.applied`. The editor
 * is a side sheet around CardForm: `editing` says whether it is open, and `shown` remembers what
 * it holds while it closes. One `writes` serves both the form and the delete dialog, so a running
 * write marks both as busy.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { SmartCard } from '#common/console/cards.ts'
import {
  Button,
  ConfirmDialog,
  Failure,
  Input,
  NativeSelect,
  PageHead,
  SideSheet,
  SideSheetContent,
} from '#ui/kit/parts/index.ts'
import { useEditorGuard } from '../shared/editors/editor-guard.tsx'
import { type Column, FilterButtons, ListFoot, RecordTable } from '../shared/lists/record-table.tsx'
import { searchField, useFilter, usePagedList, useRowInQuestion } from '../shared/lists/use-paged-list.ts'
import { Options } from '../shared/options.tsx'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest, onceMore } from '../shared/requests/request.ts'
import { useRecordWrites } from '../shared/requests/use-record-writes.ts'
import { CardForm } from './card-form.tsx'
import { SMART_CARD_PLATFORMS } from './smart-card.ts'
import './smart-cards.css'

/**
 * Sent as the limit and also given to the paged list as its size; the two must agree.
 */
const PAGE = 100
const noFilter = { q: '', channel_id: '' }
/** Every opening mounts a new form. */
type Editing = { card: SmartCard | null; opening: number }

/**
 * The name is free text, so it is encoded. Otherwise an ampersand in it would end the parameter
 * early.
 */
const readCards = ({ q, channel_id }: typeof noFilter, offset: number) =>
  customerRequest(
    'GET',
    `/smart-cards?q=${encodeURIComponent(searchedText(q))}&channel_id=${channel_id}&offset=${offset}&limit=${PAGE}`,
  )

export function SmartCardsPage() {
  // Serves the account filter, the account names in the table and the form. Cards can't be added
  // until it has loaded.
  const resources = useQuery({
    queryKey: consoleKey('smart-card-resources'),
    queryFn: () => customerRequest('GET', '/smart-cards/resources'),
  })
  const filter = useFilter(noFilter)
  const { q, channel_id } = filter.applied
  // The key contains the applied filter because `read` depends on it. Without that, rows fetched
  // for one filter could appear under another.
  const list = usePagedList<SmartCard>({
    key: ['smart-cards', q, channel_id],
    read: offset => readCards(filter.applied, offset),
    size: PAGE,
    retry: onceMore,
  })
  const writes = useRecordWrites({ rule: 'cloud-only', saved: '卡片已保存' })
  const { navigate } = useEditorGuard()
  const [editing, setEditing] = useState<Editing | null>(null)
  const [shown, setShown] = useState(editing)
  const [deleting, setDeleting] = useRowInQuestion(list.rows)
  // Keeps the form while its panel fades out.
  if (editing && editing !== shown) setShown(editing)

  // `shown` isn't set back to null, so the number keeps rising: the first opening is 1, the next
  // 2. As the form's key, it gives even the same card a fresh draft when it is opened again.
  const open = (card: SmartCard | null) => setEditing({ card, opening: (shown?.opening ?? 0) + 1 })
  // `writes` outlives the form, so the state of the last save is dropped before another form uses
  // it.
  function close() {
    writes.forget()
    setEditing(null)
  }
  // With an unclear save the way out leads through the guard. Otherwise the button closes the form
  // directly, without a question about edited fields.
  function cancel() {
    if (writes.unclear) navigate(close)
    else close()
  }
  // An account missing from the loaded resources is labelled as no longer valid. Before they have
  // loaded the name stays empty, so that no valid account gets that label.
  const accountOf = ({ data }: SmartCard) =>
    resources.data?.channels.find(({ id }) => id === data.channel_id)?.name ?? (resources.data ? '账号已失效' : '')
  // Another filter gives other rows, so the list goes back to its first page. A reset does the
  // same.
  const search = () => {
    filter.apply()
    list.first()
  }

  const columns: Column<SmartCard>[] = [
    {
      title: '名称',
      className: 'name',
      cell: card => (
        <Button variant="link" title={card.name} onClick={() => open(card)}>
          <span className="cut">{card.name}</span>
        </Button>
      ),
    },
    { title: '描述', className: 'words', cell: ({ data }) => <span title={data.description}>{data.description}</span> },
    {
      title: '渠道 - 账号',
      className: 'account',
      cell: card => `${SMART_CARD_PLATFORMS[card.data.platform] ?? ''} - ${accountOf(card)}`,
    },
    { title: '状态', className: 'state', cell: ({ status }) => (status === 'active' ? '正常' : '已停用') },
    {
      title: '操作',
      cell: card => (
        <span className="beside actions-of-row">
          <Button variant="ghost" size="sm" onClick={() => open(card)}>
            编辑
          </Button>
          <Button variant="ghost" size="sm" onClick={() => setDeleting(card)}>
            删除
          </Button>
        </span>
      ),
    },
  ]

  // The sheet can't be closed by the user while a write runs; after that, closing it goes through
  // the guard. The form gets the card from the current rows if it is there, so a refetched version
  // reaches it. A new card, or one that has left the rows, falls back to `shown.card`.
  return (
    <section className="smart-cards stack" aria-label="智能卡片">
      <PageHead
        title="智能卡片"
        actions={
          <Button disabled={!resources.data} onClick={() => open(null)}>
            <Plus className="icon" />
            添加卡片
          </Button>
        }
      />
      <search className="beside filters">
        <Input aria-label="搜索名称" placeholder="搜索名称" {...searchField(filter, search)} />
        <NativeSelect
          aria-label="渠道账号"
          value={filter.typed.channel_id}
          onChange={event => filter.type({ channel_id: event.target.value })}
        >
          <Options
            first="请选择账号"
            options={resources.data?.channels.map(({ id, name }) => [id, name] as const) ?? []}
          />
        </NativeSelect>
        <FilterButtons
          onReset={() => {
            filter.clear()
            list.first()
          }}
          onSearch={search}
        />
      </search>
      {resources.error && !resources.data && (
        <Failure
          title="暂时无法读取渠道账号"
          cause={resources.error.message}
          action={
            <Button variant="outline" size="sm" onClick={() => void resources.refetch()}>
              重试
            </Button>
          }
        />
      )}
      <RecordTable label="智能卡片" list={list} columns={columns} empty="暂无数据" loadingText="加载中…" />
      <ListFoot {...list} />

      <SideSheet open={editing !== null} onOpenChange={next => !next && !writes.busy && navigate(close)}>
        <SideSheetContent className="card-editor" closeDisabled={writes.busy} holdsWork={false}>
          {shown && (
            <CardForm
              key={shown.opening}
              card={list.rows.find(({ id }) => id === shown.card?.id) ?? shown.card}
              resources={resources.data}
              writes={writes}
              open={editing !== null}
              onCancel={cancel}
              onClose={close}
            />
          )}
        </SideSheetContent>
      </SideSheet>
      <ConfirmDialog
        open={deleting !== null}
        title="删除卡片"
        text={`确定删除“${deleting?.name}”？`}
        confirmLabel="确定"
        busy={writes.busy}
        onCancel={() => setDeleting(null)}
        onConfirm={async () => {
          // The dialog closes only after a successful removal. Otherwise it stays open, and the
          // user can confirm again or cancel.
          if (deleting && (await writes.remove('smart_card', deleting))) setDeleting(null)
        }}
      />
    </section>
  )
}
