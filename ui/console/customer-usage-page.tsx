/*
 * Shows usage as a trend chart and a detail table, each with its own period, along with a feature
 * switch and the export of the details. Both periods are read through `useUsage`; the trend's
 * answer also carries the features and decides whether the page can be shown at all. Changes go to
 * the server first and are followed by a refresh, so the page shows what was read back. An export
 * whose outcome is unclear blocks a change of the detail period until it has been queried.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { Suspense, useState } from 'react'
import { usageRange, usageSeries } from '#common/console/figures.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { Chart } from '#ui/kit/charts/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Checkbox, FailedFace, LoadingFace, PageHead, Segments } from '#ui/kit/parts/index.ts'
import { UsageExports } from './shared/export-list.tsx'
import { Figure, Legend, numberText, toggled } from './shared/figures.tsx'
import { RecordTable } from './shared/lists/record-table.tsx'
import { listStateOf } from './shared/lists/use-paged-list.ts'
import { consoleKey, useConsoleRefreshOf } from './shared/requests/catalog.ts'
import { customerRequest } from './shared/requests/request.ts'
import { usePendingRequest } from './shared/requests/use-pending-request.ts'

type Span = ReturnType<typeof usageRange>

/**
 * The range is part of the key, so each period is cached on its own, and the trend and the details
 * share one query when their ranges are equal. `keepsLast` is for the trend: without it, choosing
 * another period would leave `trend.data` empty and replace the whole page with the loading face.
 * The details go without it, so the table doesn't show rows of the previous period under the new
 * one.
 */
const useUsage = (range: Span, keepsLast = false) =>
  useQuery({
    queryKey: consoleKey('usage', range),
    queryFn: () => customerRequest('GET', `/usage?start=${range.start}&end=${range.end}`),
    retry: false,
    // Keeps the old data while another period is loading.
    placeholderData: keepsLast ? previous => previous : undefined,
  })

/**
 * Shared by the legend, the chart and the totals, so a key has the same label in all three.
 */
const series = usageSeries.map(([key, label, color]) => ({ key, label, color }))

