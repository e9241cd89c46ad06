/*
 * Presents a mass-send task in full: status, figures, audience, content and the customers it
 * didn't reach. All but the last come from the detail object passed in. The failures are read
 * separately, page by page, so the rest of the view doesn't wait for them. Missing figures and
 * empty name lists appear as a dash.
 */
import {
  MASS_CONDITION_FIELDS,
  MASS_CONDITION_OPERATORS,
  type MassCondition,
  OUTREACH_STATUS_LABELS,
  type OutreachDetail,
  type OutreachFailurePage,
} from '#common/channels/outreach.ts'
import type { RecordPage } from '#common/console/records.ts'
import { Figure } from '#ui/console/shared/figures.tsx'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { OutreachMediaPreview } from './outreach-media-preview.tsx'

/**
 * Used both as the list's page size and as the request's limit. The two must agree, or the offsets
 * would skip or repeat rows.
 */
const PAGE = 10

/** A condition as it is read. */
function conditionText({ field, op, value }: MassCondition, tags: OutreachDetail['tags']): string {
  // Puts a single value into words, with the most specific cases first. `true` becomes 是; a number
  // under 'created_at' becomes a date; anything else is looked up as a tag id and, if no tag has
  // it, shown as it is.
  const said = (each: unknown): string => {
    if (typeof each === 'boolean') return each ? '是' : '否'
    if (field === 'created_at') return formatLocalDateTime(Number(each))
    return tags.find(({ id }) => id === each)?.name ?? String(each)
  }
  // Ranges and tag lists are arrays, and each entry is worded separately: a 'created_at' range of
  // [0, 86400] gives two dates joined by 、.
  const values = Array.isArray(value) ? value.map(said).join('、') : said(value)
  return `${MASS_CONDITION_FIELDS[field] ?? field} ${MASS_CONDITION_OPERATORS[op] ?? op} ${values}`
}

export function TaskDetail({ detail }: { detail: OutreachDetail }) {
  const { record, channels, customers, tags, media, card } = detail
  // The defaults let a record without results or conditions render. A count of 0 still shows as 0,
  // because only null and undefined turn into a dash.
  const { operation = {}, selection, condition_mode, conditions = [], text } = record.data
  return (
    <>
      <p>{OUTREACH_STATUS_LABELS[record.status] ?? record.status}</p>
      <div className="task-figures">
        <Figure label="总人数" value={operation.total_count ?? '—'} />
        <Figure label="已发送" value={operation.sent_count ?? '—'} />
        <Figure label="失败" value={operation.failed_count ?? '—'} />
      </div>
      <h3>基本设置</h3>
      <dl className="facts">
        <dt>任务名称</dt>
        <dd>{record.name}</dd>
      </dl>
      <h3>筛选用户</h3>
      <dl className="facts">
        <dt>选择账号</dt>
        <dd>{names(channels)}</dd>
        {selection === 'specific' ? (
          <>
            <dt>指定用户</dt>
            <dd>{names(customers)}</dd>
          </>
        ) : (
          <>
            <dt>{`筛选条件：满足${condition_mode === 'any' ? '任意' : '全部'}以下条件`}</dt>
            <dd>
              {conditions.length === 0 && '—'}
              {conditions.map((condition, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may be alike, and one is its place
                <p key={place}>{conditionText(condition, tags)}</p>
              ))}
            </dd>
          </>
        )}
      </dl>
      <h3>发送内容</h3>
      {text && <p className="sent">{text}</p>}
      {media.length > 0 && (
        <div className="media-grid">
          {media.map(({ id }) => (
            <OutreachMediaPreview key={id} id={id} />
          ))}
        </div>
      )}
      {card && (
        <p>
          {card.name}
          {!card.available && '（已失效）'}
        </p>
      )}
      <h3>失败明细</h3>
      <Failures id={record.id} />
    </>
  )
}

/**
 * Joining an empty list gives an empty string, which `||` turns into the dash.
 */
const names = (items: readonly { name: string }[]) => items.map(({ name }) => name).join('、') || '—'

/**
 * The rows from the server are given an `id` here, composed in `read` below.
 */
type Failed = OutreachFailurePage['items'][number] & { id: string }
const columns: Column<Failed>[] = [
  { title: '目标用户', cell: ({ name }) => name },
  { title: '发送方', cell: ({ channel }) => channel },
  { title: '失败原因', cell: ({ reason }) => reason },
]

/** Whom a task didn't reach, as far as the channel tells. */
function Failures({ id }: { id: string }) {
  const list = usePagedList<Failed, RecordPage<Failed> & { trouble: string }>({
    key: ['outreach-failures', id],
    size: PAGE,
    // Turns the server's answer into the page shape that the list expects, and adds `trouble` for
    // the cases in which there are no failures to list.
    async read(offset) {
      const { configured, total, items } = await customerRequest(
        'GET',
        `/outreach/${id}/failures?offset=${offset}&limit=${PAGE}`,
      )
      // A missing configuration is checked before a null total, so it wins if both apply. A null
      // total means that nothing was reported, which differs from 0: that leaves `trouble` empty
      // and shows an empty table. The id joins customer and channel, since one customer may fail
      // on two channels: 'c1 A' and 'c1 B' remain separate rows.
      return {
        trouble: !configured ? '失败明细服务尚未配置' : total === null ? '暂无渠道失败明细回执' : '',
        total: total ?? 0,
        items: items.map(item => ({ ...item, id: `${item.customer_id} ${item.channel}` })),
      }
    },
  })
  // The notice replaces the table, so that absent data isn't mistaken for a task without failures.
  if (list.answer?.trouble) return <p className="quiet">{list.answer.trouble}</p>
  return (
    <>
      <RecordTable label="失败明细" list={list} columns={columns} empty="暂无数据" loadingText="加载中…" />
      {list.answer && <ListFoot {...list} />}
    </>
  )
}
