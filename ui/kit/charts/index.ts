import { lazyPart } from '../lazy-part.tsx'

/** The chart library is loaded with the first chart that is shown; callers reserve the chart's place meanwhile. */
export const Chart = lazyPart(async () => (await import('./chart.tsx')).Chart)
export type { ChartProps, Series } from './chart.tsx'
/** Colour tokens by a series' position; they repeat after the last. */
export const chartColors = ['--accent', '--chart-gold', '--chart-gray', '--chart-dark'] as const
export const homeColors = ['--accent', '--chart-gold', '--chart-earth', '--chart-pale'] as const
