/*
 * Lists the webhook calls of a range of days, shows what was sent and answered, and lets the user
 * repeat calls that the server marks as repeatable. The filter exists twice: the typed one follows
 * the inputs, and the applied one determines the list. A search turns the first into the second,
 * and the days become Unix seconds just before the request. Repeating a call runs under a mutex
 * and reloads the list afterwards, whatever the outcome.
 */
import { ArrowLeft } from 'lucide-react'
import { useState } from 'react'
import type { WebhookLogPage as LogPage, WebhookPushLog } from '#common/channels/open-platform/records.ts'
import {
  eventLabel,
  type PushLogStatus,
  pushLogLabel,
  pushLogStatuses,
} from '#common/channels/open-platform/vocabulary.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  type Column,
  FilterButtons,
  MoreFoot,
  RecordTable,
  withFurtherFailure,
} from '#ui/console/shared/lists/record-table.tsx'
import { useFilter, useGrowingList } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { customerRequest, queryOf } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  Input,
  NativeSelect,
  PageHead,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** Dates as in date inputs, in the local time zone. */
type LogFilter = { start: string; end: string; status: PushLogStatus | '' }

/**
 * The Swedish format is year, month and day with hyphens, just as a date input needs it. It
 * follows the local time zone, whereas toISOString would give the day in UTC: at one in the
 * morning in UTC+8 that is still the day before.
 */
export const today = (): string => new Intl.DateTimeFormat('sv-SE').format(new Date())

/**
 * A function and not a constant, so that a reset after midnight gives the new day.
 */
const wholeToday = (): LogFilter => ({ start: today(), end: today(), status: '' })

/**
 * A cleared date input yields an empty string. Filled ones can be compared as text, since year,
 * month and day stand in this order with leading zeros. Start and end may be the same day.
 */
const isSearchable = ({ start, end }: LogFilter): boolean => start !== '' && end !== '' && end >= start

/** The range from the start of the first day to the end of the last, in Unix seconds. */
function secondsOf({ start, end }: LogFilter): { start: number; end: number } {
  // A date with a time but no zone is read as local time, which matches the days in the inputs.
  const at = (day: string, time: string) => Math.floor(new Date(`${day}T${time}`).getTime() / 1000)
  // The last second still belongs to the range. A single day without a clock change thus runs from
  // its start to 86399 seconds later.
  return { start: at(start, '00:00:00'), end: at(end, '23:59:59') }
}

/**
 * Serves both as the limit in the request and as the page size of the list. The two must agree.
 */
const PAGE = 100

/** The log of webhook calls with their responses. */
export function WebhookLogPage({ onBack }: { onBack(): void }) {
  const { typed, applied, type, apply } = useFilter<LogFilter>(wholeToday())
  // The value is wrapped in an object, so that an empty body or response can be looked at too:
  // null here means that the dialog is closed.
  const [content, setContent] = useState<{ title: string; value: unknown } | null>(null)
  // Keeps the title and the text in the dialog while it closes.
  const shown = useLastShown(content)
  const { busy, alone } = useAlone()
  const list = useGrowingList<WebhookPushLog, LogPage>({
    key: ['webhook-logs', applied],
    // The applied filter is also part of the key, so that lists of different filters don't mix.
    read: offset =>
      customerRequest(
        'GET',
        `/webhooks/logs${queryOf({ ...secondsOf(applied), limit: PAGE, offset, status: applied.status })}`,
      ),
    size: PAGE,
  })
  // Searching again with an unchanged filter should fetch new entries, but the key stays the same
  // then. The list is therefore reloaded explicitly.
  function search(filter: LogFilter) {
    apply(filter)
    // A changed filter loads a new list by itself.
    if (deepEqual(filter, applied)) list.retry()
  }
  // Queues the call again. While this runs, busy disables the button in every row.
  const retry = ({ id }: WebhookPushLog) =>
    alone(async () => {
      try {
        await customerRequest('POST', `/webhooks/logs/${id}/retry`)
        toast.success('已加入重试队列')
      } catch (error) {
        // The error ends here as a message, so that the reload below is reached in both cases.
        toast.error(cleanBridgeError(error, '重试失败'))
      }
      // After a failure, too: a colleague may have retried it already.
      list.retry()
    })

  const look = (title: string, value: unknown) => (
    <Button variant="ghost" size="sm" onClick={() => setContent({ title, value })}>
      查看
    </Button>
  )
  const columns: Column<WebhookPushLog>[] = [
    { title: '时间', className: 'state time', cell: ({ created_at }) => formatLocalDateTime(created_at) },
    { title: '名称', className: 'words', cell: ({ name }) => <span title={name}>{name}</span> },
    { title: '订阅事件', cell: ({ event_type }) => eventLabel(event_type) },
    { title: '推送内容', cell: ({ body }) => look('推送内容', body) },
    { title: '推送结果', className: 'state', cell: ({ status }) => pushLogLabel(status) },
    { title: '返回内容', cell: ({ result }) => look('返回内容', result) },
    {
      title: '操作',
      className: 'at-hand',
      // The server decides which calls may be repeated. The other rows have no button.
      cell: entry =>
        entry.can_retry && (
          <Button variant="ghost" size="sm" disabled={busy} onClick={() => void retry(entry)}>
            重试
          </Button>
        ),
    },
  ]

  return (
    <section className="open-platform stack" aria-label="日志">
      <PageHead
        title="日志"
        lead={
          <Button variant="ghost" onClick={onBack}>
            <ArrowLeft className="icon" />
            Webhooks
          </Button>
        }
      />
      <search className="beside filters">
        <span className="quiet">时间范围</span>
        <Input
          type="date"
          aria-label="开始日期"
          value={typed.start}
          onChange={event => type({ start: event.target.value })}
        />
        <Input
          type="date"
          aria-label="结束日期"
          value={typed.end}
          onChange={event => type({ end: event.target.value })}
        />
        <NativeSelect
          aria-label="状态"
          value={typed.status}
          onChange={event => type({ status: event.target.value as LogFilter['status'] })}
        >
          <Options first="请选择状态" options={pushLogStatuses} />
        </NativeSelect>
        <FilterButtons
          onReset={() => search(wholeToday())}
          onSearch={() => search(typed)}
          disabled={!isSearchable(typed)}
        />
      </search>
      <RecordTable
        label="推送日志"
        list={withFurtherFailure(list)}
        columns={columns}
        empty="暂无数据"
        loadingText="加载中..."
      />
      <MoreFoot list={list} />
      <Dialog open={content !== null} onOpenChange={next => !next && setContent(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>{shown?.title}</DialogTitle>
          <pre className="pushed scrolls">{JSON.stringify(shown?.value, null, 2)}</pre>
        </DialogContent>
      </Dialog>
    </section>
  )
}
