import './shared.css'
import type { ReactNode } from 'react'
import { classes } from '#ui/kit/parts/index.ts'

/** Formats a number; a missing one is a dash. */
export const numberText = (value: number | undefined): string =>
  value === undefined || value === null ? '—' : value.toLocaleString('zh-CN')

/** The change in per cent; null if there was nothing before. */
export function changeOf(current: number | undefined, previous: number | undefined, decimals: number): number | null {
  if (!previous) return null
  const factor = 10 ** decimals
  return Math.round((((current || 0) - previous) / previous) * 100 * factor) / factor
}

export type FigureProps = {
  label: string
  value: ReactNode
  title?: string
  change?: string
  /** Shows a rise in red instead of a fall, as for response times. */
  lowerIsBetter?: boolean
  /** The parts that add up to the value. */
  parts?: readonly (readonly [string, ReactNode])[]
}

function isWorse(change: string, lowerIsBetter = false): boolean {
  const rise = Number.parseFloat(change)
  return lowerIsBetter ? rise > 0 : rise < 0
}

export const Figure = ({ label, value, title, change, lowerIsBetter, parts }: FigureProps) => (
  <div className="console-figure" title={title}>
    <span className="quiet">{label}</span>
    <b>{value}</b>
    {change !== undefined && (
      <small className={classes('quiet', isWorse(change, lowerIsBetter) && 'worse')}>{change}</small>
    )}
    {parts && (
      <dl>
        {parts.map(([name, part]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{part}</dd>
          </div>
        ))}
      </dl>
    )}
  </div>
)

type LegendProps = {
  series: readonly { key: string; label: string; color: string; dashed?: boolean }[]
  hidden: readonly string[]
  onToggle(key: string): void
  /** The accessible name of a series' button, depending on whether the series is shown. */
  nameOf?(label: string, shown: boolean): string
}

/** A chart's legend, with buttons that show and hide its series. */
export const Legend = ({ series, hidden, onToggle, nameOf }: LegendProps) => (
  <div className="legend">
    {series.map(({ key, label, color, dashed }) => {
      const shown = !hidden.includes(key)
      return (
        <button
          key={key}
          type="button"
          aria-pressed={shown}
          aria-label={nameOf?.(label, shown)}
          onClick={() => onToggle(key)}
        >
          <i data-dashed={dashed || undefined} style={{ color: shown ? `var(${color})` : 'var(--edge)' }} />
          {label}
        </button>
      )
    })}
  </div>
)

export const toggled = (list: readonly string[], key: string): string[] =>
  list.includes(key) ? list.filter(each => each !== key) : [...list, key]
