import { lazy } from 'react'

/** Charts come when one is shown; their place is kept meanwhile. */
export const Chart = lazy(async () => ({ default: (await import('./chart.tsx')).Chart }))
export type { ChartProps, Series } from './chart.tsx'
export { chartColors, homeColors } from './colors.ts'
