import { expect, test } from 'vitest'
import { windowLayout } from './displays.ts'

const area = (width: number, height: number, x = 0, y = 0) => ({ x, y, width, height })

test.each([
  ['large', area(1920, 1040), undefined, [120, 31, 1680, 978], [500, 360, 1680, 1016]],
  ['middling', area(800, 600), undefined, [16, 18, 768, 564], [500, 360, 776, 576]],
  ['small', area(400, 300), undefined, [12, 12, 376, 276], [376, 276, 376, 276]],
  ['left of the first', area(1280, 680, -1280, 40), undefined, [-1254, 61, 1229, 639], [500, 360, 1256, 656]],
  ['too small', area(1280, 680, 1920), area(1680, 978, 2000, 31), [1932, 12, 1256, 656], [500, 360, 1256, 656]],
  ['roomy', area(1920, 1040), area(900, 700, 300, 200), [300, 200, 900, 700], [500, 360, 1680, 1016]],
])('a %s display', (_, workArea, bounds, [x, y, width, height], [minWidth, minHeight, maxWidth, maxHeight]) => {
  expect(windowLayout(workArea, bounds)).toEqual({ x, y, width, height, minWidth, minHeight, maxWidth, maxHeight })
})
