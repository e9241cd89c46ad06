/*
 * Draws the charts of the start page and holds the fixed lists that the page goes through. The
 * data comes in as props; the trend and the distribution each keep their own choice of metric, so
 * switching one leaves the other alone. Colours are given by position through one helper, which
 * keeps bars, legends and lists in step. The charts load lazily, and an empty box holds their
 * place meanwhile.
 */
import { Suspense, useState } from 'react'
import type { NamedPlatform } from '#common/console/access.ts'
import type { ConversationFigures, DashboardData, HomeMetric } from '#common/console/figures.ts'
import { Chart, homeColors } from '#ui/kit/charts/index.ts'
import { Segments } from '#ui/kit/parts/index.ts'
import { Legend, numberText, toggled } from '../shared/figures.tsx'

/**
 * Each entry is the field's key, its label and its explanation. The page reads them by position
 * and uses the key for both the current and the previous metrics.
 */
export const HOME_METRICS: readonly (readonly [HomeMetric, string, string])[] = [
  ['ai_conv_cnt', '接待对话', '昨日AI和自动化接待的对话数'],
  ['ai_msg_cnt', '发送消息', '昨日AI和自动化发送的消息条数'],
  ['new_resource_client_cnt', '新增客资', '昨日AI和自动化接待对话中新增的客资数量'],
  ['has_resource_conv_cnt', '留资对话', '昨日AI和自动化接待中留下联系方式的对话数'],
]

/**
 * The order of the connect buttons on the start page. A platform that isn't listed here gets no
 * button there, even if it is among the channels.
 */
export const HOME_PLATFORM_ORDER = [
  'douyin',
  'xiaohongshu',
  'wechat_public',
  'wechat_kf',
  'wechat_mini',
  'wechat_shop',
  'wecom',
  'kuaishou',
  'bilibili',
] as const

/**
 * The names are used as field names, both in a channel's row and in a day's conversation figures,
 * so they must match the data exactly.
 */
type CountedMetric = 'resource_count' | 'opened_count'

/** The sum for each platform, in the order in which the platforms first appear. */
function platformSums(rows: DashboardData['channels'], metric: CountedMetric): { platform: string; sum: number }[] {
  // A map keeps the order of insertion, and adding to a platform again doesn't move it.
  const sums = new Map<string, number>()
  // A platform may have several rows: douyin 3, wecom 2 and douyin 4 give douyin 7 and wecom 2. A
  // missing count adds 0 instead of turning the sum into NaN.
  for (const row of rows ?? []) sums.set(row.platform, (sums.get(row.platform) ?? 0) + (row[metric] || 0))
  // Platforms without any count are dropped, so they take up neither a part of the ring nor a line
  // in the list.
  return [...sums].map(([platform, sum]) => ({ platform, sum })).filter(({ sum }) => sum > 0)
}

/** The height of a bar in pixels, relative to the first step. */
const funnelHeight = (count: number | undefined, total: number | undefined): number =>
  Math.max(0, Math.min(100, ((count || 0) / (total || 1)) * 100))

/**
 * Starts again from the first colour when the places outnumber the colours. The result is the name
 * of a CSS variable, so a style has to wrap it in var().
 */
const colorAt = (place: number) => homeColors[place % homeColors.length] ?? '--accent'

/**
 * The key is both the field in the day's figures and the entry in the list of hidden series. The
 * colours are fixed here, before any filtering, so hiding one series doesn't recolour the other.
 */
const receptions = [
  { key: 'manual', label: '人工', color: colorAt(0) },
  { key: 'smart_reply', label: '智能接待', color: colorAt(1) },
] as const

