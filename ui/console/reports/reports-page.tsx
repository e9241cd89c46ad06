/*
 * Runs the reports page: filters, query, export and the switch between overview and details. The
 * filter fields change an edited choice, which has no effect on the figures until a search copies
 * it to the applied one. The request is derived from the applied choice and is part of the query
 * key, so applying a different choice fetches by itself. Exporting runs a search first, so that
 * the saved file matches the fields.
 */
import './calendar.css'
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, CalendarDays, ChevronDown } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { buildReportRange } from '#common/console/figures.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  Failure,
  LoadingFace,
  PageHead,
  Popover,
  PopoverContent,
  PopoverTrigger,
} from '#ui/kit/parts/index.ts'
import { toggled } from '../shared/figures.tsx'
import { FilterButtons } from '../shared/lists/record-table.tsx'
import { consoleKey } from '../shared/requests/catalog.ts'
import { saveReportAs } from '../shared/requests/desktop.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { DetailedReport, Overview } from './report-parts.tsx'
import { type DateRange, dateText, lastDaysRange, pickDay } from './rules.ts'

/**
 * An empty sources list stands for all accounts, as the first checkbox in Sources shows.
 */
type Choice = { range: ReturnType<typeof lastDaysRange>; sources: string[] }

/**
 * A function, so that each reset counts the default days back from the current date.
 */
const usual = (): Choice => ({ range: lastDaysRange(), sources: [] })
const requestOf = ({ range, sources }: Choice) => buildReportRange(range.from, range.to, sources)

export function ReportsPage() {
  // The fields write here; the report doesn't follow until search or reset sets applied.
  const [edited, setEdited] = useState(usual)
  const [applied, setApplied] = useState(edited)
  const [detail, setDetail] = useState(false)
  const [exporting, setExporting] = useState(false)
  const resources = useQuery({
    queryKey: consoleKey('report-resources'),
    queryFn: () => customerRequest('GET', '/reports/resources'),
  })
  const request = requestOf(applied)
  // While a new key loads, placeholderData keeps the previous report in report.data, so the page
  // doesn't fall back to having no data at all.
  const report = useQuery({
    queryKey: consoleKey('reports', request),
    queryFn: () => customerRequest('POST', '/reports', request),
    placeholderData: previous => previous,
  })
  // A placeholder belongs to the earlier filters, so it counts as loading and its figures are
  // hidden behind dashes. A refetch under the same key doesn't count, and the figures stay
  // visible.
  const loading = report.isPending || report.isPlaceholderData

  /** Applies what the fields show; null if that is invalid. */
  function search(): Choice | null {
    // Dates compare by their time, so equal ends pass and give a range of one day.
    if (edited.range.from > edited.range.to) {
      toast.error('日期范围无效')
      return null
    }
    const next = { ...edited, sources: [...edited.sources] }
    setApplied(next)
    // An unchanged choice leaves the query key as it was, and nothing would be fetched, so a
    // repeated search has to refetch explicitly. JSON turns dates into text, so different Date
    // objects for the same time compare equal. The order of the sources counts as a difference.
    if (JSON.stringify(next) === JSON.stringify(applied)) void report.refetch()
    return next
  }
  // Sets both choices at once, so the defaults apply without a press on search. Unlike search, it
  // doesn't force a refetch when they were applied already.
  function reset() {
    const next = usual()
    setEdited(next)
    setApplied(next)
  }
  async function save() {
    // The returned choice is used because applied still holds the old value in this call;
    // setApplied shows only in the next render.
    const shown = search()
    if (!shown) return
    setExporting(true)
    try {
      // The detail flag passes on which of the two views is open. A cancelled save ends without
      // any notice.
      const { canceled } = await saveReportAs(requestOf(shown), detail)
      if (!canceled) toast.success('导出成功')
    } catch (error) {
      toast.error(cleanBridgeError(error, '导出失败'))
    }
    // Reached after success, cancelling and failure alike, since the catch block doesn't throw
    // again.
    setExporting(false)
  }

  return (
    <div className="console-figures">
      <PageHead
        lead={
          detail && (
            <Button variant="ghost" size="icon" aria-label="返回报表概览" onClick={() => setDetail(false)}>
              <ArrowLeft className="icon" />
            </Button>
          )
        }
        title={detail ? '数据报表 / 详细报告' : '数据报表'}
        actions={
          <Button
            variant="outline"
            busy={exporting}
            // Not while an event of the cloud refreshes the figures: the button would lose the focus, or a press.
            disabled={!exporting && (!report.data || report.isPlaceholderData)}
            onClick={save}
          >
            {exporting ? '导出中…' : '数据导出'}
          </Button>
        }
      />
      <search className="beside filters">
        <RangePicker value={edited.range} onChange={range => setEdited({ ...edited, range })} />
        <Sources
          items={resources.data?.items ?? []}
          trouble={resources.data ? undefined : resources.error?.message}
          value={edited.sources}
          onChange={sources => setEdited({ ...edited, sources })}
        />
        <FilterButtons onReset={reset} onSearch={search} />
      </search>
      {report.error && (
        <Failure
          title={report.error.message}
          action={
            <Button variant="secondary" size="sm" busy={report.isFetching} onClick={() => void report.refetch()}>
              重试
            </Button>
          }
        />
      )}
      {detail ? (
        <DetailedReport data={report.data} loading={loading} />
      ) : (
        <Overview data={report.data} loading={loading} onDetail={() => setDetail(true)} />
      )}
    </div>
  )
}