export function CustomerUsagePage({ back }: { back(): void }) {
  const [trendDays, setTrendDays] = useState<'7' | '30'>('7')
  const [detailDays, setDetailDays] = useState<'1' | '7' | '30'>('1')
  // Keys of the series that are hidden in the chart. The totals below still show them.
  const [hidden, setHidden] = useState<string[]>([])
  const [listing, setListing] = useState(false)
  const [switching, setSwitching] = useState(false)
  const refresh = useConsoleRefreshOf()
  const trend = useUsage(usageRange(Number(trendDays)), true)
  // Both the period of the table and the body of an export, so the export covers what is selected
  // there.
  const detailRange = usageRange(Number(detailDays))
  const details = useUsage(detailRange)
  const order = usePendingRequest({
    rule: 'standard',
    send: (body: Span, key) => customerRequest('POST', '/usage/exports', body, key),
  })
  // One flag for both actions: switching the feature blocks the export, and a running export
  // blocks the switch.
  const busy = switching || order.busy

  // The switch isn't moved ahead of the answer. It shows `features` from the trend query, so after
  // a refused change it stands where the server has it.
  async function setPictures(image_understanding: boolean) {
    // The version that was last read goes along as the expected one, so the change refers to the
    // state that the user saw.
    const { version = 0 } = trend.data?.features ?? {}
    setSwitching(true)
    try {
      await customerRequest('PUT', '/usage/features', { image_understanding, expected_version: version })
    } catch (error) {
      toast.error(cleanBridgeError(error, '设置暂时无法保存'))
    }
    // Runs after a failure as well, so that the next attempt can start from the current value and
    // version. `switching` is held until this has finished, which keeps the switch disabled
    // meanwhile.
    await refresh('usage')
    setSwitching(false)
  }
  async function makeExport() {
    // After an unclear outcome the button asks about the earlier request instead of sending
    // another, which could create the export twice.
    const outcome = await (order.unclear ? order.query() : order.send(detailRange))
    // An unclear outcome also changes the button's label and shows a status line, as
    // `order.unclear` drives both.
    if (outcome.state === 'refused' || outcome.state === 'unclear') return void toast.error(outcome.message)
    if (outcome.state !== 'done') return
    toast.success('导出任务已创建', { action: { label: '查看导出列表', run: () => setListing(true) } })
    await refresh('usage-exports')
  }

  // The heading with a back button, shared by the export list, the loading and failure states and
  // the page itself; `go` is what differs.
  const head = (name: string, title: string, go: () => void) => (
    <PageHead
      lead={
        <Button variant="ghost" onClick={go}>
          <ArrowLeft className="icon" />
          {name}
        </Button>
      }
      title={title}
    />
  )
  // Comes after all the hooks, because React needs them to run in the same order in every
  // rendering. The list replaces the page within the same component, so the chosen periods and
  // hidden series are still there on return.
  if (listing) {
    return (
      <div className="console-figures">
        {head('用量', '导出任务', () => setListing(false))}
        <UsageExports busy={busy} />
      </div>
    )
  }
  // The error matters only while there is no data; if a later refresh fails, the page stays with
  // the data it has.
  if (!trend.data) {
    return (
      <div className="console-figures">
        {head('首页', '用量', back)}
        {trend.error ? (
          <FailedFace title="暂时无法读取用量" text={trend.error.message} onRetry={() => void trend.refetch()} />
        ) : (
          <LoadingFace label="正在加载…" />
        )}
      </div>
    )
  }
  const { features } = trend.data
  // The table rows get an id made of resource and date, which relies on the answer having one row
  // for each such pair. While the details are loading there are no rows, and `listStateOf`
  // receives the query along with them.
  const rows = (details.data?.details ?? []).map(row => ({ ...row, id: `${row.resource} ${row.date}` }))
  return (
    <div className="console-figures">
      {head('首页', '用量', back)}
      <section className="part" aria-label="功能">
        <Checkbox
          role="switch"
          checked={features.image_understanding}
          disabled={busy || !features.can_edit}
          onChange={setPictures}
          label={
            <span>
              <b>图片理解</b>
              <small className="quiet"> 开启后，可识别顾客发送的图片并辅助回复。</small>
            </span>
          }
        />
        <Checkbox
          role="switch"
          checked={false}
          disabled
          onChange={() => {}}
          label={
            <span>
              <b>视频理解</b>
              <small className="quiet"> 开启后，可理解顾客发送的视频并辅助回复。</small>
            </span>
          }
        />
      </section>

      <section className="part" aria-label="趋势">
        <header>
          <h2>趋势</h2>
          <Segments<'7' | '30'>
            label="趋势日期"
            value={trendDays}
            options={[
              { value: '7', label: '近7天' },
              { value: '30', label: '近30天' },
            ]}
            onChange={setTrendDays}
          />
          <Legend series={series} hidden={hidden} onToggle={key => setHidden(toggled(hidden, key))} />
        </header>
        <Suspense fallback={<div style={{ height: 230 }} />}>
          <Chart
            kind="line"
            label="每天的用量"
            names={trend.data.trend.map(({ date }) => date)}
            series={series
              .filter(({ key }) => !hidden.includes(key))
              .map(({ key, ...line }) => ({ ...line, values: trend.data.trend.map(row => row[key] || 0) }))}
          />
        </Suspense>
      </section>

      <section className="part" aria-label="明细">
        <header>
          <h2>明细</h2>
          <Segments<'1' | '7' | '30'>
            label="明细日期"
            value={detailDays}
            options={(['1', '7', '30'] as const).map(value => ({
              value,
              label: value === '1' ? '今天' : `近${value}天`,
              disabled: order.unclear,
            }))}
            onChange={setDetailDays}
          />
          <div className="beside push">
            <Button variant="ghost" size="sm" onClick={() => setListing(true)}>
              导出任务
            </Button>
            <Button variant="outline" size="sm" disabled={busy || !details.data} onClick={makeExport}>
              {order.unclear ? '查询原导出请求' : '导出'}
            </Button>
          </div>
        </header>
        {order.unclear && <p role="status">导出结果待确认，请查询原请求。</p>}
        <RecordTable
          label="用量明细"
          list={listStateOf(details, rows)}
          columns={[
            { title: '资源', cell: ({ name }) => name },
            { title: '明细', cell: ({ quantity }) => numberText(quantity) },
            { title: '时间', cell: ({ date }) => date },
          ]}
          empty="暂无用量"
        />
        <h3>总消耗</h3>
        <div className="figures">
          {series.map(({ key, label }) => (
            <Figure key={key} label={label} value={numberText(details.data?.totals[key])} />
          ))}
        </div>
      </section>
    </div>
  )
}
