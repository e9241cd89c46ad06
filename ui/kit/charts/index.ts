import { lazyPart } from '../lazy-part.tsx'

/** Charts come when one is shown; their place is kept meanwhile. */
export const Chart = lazyPart(async () => (await import('./chart.tsx')).Chart)
export type { ChartProps, Series } from './chart.tsx'
/** Tokens by a series' place; they begin again after the last. */
export const chartColors = ['--accent', '--chart-gold', '--chart-gray', '--chart-dark'] as const
export const homeColors = ['--accent', '--chart-gold', '--chart-earth', '--chart-pale'] as const