export function HomeTrend({ rows }: { rows: NonNullable<DashboardData['trend']> }) {
  const [metric, setMetric] = useState<CountedMetric>('resource_count')
  // Holds the keys of the series that are switched off. It is separate from the metric, so a
  // hidden series stays hidden when the metric changes.
  const [hidden, setHidden] = useState<string[]>([])
  // The names under the bars drop the first five characters of the date, which turns YYYY-MM-DD
  // into MM-DD. A day without a figure counts as 0, so each series has exactly one value per name.
  return (
    <section className="part" aria-label="趋势">
      <header>
        <Segments<CountedMetric>
          label="趋势数据"
          value={metric}
          options={[
            { value: 'resource_count', label: '留资对话', name: '选择留资对话' },
            { value: 'opened_count', label: '开口对话', name: '选择开口对话' },
          ]}
          onChange={setMetric}
        />
        <Legend
          series={receptions}
          hidden={hidden}
          onToggle={key => setHidden(toggled(hidden, key))}
          nameOf={(label, shown) => `${shown ? '隐藏' : '显示'}${label}数据`}
        />
      </header>
      {rows.length === 0 ? (
        <p className="quiet nothing">暂无数据</p>
      ) : (
        <Suspense fallback={<div style={{ height: 230 }} />}>
          <Chart
            kind="bar"
            label={metric === 'resource_count' ? '每天的留资对话' : '每天的开口对话'}
            names={rows.map(({ date }) => date.slice(5))}
            series={receptions
              .filter(({ key }) => !hidden.includes(key))
              .map(({ key, ...series }) => ({
                ...series,
                values: rows.map(({ conv_data }) => conv_data[metric]?.[key] || 0),
              }))}
          />
        </Suspense>
      )}
    </section>
  )
}

/**
 * The first step is the measure for the heights and has no rate; the component checks for that
 * field before it reads one.
 */
const steps = [
  { key: 'total_count', label: '对话总数' },
  { key: 'opened_count', label: '开口人数', rate: 'opened_rate', rateLabel: '开口率' },
  { key: 'resource_count', label: '留资对话', rate: 'resource_rate', rateLabel: '留资率' },
] as const

/**
 * With 200 conversations in total, 50 opened ones give a bar of 25 pixels. A total of zero is
 * replaced by 1, and the height is limited to 100. Rates are printed as they come, with two
 * decimals, so they must already be percentages: 12.5 becomes 12.50%. Without figures the bars
 * have no height and the rates show a dash.
 */
export const Funnel = ({ figures }: { figures: ConversationFigures | undefined }) => (
  <section className="part" aria-label="转化漏斗">
    <h2>转化漏斗</h2>
    <ol className="funnel">
      {steps.map((step, place) => (
        <li key={step.key}>
          <span className="bar">
            <i
              style={{
                height: funnelHeight(figures?.[step.key]?.total, figures?.total_count?.total),
                background: `var(${colorAt(place)})`,
              }}
            />
          </span>
          <b>{numberText(figures?.[step.key]?.total)}</b>
          <span className="quiet">{step.label}</span>
          {'rate' in step && (
            <small className="quiet">
              {step.rateLabel} {figures ? `${(figures[step.rate]?.total || 0).toFixed(2)}%` : '—'}
            </small>
          )}
        </li>
      ))}
    </ol>
  </section>
)

type DistributionProps = { rows: DashboardData['channels']; channels: readonly NamedPlatform[] }

export function Distribution({ rows, channels }: DistributionProps) {
  const [metric, setMetric] = useState<CountedMetric>('resource_count')
  // A platform that isn't among the channels appears under its id, so its count isn't lost.
  const parts = platformSums(rows, metric).map(({ platform, sum }) => ({
    name: channels.find(({ id }) => id === platform)?.name ?? platform,
    sum,
  }))
  // The ring and the list beside it go through the same parts in the same order and use the same
  // colours; filtering or sorting just one of them would break the match. If every sum is zero, no
  // part is left and the text for no data appears.
  return (
    <section className="part" aria-label="渠道分布">
      <header>
        <h2>渠道分布</h2>
        <Segments<CountedMetric>
          label="渠道数据"
          value={metric}
          options={[
            { value: 'resource_count', label: '留资' },
            { value: 'opened_count', label: '开口' },
          ]}
          onChange={setMetric}
        />
      </header>
      {parts.length === 0 ? (
        <p className="quiet nothing">暂无数据</p>
      ) : (
        <div className="ring">
          <Suspense fallback={<div style={{ height: 180 }} />}>
            <Chart
              kind="ring"
              label="渠道分布"
              height={180}
              names={parts.map(({ name }) => name)}
              colors={homeColors}
              series={[{ label: '数量', color: '--accent', values: parts.map(({ sum }) => sum) }]}
            />
          </Suspense>
          <ul>
            {parts.map(({ name, sum }, place) => (
              <li key={name}>
                <i style={{ background: `var(${colorAt(place)})` }} />
                <span className="cut">{name}</span>
                <b className="push">{sum}</b>
              </li>
            ))}
          </ul>
        </div>
      )}
    </section>
  )
}
