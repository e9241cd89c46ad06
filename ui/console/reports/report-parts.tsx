/*
 * Renders the body of a report in two forms: an overview with channel and staff figures, and a
 * detailed one that splits figures by reception mode. Both take the same report data, which may be
 * undefined, and a loading flag that turns most figures into dashes. Report objects are first
 * flattened into plain records of metric to number, which the cards then format and compare with
 * the previous period. Daily trends become rows of numbers for line charts, whose hidden lines are
 * state of each chart.
 */
import { type ReactNode, Suspense, useState } from 'react'
import type { ConversationFigures, ReportData, ReportMetric, ReportMode } from '#common/console/figures.ts'
import { Chart, chartColors } from '#ui/kit/charts/index.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { Figure, Legend, toggled } from '../shared/figures.tsx'
import {
  CONVERSATION_METRICS,
  CUSTOMER_METRICS,
  EFFICIENCY_METRICS,
  formatReportValue,
  isInSeconds,
  periodChange,
  RECEPTION_MODES,
} from './rules.ts'

type PartProps = { title: string; action?: ReactNode; children: ReactNode }

const Part = ({ title, action, children }: PartProps) => (
  <section className="part" aria-label={title}>
    <header>
      <h2>{title}</h2>
      {action}
    </header>
    {children}
  </section>
)

/**
 * Figures of one period by metric key. A missing key reads as undefined, which formatReportValue
 * shows as 0.
 */
type Period = Partial<Record<string, number>>
type CardsProps = {
  metrics: readonly (readonly [string, string])[]
  current: Period | undefined
  previous: Period | undefined
  loading: boolean
  /**
   * Gives the labelled sub-figures of one card; without it the cards have none.
   */
  partsOf?(key: string): (readonly [string, ReactNode])[]
}

/**
 * One figure per metric, in the order of the list. While loading, both value and change are dashes
 * even if figures are present, because those may belong to an earlier request. Metrics in seconds
 * are marked as better when lower.
 */
const Cards = ({ metrics, current, previous, loading, partsOf }: CardsProps) => (
  <div className="figures">
    {metrics.map(([key, label]) => (
      <Figure
        key={key}
        label={label}
        value={loading ? '—' : formatReportValue(key, current?.[key])}
        change={loading ? '—' : periodChange(current?.[key], previous?.[key])}
        lowerIsBetter={isInSeconds(key)}
        parts={partsOf?.(key)}
      />
    ))}
  </div>
)

/**
 * Keeps the total of each metric and drops the split by mode: { opened_count: { total: 12, manual:
 * 5 } } becomes { opened_count: 12 }. Undefined figures give an empty record.
 */
const totals = (figures: ConversationFigures | undefined): Period =>
  Object.fromEntries(Object.entries(figures ?? {}).map(([metric, modes]) => [metric, modes?.total]))

type ViewProps = { data: ReportData | undefined; loading: boolean }

/**
 * The main values are totals over the modes; with detail each card also lists its value per
 * reception mode, read from the unflattened conv_data.
 */
const ConversationCards = ({ data, loading, detail }: ViewProps & { detail: boolean }) => (
  <Cards
    metrics={CONVERSATION_METRICS}
    current={totals(data?.current.conv_data)}
    previous={totals(data?.previous?.conv_data)}
    loading={loading}
    partsOf={
      detail
        ? key =>
            RECEPTION_MODES.map(([mode, label]) => [
              label,
              loading ? '—' : formatReportValue(key, data?.current.conv_data[key as ReportMetric]?.[mode]),
            ])
        : undefined
    }
  />
)

/**
 * The keys are compared with row.platform, so channels of another platform are in no sum here.
 */
const platforms = [
  ['douyin', '抖音'],
  ['xiaohongshu', '小红书'],
] as const

