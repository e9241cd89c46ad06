import { lazy } from 'react'

const load = async () => ({ default: (await import('./chart.tsx')).Chart })

/** Charts come when one is shown; their place is kept meanwhile. */
export const Chart = lazy(load)

/** For a screen that still waits for what its charts will show. One that doesn't load says so where it is shown. */
export const fetchCharts = () => void load().catch(() => {})
export type { ChartProps, Series } from './chart.tsx'
export { chartColors, homeColors } from './colors.ts'
