import { lazyPart } from '../lazy-part.tsx'

/** Charts come when one is shown; their place is kept meanwhile. */
export const Chart = lazyPart(async () => (await import('./chart.tsx')).Chart)
export type { ChartProps, Series } from './chart.tsx'
export { chartColors, homeColors } from './colors.ts'
