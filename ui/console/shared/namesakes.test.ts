/*
 * Runs tellApart on small groups of people and compares the names that come back, in the order of
 * the input.
 */
import { expect, test } from 'vitest'
import { tellApart } from './namesakes.ts'

type Person = { name: string; facts: (string | undefined)[] }

// With two of three on one platform, the first two have no fact to themselves, so the hint falls
// back to one that differs from at least one namesake.
test.each<[string, Person[], string[]]>([
  [
    'only namesakes get a hint, whatever blanks surround their names',
    [
      { name: '李娜', facts: ['138'] },
      { name: '张伟', facts: ['139'] },
      { name: '李娜 ', facts: ['137'] },
    ],
    ['李娜（138）', '张伟', '李娜（137）'],
  ],
  [
    'the first fact that differs',
    [
      { name: '李娜', facts: ['138', '三楼', '周一'] },
      { name: '李娜', facts: ['138', '前台', '周二'] },
    ],
    ['李娜（三楼）', '李娜（前台）'],
  ],
  [
    'each has other facts, and one has none',
    [
      { name: '李娜', facts: ['138', undefined] },
      { name: '李娜', facts: ['', '前台'] },
      { name: '李娜', facts: [] },
    ],
    ['李娜（138）', '李娜（前台）', '李娜'],
  ],
  [
    'two of three are on one platform',
    [
      { name: '小满', facts: ['抖音'] },
      { name: '小满', facts: ['抖音'] },
      { name: '小满', facts: ['小红书'] },
    ],
    ['小满（抖音）', '小满（抖音）', '小满（小红书）'],
  ],
  [
    'nothing differs',
    [
      { name: '小满', facts: ['抖音'] },
      { name: '小满', facts: ['抖音'] },
    ],
    ['小满', '小满'],
  ],
])('namesakes are told apart: %s', (_, people, names) => {
  // The place serves as id: hints are collected by id, so namesakes with the same one would
  // overwrite each other's.
  const entries = people.map((person, place) => ({ ...person, id: String(place) }))
  expect(tellApart(entries, ({ facts }) => facts).map(({ name }) => name)).toEqual(names)
})
