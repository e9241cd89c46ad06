/*
 * Checks the scripts that writeScript returns for a ten-second store visit. With few or many
 * pictures, the shots show each picture, follow one another without a gap, end on time and speak
 * the user's words; another round changes theme and first line.
 */
import { expect, test } from 'vitest'
import { writeScript } from './director.ts'

const commerce = {
  businessName: '小满面包房',
  address: '和睦路 8 号',
  description: '每天现烤可颂，二十七层起酥，奶油当天打发',
}
const orderWith = (pictures: number, more: object = {}) => ({
  mode: 'store_visit',
  params: { duration: 10 },
  commerce,
  ...more,
  materials: Array.from({ length: pictures }, (_, index) => ({ asset_id: `p${index}`, role: 'background' })),
})

test.each([1, 2, 3, 7, 9])(
  'with %i pictures a script shows each, fills the time and says what the user wrote',
  count => {
    const { shots } = writeScript(orderWith(count), 0)
    // The set removes repeats: a single picture fills all three shots, while nine are shared out
    // over five.
    expect(new Set(shots.flatMap(({ asset_ids }) => asset_ids)).size).toBe(count)
    expect(shots.map(({ start }) => start)).toEqual([0, ...shots.slice(0, -1).map(({ end }) => end)])
    expect(shots.at(-1)?.end).toBe(10)
    const speech = shots.map(({ dialogue }) => dialogue).join('')
    for (const part of ['小满面包房', '和睦路 8 号', '每天现烤可颂']) expect(speech).toContain(part)
  },
)

test('planned again, it is told in another way', () => {
  const scripts = [0, 1, 2].map(round => writeScript(orderWith(3), round))
  expect(new Set(scripts.map(({ theme }) => theme)).size).toBe(3)
  expect(new Set(scripts.map(({ shots }) => shots[0]?.dialogue)).size).toBe(3)
})