export function Overview({ data, loading, onDetail }: ViewProps & { onDetail(): void }) {
  // One flat row per day for the charts, with missing totals as 0. The date is spread in last, so
  // no metric key can overwrite it.
  const days = (data?.trend ?? []).map(({ date, conv_data }) => ({
    ...Object.fromEntries(Object.entries(totals(conv_data)).map(([key, value]) => [key, value || 0])),
    date,
  }))
  const channels = data?.channels ?? []
  // Adds one count over the channels of a platform; rows with 3, no value and 4 give 7. Without
  // current data it gives a dash, so that 0 means a real sum of zero.
  const sum = (platform: string, key: 'new_lead_count' | 'opened_count') =>
    loading || !data
      ? '—'
      : channels.filter(row => row.platform === platform).reduce((total, row) => total + (row[key] || 0), 0)
  return (
    <div className="columns">
      <div className="main">
        <Part
          title="对话数据"
          action={
            <Button variant="ghost" size="sm" className="push" onClick={onDetail}>
              详细报告
            </Button>
          }
        >
          <ConversationCards data={data} loading={loading} detail={false} />
        </Part>
        <Part title="趋势">
          <ReportTrendChart
            title="对话数"
            data={days}
            series={[
              ['total_count', '对话总数'],
              ['opened_count', '开口对话'],
              ['resource_count', '留资对话'],
              ['active_count', '活跃对话'],
            ]}
          />
          <ReportTrendChart
            percent
            data={days}
            series={[
              ['opened_rate', '开口率'],
              ['resource_rate', '留资率'],
            ]}
          />
        </Part>
        <Part title="顾客数据">
          <Cards
            metrics={CUSTOMER_METRICS}
            current={data?.current.customer_data}
            previous={data?.previous?.customer_data}
            loading={loading}
          />
        </Part>
        <Part title="对话效率">
          <Cards
            metrics={EFFICIENCY_METRICS}
            current={data?.current.efficiency.total}
            previous={data?.previous?.efficiency?.total}
            loading={loading}
          />
        </Part>
      </div>
      <aside className="beside-main">
        <Part title="对话渠道">
          {data && !loading && channels.length === 0 && <p className="quiet">暂无已授权渠道</p>}
          {(!data || loading || channels.length > 0) &&
            platforms.map(([platform, name]) => (
              <div key={platform}>
                <b>{name}</b>
                <p className="quiet">新增客资数 {sum(platform, 'new_lead_count')}</p>
                <p className="quiet">开口数 {sum(platform, 'opened_count')}</p>
              </div>
            ))}
        </Part>
        <Part title="人工客服">
          <div>
            <p className="quiet">接待对话数 {loading ? '—' : data?.current.conv_data.total_count?.manual || 0}</p>
            <p className="quiet">在线人数 {data?.online_count ?? '—'}</p>
          </div>
        </Part>
      </aside>
    </div>
  )
}

/**
 * The total comes first and therefore takes the first chart colour; the modes follow in the order
 * used by the cards.
 */
const allModes: readonly (readonly [ReportMode, string])[] = [['total', '全部'], ...RECEPTION_MODES]

export function DetailedReport({ data, loading }: ViewProps) {
  // Turns the trend into rows with one column per mode for a single metric. A day whose
  // opened_rate is { total: 40, manual: 55 } becomes a row with total 40, manual 55, 0 for the
  // other modes, and its date.
  const daysOf = (metric: ReportMetric) =>
    (data?.trend ?? []).map(({ date, conv_data }) => ({
      ...Object.fromEntries(allModes.map(([mode]) => [mode, conv_data[metric]?.[mode] || 0])),
      date,
    }))
  // The empty object lets this destructuring work before data arrives; efficiency is then
  // undefined.
  const { efficiency } = data?.current ?? {}
  return (
    <div className="main">
      <Part title="对话数据">
        <ConversationCards data={data} loading={loading} detail />
      </Part>
      <Part title="趋势">
        <ReportTrendChart title="对话开口率" percent data={daysOf('opened_rate')} series={allModes} />
        <ReportTrendChart title="留资率" percent data={daysOf('resource_rate')} series={allModes} />
      </Part>
      <Part title="对话效率">
        <Cards
          metrics={EFFICIENCY_METRICS}
          current={efficiency?.total}
          previous={data?.previous?.efficiency?.total}
          loading={loading}
          partsOf={key =>
            RECEPTION_MODES.map(([mode, label]) => {
              // Typed as Period so that it can be indexed by the plain string key that Cards
              // passes.
              const figures: Period = efficiency?.[mode] ?? {}
              return [label, loading ? '—' : formatReportValue(key, figures[key])]
            })
          }
        />
      </Part>
    </div>
  )
}

/**
 * Each series is a pair of column key and label; the key must match a column of the data rows, or
 * the line is drawn at 0.
 */
type ReportTrendChartProps = {
  data: readonly ({ date: string } & Record<string, number | string>)[]
  series: readonly (readonly [string, string])[]
  title?: string
  percent?: boolean
}

/** A line chart over days, with a legend that hides single lines. */
export function ReportTrendChart({ data, series, title, percent = false }: ReportTrendChartProps) {
  // Holds keys, not positions, so a line stays hidden when new data arrives.
  const [hidden, setHidden] = useState<string[]>([])
  // Colours are given by place before hidden lines are filtered out, so hiding one line doesn't
  // recolour the rest. Once the colours run out they start again from the first, dashed to tell
  // the lines apart.
  const lines = series.map(([key, label], place) => ({
    key,
    label,
    color: chartColors[place % chartColors.length] ?? '--accent',
    dashed: place >= chartColors.length,
  }))
  // The fallback reserves height while the chart loads. slice(5) shortens the day names by five
  // characters: "2025-03-01" would become "03-01". Values that aren't numbers are drawn as 0.
  return (
    <section className="part">
      <header>
        {title && <h3>{title}</h3>}
        <Legend series={lines} hidden={hidden} onToggle={key => setHidden(toggled(hidden, key))} />
      </header>
      <Suspense fallback={<div style={{ height: 230 }} />}>
        <Chart
          kind="line"
          label={title ?? lines.map(({ label }) => label).join('、')}
          names={data.map(({ date }) => date.slice(5))}
          unit={percent ? '%' : ''}
          series={lines
            .filter(({ key }) => !hidden.includes(key))
            .map(({ key, ...line }) => ({ ...line, values: data.map(row => Number(row[key]) || 0) }))}
        />
      </Suspense>
    </section>
  )
}
