/*
 * Shows one outreach record in a dialog: a plan as its audience, trigger and message preview, a
 * task as its figures, recipients, content and failures. The dialog takes a row from the caller
 * but uses it only for the title and the id; Detail fetches the full record by that id and hands
 * the answer to the plan or the task view. The failures of a task are a separate paged request, so
 * they load and fail apart from the rest. The media preview is exported because the uploader shows
 * stored media the same way.
 */
import { useQuery } from '@tanstack/react-query'
import {
  MASS_CONDITION_FIELDS,
  MASS_CONDITION_OPERATORS,
  type MassCondition,
  OUTREACH_STATUS_LABELS,
  type OutreachDetail,
  type OutreachFailurePage,
  type OutreachKind,
  type OutreachRecord,
  reachAudienceLabel,
  reachTriggerLabel,
} from '#common/channels/outreach.ts'
import type { RecordPage } from '#common/console/records.ts'
import { Figure } from '#ui/console/shared/figures.tsx'
import { AssetImage } from '#ui/console/shared/files/asset-image.tsx'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogTitle,
  FailedFace,
  LoadingFace,
  useLastShown,
} from '#ui/kit/parts/index.ts'

type OutreachDetailDialogProps = { kind: OutreachKind; row: OutreachRecord | null; onClose(): void }

/** The details and results of a plan or a task. */
export function OutreachDetailDialog({ kind, row, onClose }: OutreachDetailDialogProps) {
  // The open state follows row, while the content follows shown, so the title and details don't
  // depend on row, which is null when the dialog is closed. Before the first row there may be
  // nothing to show, hence the checks on shown below.
  const shown = useLastShown(row)
  const isTask = kind === 'mass_send'
  return (
    <Dialog open={row !== null} onOpenChange={next => !next && onClose()}>
      <DialogContent className="outreach-detail" aria-describedby={undefined}>
        <DialogTitle>{isTask ? shown?.name : '计划详情'}</DialogTitle>
        {shown && <Detail key={shown.id} id={shown.id} isTask={isTask} />}
      </DialogContent>
    </Dialog>
  )
}

function Detail({ id, isTask }: { id: string; isTask: boolean }) {
  // The id is part of the query key, and the dialog also keys this component by id, so another
  // record gets its own request and state. With retry off, a failure appears at once and the user
  // decides whether to repeat the request.
  const { data, error, refetch } = useQuery({
    queryKey: consoleKey('outreach-detail', id),
    queryFn: () => customerRequest('GET', `/outreach/${id}/detail`),
    retry: false,
  })
  // Data is checked before the error, so details that have loaded once stay visible when a later
  // refetch fails.
  if (!data) {
    if (!error) return <LoadingFace label="加载中…" />
    return <FailedFace title="详情没有加载出来" text={error.message} onRetry={() => void refetch()} />
  }
  return (
    // Focusable, so that the keyboard can scroll it.
    <DialogBody className="stack" tabIndex={0}>
      {isTask ? <TaskDetail detail={data} /> : <PlanDetail detail={data} />}
    </DialogBody>
  )
}

function PlanDetail({ detail: { record, card } }: { detail: OutreachDetail }) {
  // A plan stored without these fields reads as a short video plan for the intent crowd, which is
  // also what a new plan starts with in the plan dialog.
  const { plan_type = 'short_video', crowd_type = 'intent', content } = record.data
  const reach = { plan_type, crowd_type }
  return (
    <>
      <dl className="facts">
        <dt>计划名称</dt>
        <dd>{record.name}</dd>
        <dt>发送人群</dt>
        <dd>{reachAudienceLabel(reach)}</dd>
        <dt>触发事件</dt>
        <dd>{reachTriggerLabel(reach)}</dd>
      </dl>
      <h3>消息预览</h3>
      <div className="phone-frame">
        <small>9:41</small>
        <p className="bubble">{content}</p>
        {card && (
          <div className="bubble">
            <b>{card.name}</b>
            {card.description && <p className="small">{card.description}</p>}
            {!card.available && <small className="trouble">已失效</small>}
          </div>
        )}
      </div>
    </>
  )
}

/**
 * Serves as the list's page size and as the request's limit. The two must agree, or the offsets
 * would skip or repeat failures.
 */
const PAGE = 10

/** A condition as text. */
function conditionText({ field, op, value }: MassCondition, tags: OutreachDetail['tags']): string {
  // Turns one value into words. The order matters: booleans and times are settled first, and what
  // remains is looked up as a tag id. For the value ['a', 'b'] with a tag 'a' named VIP and no tag
  // 'b', the result is "VIP、b", so a tag that isn't in the answer still shows as its id.
  const said = (each: unknown): string => {
    if (typeof each === 'boolean') return each ? '是' : '否'
    if (field === 'created_at') return formatLocalDateTime(Number(each))
    return tags.find(({ id }) => id === each)?.name ?? String(each)
  }
  const values = Array.isArray(value) ? value.map(said).join('、') : said(value)
  return `${MASS_CONDITION_FIELDS[field] ?? field} ${MASS_CONDITION_OPERATORS[op] ?? op} ${values}`
}

function TaskDetail({ detail }: { detail: OutreachDetail }) {
  const { record, channels, customers, tags, media, card } = detail
  // A task may lack its operation or conditions, so both have empty defaults. The figures then
  // show a dash, while a count of 0 still shows as 0, because ?? replaces only null and undefined.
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
 * An empty list joins to an empty string, which is falsy and so becomes the dash.
 */
const names = (items: readonly { name: string }[]) => items.map(({ name }) => name).join('、') || '—'

/**
 * The answer's items get an id here that the table can tell rows apart by.
 */
type Failed = OutreachFailurePage['items'][number] & { id: string }
const columns: Column<Failed>[] = [
  { title: '目标用户', cell: ({ name }) => name },
  { title: '发送方', cell: ({ channel }) => channel },
  { title: '失败原因', cell: ({ reason }) => reason },
]

/** The recipients that a task didn't reach, as far as the channel reports them. */
function Failures({ id }: { id: string }) {
  const list = usePagedList<Failed, RecordPage<Failed> & { trouble: string }>({
    key: ['outreach-failures', id],
    size: PAGE,
    async read(offset) {
      const { configured, total, items } = await customerRequest(
        'GET',
        `/outreach/${id}/failures?offset=${offset}&limit=${PAGE}`,
      )
      // Two cases have no list to show: the service isn't configured, or the total is null. They
      // become a text in trouble, and the null total becomes 0 to keep it a number. A total of 0
      // is no trouble and leads to the empty table. The row id joins customer and channel, so one
      // customer who failed on two channels gives two distinct rows.
      return {
        trouble: !configured ? '失败明细服务尚未配置' : total === null ? '暂无渠道失败明细回执' : '',
        total: total ?? 0,
        items: items.map(item => ({ ...item, id: `${item.customer_id} ${item.channel}` })),
      }
    },
  })
  // The text replaces the table and its footer. Before the first answer there is no trouble yet,
  // so the table is rendered and can show its loading text or an error.
  if (list.answer?.trouble) return <p className="quiet">{list.answer.trouble}</p>
  return (
    <>
      <RecordTable label="失败明细" list={list} columns={columns} empty="暂无数据" loadingText="加载中…" />
      {list.answer && <ListFoot {...list} />}
    </>
  )
}

/** A picture or video of a task. */
export const OutreachMediaPreview = ({ id }: { id: string }) => (
  <AssetImage
    queryKey={consoleKey('outreach-media', id)}
    path={`/outreach/media/${id}`}
    loading="加载素材…"
    captioned
  />
)
