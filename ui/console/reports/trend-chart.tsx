/*
 * Draws daily figures as a line chart whose legend hides and shows single lines. Rows and series
 * come from the caller, while the hidden keys are state of the component and survive new data.
 */
import { Suspense, useState } from 'react'
import { Chart, chartColors } from '#ui/kit/charts/index.ts'
import { Legend, toggled } from '../shared/figures.tsx'

export type ReportTrendChartProps = {
  data: readonly ({ date: string } & Record<string, number | string>)[]
  series: readonly (readonly [string, string])[]
  title?: string
  percent?: boolean
}

/** Lines over the days, each of which can be hidden. */
export function ReportTrendChart({ data, series, title, percent = false }: ReportTrendChartProps) {
  const [hidden, setHidden] = useState<string[]>([])
  // Colour and dash depend on the place in the full series, before filtering, so the remaining
  // lines keep their look when one is hidden. Past the last colour the list repeats with dashed
  // lines.
  const lines = series.map(([key, label], place) => ({
    key,
    label,
    color: chartColors[place % chartColors.length] ?? '--accent',
    dashed: place >= chartColors.length,
  }))
  // Without a title the chart is labelled with the joined names of all its lines, hidden ones
  // included. A missing or non-numeric value is drawn as 0.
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
