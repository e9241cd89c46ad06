/*
 * Turns one snapshot and its metrics into chart cards and a line of medians. A card derives its
 * data through the account-data helpers, then hands `Part` a chart description together with a
 * reason to leave the chart out. `Part` alone chooses between the two, so a card builds its
 * description even from empty data. The follower chart also needs the other stored diagnoses,
 * which it reads from the page's state.
 */
import { Suspense } from 'react'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { Chart, type ChartProps } from '#ui/kit/charts/index.ts'
import {
  type Action,
  actionNames,
  cadenceOf,
  type DiagnosisMetrics,
  followerTrend,
  formatCount,
  interactionMix,
  sumOf,
  worksOf,
} from '../account-data.ts'
import { useCompanion } from '../page/context.ts'

/**
 * The placeholder takes the same height as the chart, so that the page doesn't jump when the chart
 * replaces it.
 */
const HEIGHT = 220

type PartProps = {
  title: string
  text: string
  /** Shown instead of the chart when there is no data. */
  missing: string | false
  /**
   * `color` is the name of a CSS variable, such as `--accent`; `Part` wraps it in `var()`.
   */
  keys?: readonly { label: string; color: string }[]
  /**
   * `Part` fills in the two omitted props itself, with the title as the label.
   */
  chart: Omit<ChartProps, 'label' | 'height'>
}

const Part = ({ title, text, missing, keys = [], chart }: PartProps) => (
  <section className="sheet diagnosis-chart" aria-label={title}>
    <h3>{title}</h3>
    <p className="small quiet">{text}</p>
    {missing ? (
      <p className="quiet missing">{missing}</p>
    ) : (
      <div data-kind={chart.kind}>
        <Suspense fallback={<div style={{ height: HEIGHT }} />}>
          <Chart {...chart} label={title} height={HEIGHT} />
        </Suspense>
        {keys.length > 0 && (
          <ul className="keys small">
            {keys.map(({ label, color }) => (
              <li key={label}>
                <i style={{ background: `var(${color})` }} />
                {label}
              </li>
            ))}
          </ul>
        )}
      </div>
    )}
  </section>
)

/** Shared by all charts. */
const colors: Record<Action, string> = {
  likes: '--accent',
  comments: '--chart-dark',
  saves: '--chart-gold',
  shares: '--chart-gray',
}

function Works({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  // `worksOf` builds a new array, so reversing it in place leaves the snapshot untouched. Names
  // are numbered after the reversal: of three works, the last one listed becomes 作品 1.
  const works = worksOf(diagnosis).reverse()
  const series = (['likes', 'comments', 'saves'] as const).map(action => ({
    label: actionNames[action],
    color: colors[action],
    values: works.map(work => work[action]),
  }))
  // `every` also holds for an empty list, so an account without works gets the message too.
  return (
    <Part
      title="作品互动表现"
      text="各指标仅显示平台实际返回的值，按本次作品列表展示，可在作品明细核对。"
      missing={works.every(({ likes }) => likes === null) && '平台暂未返回作品互动数据'}
      keys={series}
      chart={{ kind: 'bar', names: works.map((_, index) => `作品 ${index + 1}`), series }}
    />
  )
}

function Followers({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  const runs = useCompanion(({ companion }) => companion.diagnoses)
  const trend = followerTrend(runs, diagnosis)
  const values = trend.map(({ followers }) => followers)
  // A line needs two known values: [1200, null, 1350] is drawn, while [1200, null] shows the
  // message.
  return (
    <Part
      title="账号粉丝快照"
      text="仅比较同一账号的真实采集记录。"
      missing={values.filter(value => value !== null).length < 2 && '积累两次可用快照后显示趋势'}
      chart={{
        kind: 'line',
        near: true,
        names: trend.map(({ date }) => date),
        series: [{ label: '粉丝', color: '--accent', values }],
      }}
    />
  )
}

function Mix({ metrics }: { metrics: DiagnosisMetrics }) {
  const mix = interactionMix(metrics)
  // `mix` holds only values above 0 or nothing at all, so the division below never meets a sum of
  // 0. With 80 likes, 15 comments and 5 saves the sum is 100, and the labels read 80.0%, 15.0% and
  // 5.0%.
  const sum = sumOf(mix.map(({ value }) => value))
  const parts = mix.map(({ name, value }) => ({
    label: `${actionNames[name]} ${((value / sum) * 100).toFixed(1)}%`,
    color: colors[name],
  }))
  return (
    <Part
      title="互动结构"
      text="同一批作品的点赞、评论、收藏与分享。"
      missing={mix.length === 0 && '指标未齐全或尚无互动，暂不展示比例'}
      keys={parts}
      chart={{
        kind: 'ring',
        names: parts.map(({ label }) => label),
        colors: parts.map(({ color }) => color),
        series: [{ label: '次数', color: '--accent', values: mix.map(({ value }) => value) }],
      }}
    />
  )
}

function Cadence({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  // Empty only if no work has a usable publication time.
  const days = cadenceOf(diagnosis)
  return (
    <Part
      title="样本发布分布"
      text="最近 10 个有作品的发布日 · 北京时间 · 不代表完整发文频率。"
      missing={days.length === 0 && '平台暂未返回发布时间'}
      chart={{
        kind: 'bar',
        names: days.map(({ day }) => day),
        series: [{ label: '本次样本作品数', color: '--accent', values: days.map(({ count }) => count) }],
      }}
    />
  )
}

function Medians({ metrics: { likes, comments, engagement } }: { metrics: DiagnosisMetrics }) {
  // `engagement.value` is a fraction: 84 interactions over 2000 views are 0.042, written as 4.20%.
  const rate = engagement
    ? `样本互动／播放 ${(engagement.value * 100).toFixed(2)}%（${engagement.works} 条，互动 ${formatCount(engagement.actions)}／播放 ${formatCount(engagement.views)}）`
    : '缺少完整播放与互动分母，暂不计算互动率'
  return (
    <p className="quiet whole">
      点赞中位数 {formatCount(likes.median)} · 评论中位数 {formatCount(comments.median)} · {rate}
    </p>
  )
}

/** The account's data as charts. Missing figures are gaps, or explained in place of a chart. */
export const Charts = ({ diagnosis, metrics }: { diagnosis: DiagnosisSnapshot; metrics: DiagnosisMetrics }) => (
  <div className="diagnosis-charts">
    <Works diagnosis={diagnosis} />
    <Followers diagnosis={diagnosis} />
    <Medians metrics={metrics} />
    <Mix metrics={metrics} />
    <Cadence diagnosis={diagnosis} />
  </div>
)
