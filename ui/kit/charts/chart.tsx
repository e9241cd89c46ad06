import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  type ChartConfiguration,
  Chart as ChartJs,
  DoughnutController,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from 'chart.js'
import { useEffect, useRef } from 'react'
import './charts.css'

ChartJs.register(
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  DoughnutController,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
)
ChartJs.defaults.plugins.tooltip.boxPadding = 4

export type Series = {
  label: string
  /** Null means no data: the line has a gap there, not a zero. */
  values: readonly (number | null)[]
  /** The name of a colour token. */
  color: string
  /** Tells it apart from another series of the same colour. */
  dashed?: boolean
}

export type ChartProps = {
  kind: 'line' | 'bar' | 'ring'
  /** The text alternative for screen readers. */
  label: string
  /** Labels of the axis, or of the ring's segments. */
  names: readonly string[]
  /** A ring has one series; its segments take their colours from `colors`. */
  series: readonly Series[]
  colors?: readonly string[]
  unit?: string
  height?: number
  /** Starts the axis near the lowest value instead of at 0, so that slow growth can be seen. */
  near?: boolean
}

const told = (value: number | null | undefined, unit: string) => (typeof value === 'number' ? `${value}${unit}` : '—')

/** A chart in the look of the program, and the same figures as a table for screen readers. */
export function Chart({ kind, label, names, series, colors = [], unit = '', height = 230, near }: ChartProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const content = JSON.stringify([kind, names, series, colors, unit, near])

  useEffect(() => {
    const place = canvas.current
    return () => void (place && ChartJs.getChart(place)?.destroy())
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: `content` contains everything that is drawn
  useEffect(() => {
    let isLatest = true
    function draw() {
      if (!isLatest || !canvas.current) return
      const style = getComputedStyle(canvas.current)
      const color = (token: string) => style.getPropertyValue(token).trim()
      ChartJs.defaults.font.family = style.fontFamily
      const make = kind === 'ring' ? ring : axes
      ChartJs.getChart(canvas.current)?.destroy()
      new ChartJs(canvas.current, make({ kind, label, names, series, colors, unit, near }, color))
    }
    // Drawing takes long on an old computer. In a task after the next paint it doesn't hold up the screen, and in one of
    // its own not the next chart.
    requestAnimationFrame(() => setTimeout(draw))
    return () => {
      isLatest = false
    }
  }, [content])

  return (
    <figure className="chart" style={{ height }}>
      <canvas ref={canvas} />
      {/* A table is as tall as its rows, whatever its style says, and would lengthen the page. */}
      <div className="only-spoken">
        <table>
          <caption>{label}</caption>
          <thead>
            <tr>
              <td />
              {series.map(each => (
                <th key={each.label} scope="col">
                  {each.label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {names.map((name, place) => (
              <tr key={name}>
                <th scope="row">{name}</th>
                {series.map(each => (
                  <td key={each.label}>{told(each.values[place], unit)}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </figure>
  )
}

type Color = (token: string) => string

const shared = { animation: false, responsive: true, maintainAspectRatio: false } as const

/** A point between two gaps has no line segment: it is drawn as a dot. */
const isAlone = (values: Series['values'], place: number) =>
  (values[place - 1] ?? null) === null && (values[place + 1] ?? null) === null

function axes({ kind, names, series, unit = '', near }: ChartProps, color: Color): ChartConfiguration {
  const type = kind === 'bar' ? 'bar' : 'line'
  const highest = Math.max(4, ...series.flatMap(({ values }) => values.map(value => value ?? 0)))
  const ticks = { color: color('--quiet'), font: { size: 12 } }
  return {
    type,
    data: {
      labels: [...names],
      datasets: series.map(({ label, values, color: token, dashed }) => ({
        label,
        data: [...values],
        borderColor: color(token),
        backgroundColor: color(token),
        ...(type === 'line'
          ? {
              borderWidth: 2,
              pointRadius: ({ dataIndex }: { dataIndex: number }) => (isAlone(values, dataIndex) ? 3 : 0),
              cubicInterpolationMode: 'monotone' as const,
              borderDash: dashed ? [6, 4] : [],
              clip: 2,
            }
          : { maxBarThickness: 24, borderRadius: 4, categoryPercentage: 0.5 }),
      })),
    },
    options: {
      ...shared,
      interaction: { mode: 'index', intersect: false },
      plugins: {
        tooltip: {
          callbacks: {
            label: item => `${item.dataset.label}：${item.raw === null ? '—' : item.formattedValue + unit}`,
          },
        },
      },
      scales: {
        x: { grid: { display: false }, ticks: { ...ticks, maxRotation: 0, autoSkipPadding: 12 } },
        y: {
          ...(near ? { grace: '20%' } : { min: 0, max: highest }),
          border: { display: false, dash: [4, 4] },
          grid: { color: color('--line') },
          ticks: {
            ...ticks,
            precision: 0,
            includeBounds: false,
            ...(near && { maxTicksLimit: 6 }),
            callback: value => `${value.toLocaleString('zh-CN')}${unit}`,
          },
        },
      },
    },
  }
}

function ring({ names, series, colors = [] }: ChartProps, color: Color): ChartConfiguration {
  const [parts] = series
  return {
    type: 'doughnut',
    data: {
      labels: [...names],
      datasets: [
        {
          label: parts?.label,
          data: [...(parts?.values ?? [])],
          backgroundColor: names.map((_, place) => color(colors[place % colors.length] ?? '--accent')),
          borderWidth: 0,
        },
      ],
    },
    options: { ...shared, cutout: '64%' } as ChartConfiguration['options'],
  }
}
