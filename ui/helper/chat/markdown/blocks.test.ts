/*
 * Checks the two steps that keep a growing answer steady: splitting it into blocks of which the
 * finished ones stay the same, and mending the half-written end of the last one.
 */
import { expect, test } from 'vitest'
import { blocksOf, settled } from './blocks.ts'

/**
 * About 1,180 characters, well over the 600 after which a list is split between its items;
 * unsplit, it would break the limit of 800 below.
 */
const list = Array.from(
  { length: 40 },
  (_, at) => `${at + 1}. 第 ${at + 1} 步要做的事，写得详细一点\n   - 先问价钱`,
).join('\n')
const answer = `## 结论\n\n先做**这三件事**：\n\n1. 一\n\n   还是一\n\n2. 二\n\n| 甲 | 乙 |\n| --- | --- |\n| 1 | 2 |\n\n\`\`\`js\nlet a = 1\n\n// 1. 不是列表\n\`\`\`\n\n${list}\n\n完。`

test('what is finished never changes while the answer grows, and nothing is lost', () => {
  expect(blocksOf(answer).join('\n')).toBe(answer)
  expect(Math.max(...blocksOf(answer).map(({ length }) => length))).toBeLessThan(800)
  const whole = answer.split('\n')
  // Grows the answer line by line, comparing the blocks before and after each added line.
  for (let lines = 1; lines < whole.length; lines++) {
    const before = blocksOf(whole.slice(0, lines).join('\n')).slice(0, -1)
    const after = blocksOf(whole.slice(0, lines + 1).join('\n'))
    // Only the last block may still change.
    expect(after.slice(0, before.length)).toEqual(before)
  }
})

test.each([
  ['先做**这件', '先做**这件**'],
  ['先做**这件**', '先做**这件**'],
  ['先做**', '先做'],
  ['用 `npm', '用 `npm`'],
  ['见[官网](https://exa', '见官网'],
  ['图：![门店](files/a', '图：'],
  ['一\n2.', '一'],
  ['价格：\n| 甲 | 乙 |\n| --- ', '价格：'],
  ['| 甲 | 乙 |\n| --- | --- |\n| 1', '| 甲 | 乙 |\n| --- | --- |\n| 1'],
  ['```js\nlet a = [1', '```js\nlet a = [1'],
])('half a mark doesn’t flicker: %j', (growing, shown) => {
  expect(settled(growing)).toBe(shown)
})
