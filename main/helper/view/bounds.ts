/*
 * Fits a requested rectangle into the window: rounds it, moves it below the title bar and cuts it
 * off at the edges.
 */
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { Rect } from '#platform/shell/index.ts'

const TITLE_BAR = 44

export const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

/** A rectangle of the window below its title bar. */
export function normalizedBounds(input: unknown, size: { width: number; height: number }): Rect {
  const { x, y, width, height } = isRecord(input) ? input : {}
  const values = [x, y, width, height]
  if (!values.every(value => Number.isFinite(value))) throw new Failure('生意帮手窗口尺寸无效')
  const [left = 0, top = 0, wide = 0, high = 0] = values.map(value => Math.round(Number(value)))
  // In a window of 800 by 600, x 700, y 10, width 300 and height 600 become 700, 44, 100 and 556.
  const at = { x: within(left, 0, size.width), y: within(top, TITLE_BAR, Math.max(TITLE_BAR, size.height)) }
  return {
    ...at,
    width: within(wide, 0, size.width - at.x),
    height: within(high, 0, Math.max(0, size.height - at.y)),
  }
}
