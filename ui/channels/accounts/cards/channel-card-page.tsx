import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import {
  CHANNEL_CARD_TYPE_LABELS,
  type ChannelAccount,
  type ChannelCard,
  type ChannelCards,
  type ChannelCardType,
  channelCardTypes,
} from '#common/channels/accounts.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { type Column, FilterButtons, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { listStateOf, searchField, useFilter } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { consoleKey, useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, onceMore, queryOf } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import {
  Button,
  Dialog,
  Failure,
  Input,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  NativeSelect,
  PageHead,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useCardOperations } from './card-operations.ts'
import { ChannelCardForm } from './channel-card-form.tsx'

type Filter = { type: ChannelCardType | ''; q: string }
type Editing = { card: ChannelCard | null; deletes: boolean; opening: number }

async function readCards(account: string, { type, q }: Filter): Promise<ChannelCards> {
  const types = type ? [type] : channelCardTypes
  const answers = await Promise.all(
    types.map(type => customerRequest('GET', `/channels/${account}/cards${queryOf({ type, q })}`)),
  )
  return {
    items: answers.flatMap(({ items }) => items),
    configured: answers.every(({ configured }) => configured),
  }
}

/** The platform's own cards of a Douyin account. */
export function ChannelCardPage({ account, onBack }: { account: ChannelAccount; onBack(): void }) {
  const { id, name } = account
  const filter = useFilter<Filter>({ type: '', q: '' })
  const applied = { ...filter.applied, q: filter.applied.q.trim() }
  const cards = useQuery({
    queryKey: consoleKey('channel-card-list', id, applied.type, applied.q),
    queryFn: () => readCards(id, applied),
    retry: onceMore,
  })
  const refreshOf = useConsoleRefreshOf()
  const reload = () => void refreshOf('channel-card-list', id)
  const operations = useCardOperations(id, reload)
  const [editing, setEditing] = useState<Editing | null>(null)
  const shown = useLastShown(editing)
  const [isHeld, setBlocked] = useState(false)
  // Closing the dialog asks about unsaved changes.
  const { navigate } = useEditorGuard()

  const open = (card: ChannelCard | null, deletes = false) =>
    setEditing({ card, deletes, opening: (shown?.opening ?? 0) + 1 })
  const columns: Column<ChannelCard>[] = [
    { title: '卡片标题', className: 'cut', width: '30%', cell: card => <span title={card.name}>{card.name}</span> },
    { title: '卡片类型', className: 'one-line', cell: ({ type }) => CHANNEL_CARD_TYPE_LABELS[type] },
    { title: '抖音账号', width: '26%', cell: () => name },
    { title: '更新时间', className: 'one-line', cell: ({ updated_at }) => formatLocalDateTime(updated_at) },
    {
      title: '操作',
      cell: card => (
        <Menu>
          <MenuTrigger asChild>
            <Tool label={`操作卡片 ${card.name}`} tip="操作">
              <Ellipsis className="icon" />
            </Tool>
          </MenuTrigger>
          <MenuContent align="end">
            <MenuItem disabled={!operations.isFree} onSelect={() => open(card)}>
              编辑
            </MenuItem>
            <MenuItem destructive disabled={!operations.isFree} onSelect={() => open(card, true)}>
              删除
            </MenuItem>
          </MenuContent>
        </Menu>
      ),
    },
  ]
  return (
    <section className="channel-accounts" aria-label="管理卡片">
      <Button variant="ghost" size="sm" className="back" onClick={onBack}>
        <ArrowLeft className="icon" />
        新媒体平台
      </Button>
      <PageHead
        title={name}
        actions={
          <Button disabled={!operations.isFree} onClick={() => open(null)}>
            <Plus className="icon" />
            添加卡片
          </Button>
        }
      />
      {operations.failure && (
        <Failure
          title="暂时无法确认卡片操作"
          cause={operations.failure}
          action={
            <Button variant="outline" size="sm" onClick={operations.retry}>
              重试
            </Button>
          }
        />
      )}
      {operations.pending && !editing && (
        <Failure
          role="status"
          title="有一项卡片操作的结果尚未确认，请先查询原请求。"
          action={
            <Button variant="secondary" size="sm" busy={operations.busy} onClick={() => void operations.query()}>
              {operations.busy ? '正在查询…' : '查询操作结果'}
            </Button>
          }
        />
      )}
      {operations.note && <p role="status">{operations.note}</p>}
      <search className="beside filters">
        <NativeSelect
          aria-label="卡片类型筛选"
          value={filter.typed.type}
          onChange={event => filter.type({ type: event.target.value as Filter['type'] })}
        >
          <Options first="请选择卡片类型" options={Object.entries(CHANNEL_CARD_TYPE_LABELS)} />
        </NativeSelect>
        <Input aria-label="卡片标题" placeholder="请输入标题" {...searchField(filter, () => filter.apply())} />
        <FilterButtons onReset={filter.clear} onSearch={() => filter.apply()} />
      </search>
      <RecordTable
        label="抖音卡片"
        list={listStateOf(cards, cards.data?.items ?? [])}
        columns={columns}
        loadingText="正在读取卡片…"
        empty={cards.data?.configured === false ? '该账号的卡片服务尚未配置' : '暂无卡片数据'}
      />
      <Dialog open={editing !== null} onOpenChange={next => !next && !isHeld && navigate(() => setEditing(null))}>
        {shown && (
          <ChannelCardForm
            key={shown.opening}
            account={account}
            card={shown.card}
            deletes={shown.deletes}
            open={editing !== null}
            onBlockedChange={setBlocked}
            onClose={() => setEditing(null)}
            onSaved={reload}
            onPending={operations.record}
          />
        )}
      </Dialog>
    </section>
  )
}
