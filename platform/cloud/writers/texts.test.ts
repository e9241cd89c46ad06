/*
 * Checks the copy functions by their results: length, the user's words, the shop's name, and
 * different texts for different rounds, structures and variants. Reviews must replace claims but
 * spare ordinals and advice.
 */
import { expect, test } from 'vitest'
import { hookOpenings, structures } from '../catalog/phrases.ts'
import { reviewCopy, reviseCopy, writeCopy, writeFromSource, writeVariant } from './texts.ts'

const words = '我们的可颂每天现烤'

test.each([words, `${words}，`.repeat(900), words.repeat(900), `${words}。\n`.repeat(900)])(
  'copies have their length, hold the words and break no rule (%#)',
  input => {
    Object.keys(hookOpenings).forEach((hook, round) => {
      const copy = writeCopy(input, `钩子创作：用“${hook}”作为开头`, { round, name: round % 2 ? '小满' : undefined })
      expect(copy).toMatch(/^.{120,200}$/s)
      expect(copy).toContain(words)
      expect(copy.includes('小满')).toBe(round % 2 === 1)
      expect(reviewCopy(copy).issues).toEqual([])
    })
  },
)

test('asked again or otherwise, it writes something else', () => {
  const copy = writeCopy(words, '', { round: 1 })
  const texts = [
    ...[0, 1, 2].map(round => writeCopy(words, '', { round })),
    ...structures.map(({ listed }) => writeFromSource(words, listed.key, { round: 0 })),
    ...[1, 2, 3].map(variant => writeVariant(copy, variant)),
  ]
  expect(new Set(texts).size).toBe(texts.length)
  expect(reviseCopy(copy, '缩短一些', { round: 1 }).length).toBeLessThan(copy.length * 0.8)
  // The first sentence is a single clause of ten characters, so there is nothing to cut inside it
  // and the last sentence goes instead.
  expect(reviseCopy('今天的面包刚刚出炉。欢迎来尝。', '缩短', { round: 1 })).toBe('今天的面包刚刚出炉。')
})

test('a review replaces claims and leaves counting alone', () => {
  // Issues are listed once for each word, while change_count counts replacements: two of one word
  // and one of the other.
  expect(reviewCopy(' 第一次来，最好的面包，全城第一，最好吃。第一，你最好早来 ')).toMatchObject({
    reviewed_text: '第一次来，很好的面包，全城靠前，很好吃。第一，你最好早来',
    issues: [{ original: '最好' }, { original: '第一' }],
    change_count: 3,
  })
})