/** The most accounts that the cloud accepts for a report. */
const MOST_SOURCES = 100

type SourcesProps = {
  items: readonly { id: string; name: string }[]
  /** Why the accounts couldn't be loaded. */
  trouble: string | undefined
  /**
   * Ids of the chosen accounts; the parent owns the list and gets a new one through onChange.
   */
  value: string[]
  onChange(ids: string[]): void
}

/**
 * The first checkbox is ticked while no account is chosen, and ticking it clears the list. The
 * empty note shows the load error if there is one, otherwise that no accounts exist.
 */
const Sources = ({ items, trouble, value, onChange }: SourcesProps) => (
  <Popover>
    <PopoverTrigger type="button" className="input select-trigger">
      <span>
        <span className="quiet">来源账号</span> {value.length > 0 ? `${value.length} 个账号` : '请选择来源账号'}
      </span>
      <ChevronDown className="icon" />
    </PopoverTrigger>
    <PopoverContent align="start" aria-label="来源账号" className="scrolls">
      <Checkbox label="全部账号" checked={value.length === 0} onChange={() => onChange([])} />
      {items.map(({ id, name }) => (
        <Checkbox
          key={id}
          label={name}
          checked={value.includes(id)}
          onChange={() => {
            const next = toggled(value, id)
            // The limit is checked on the list as it would become. With 100 accounts chosen, one
            // more gives 101 and is refused with a notice, and value stays as it was.
            if (next.length > MOST_SOURCES) return void toast.error(`最多选择${MOST_SOURCES}个来源账号`)
            onChange(next)
          }}
        />
      ))}
      {items.length === 0 && <p className="quiet">{trouble ?? '暂无已授权来源账号'}</p>}
    </PopoverContent>
  </Popover>
)

/**
 * Wrapped because lazy needs a default export; the calendar's code loads when the popover content
 * first renders.
 */
const Calendar = lazy(async () => ({ default: (await import('./calendar.tsx')).RangeCalendar }))

/**
 * Each range is computed at the click, so a page left open past midnight still counts from the
 * right day.
 */
const presets = [
  ['昨天', () => lastDaysRange(1, 1)],
  ['过去7天', () => lastDaysRange(7)],
  ['过去14天', () => lastDaysRange(14)],
  ['过去一个月', () => lastDaysRange(30)],
] as const

/**
 * The first calendar click is kept in begun and shown as a range of one day; the second completes
 * the range, reports it and closes the popover. A preset does the last two steps directly.
 */
export function RangePicker({ value, onChange }: { value: DateRange; onChange(range: DateRange): void }) {
  const [open, setOpen] = useState(false)
  const [begun, setBegun] = useState<Date | null>(null)
  function choose(range: DateRange) {
    onChange(range)
    setOpen(false)
  }
  function press(day: Date) {
    const next = pickDay(begun, day)
    setBegun(next.begun)
    if (next.range) choose(next.range)
  }
  return (
    <Popover
      open={open}
      onOpenChange={next => {
        // Drops a half-made range whenever the popover opens or is dismissed. The opening case
        // matters after a preset, since choose leaves begun untouched.
        setBegun(null)
        setOpen(next)
      }}
    >
      <PopoverTrigger type="button" className="input select-trigger">
        <span>
          <span className="quiet">日期范围</span> {dateText(value.from)} - {dateText(value.to)}
        </span>
        <CalendarDays className="icon" />
      </PopoverTrigger>
      <PopoverContent align="start" aria-label="日期范围" className="days">
        <div className="beside">
          {presets.map(([label, range]) => (
            <Button key={label} variant="ghost" size="sm" onClick={() => choose(range())}>
              {label}
            </Button>
          ))}
        </div>
        <Suspense fallback={<LoadingFace />}>
          <Calendar value={begun ? { from: begun, to: begun } : value} start={value.from} onPress={press} />
        </Suspense>
      </PopoverContent>
    </Popover>
  )
}
