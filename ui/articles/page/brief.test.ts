/*
 * Checks how the writing settings become a generation request: the instruction, the reference, the
 * length limit and the kind of work. Most cases go through `task`, which starts from the default
 * settings and overrides what the case is about. The last test covers reading stored settings and
 * whether they suffice to start.
 */
import { expect, test } from 'vitest'
import type { GrowthTopic } from '#common/articles/tasks.ts'
import { buildGrowthTask, type GrowthTaskOptions, type WriterSettings, writerReady, writerSettings } from './brief.ts'

/**
 * The brief finds this topic by its own title or by one in `titles`; the second case below uses
 * the latter.
 */
const topic: GrowthTopic = {
  title: '一只可颂的成本',
  angle: '算一笔账',
  emotion: '安心',
  genre: '故事',
  relevance: 9,
  score: 27,
  titles: ['可颂凭什么卖十八块'],
}

/**
 * `fields` are laid over the defaults unchecked, so an invalid custom length reaches
 * `buildGrowthTask` as it is.
 */
const task = (
  workflow: GrowthTaskOptions['workflow'],
  fields: Partial<WriterSettings>,
  more: Partial<GrowthTaskOptions> = {},
) => {
  const settings = { ...writerSettings(undefined), ...fields }
  const basics = { workflow, settings, customLength: settings.customLength, bodyWords: 600 }
  return buildGrowthTask({ ...basics, topics: [topic], selectedTopic: null, ...more })
}

test('the brief follows its tab', () => {
  // Each case holds the settings, the expected input mode and the expected instruction.
  const cases: [Partial<WriterSettings>, string, string][] = [
    [{ tab: '自定义', title: '甲', outline: '乙', composer: ' 丙 ' }, 'custom', '甲\n内容大纲：乙\n补充要求：丙'],
    [
      { title: '可颂凭什么卖十八块' },
      'ai_topic',
      '可颂凭什么卖十八块\n切入角度：算一笔账\n读者感受：安心\n文章体裁：故事',
    ],
    [{ title: '别的题目', composer: '短一点' }, 'ai_topic', '别的题目\n补充要求：短一点'],
    // The composer doesn't send the reference: only the imitation's own button does.
    [{ tab: '文章仿写', reference: 'https://a.test', composer: '写早餐' }, 'ai_topic', '补充要求：写早餐'],
  ]
  for (const [fields, inputMode, instruction] of cases)
    expect(task('write', fields)).toMatchObject({ inputMode, instruction, referenceUrl: '' })
  // A blank composer is trimmed away and the empty title matches no topic, which leaves no line
  // for the instruction.
  expect(() => task('write', { composer: ' ' })).toThrow('请输入选题或写作要求')
})

// Spaces around a link are dropped, but those around a pasted text are kept.
test('an imitation sends its link clean and its text untouched', () => {
  const instruction = '仿写'
  expect(task('remix', { reference: ' https://a.test ' }, { instruction })).toMatchObject({
    inputMode: 'remix_url',
    referenceUrl: 'https://a.test',
    referenceText: '',
  })
  expect(task('remix', { remix: 'text', reference: ' 原文 ' }, { instruction })).toMatchObject({
    inputMode: 'remix_text',
    referenceUrl: '',
    referenceText: ' 原文 ',
  })
})

test('the length is the chosen one for a new article, and leaves room for any other change', () => {
  const limit = (...given: Parameters<typeof task>) => task(...given).constraints?.maxVisibleChars
  const title = '甲'
  expect(limit('write', { title, length: '长文' })).toBe(1500)
  expect(limit('write', { title })).toBe(1000)
  expect(limit('write', { title, length: '自定义', customLength: 2500 })).toBe(2500)
  const instruction = '改'
  // 600 words times 1.5 is 900, which is raised to the minimum of 1500.
  expect(limit('rewrite', {}, { instruction })).toBe(1500)
  // Above the minimum the factor shows: 5000 times 1.5 is 7500.
  expect(limit('title', {}, { instruction, bodyWords: 5000 })).toBe(7500)
  // The source text counts instead of the body, without its spaces: 80,000 characters give
  // 120,000, cut to 100,000.
  expect(limit('deai', {}, { instruction, sourceText: '字 '.repeat(80_000) })).toBe(100_000)
  // Just below and just above the range, a fraction, and no number. A rewrite ignores the custom
  // length, so the same values don't stop it.
  for (const customLength of [99, 8001, 2500.5, Number.NaN]) {
    const wrong = { title, length: '自定义', customLength }
    expect(() => task('write', wrong)).toThrow('请输入 100～8000 之间的整数字数')
    expect(task('rewrite', wrong, { instruction }).workflow).toBe('rewrite')
  }
})

// The layout workflow needs both a word for the looks and a phrase that keeps the text. A new
// colour scheme with a longer text lacks the phrase and stays a rewrite, as does a request with
// selected blocks.
test('a rewrite that only asks for another look leaves the text alone, and one of a paragraph the others', () => {
  const settings = { AI排版: true, composer: '只调整排版，正文不变' }
  expect(task('rewrite', settings)).toMatchObject({ workflow: 'layout', constraints: { aiLayout: false } })
  expect(task('rewrite', { ...settings, composer: '换个配色，再写长一点' }).workflow).toBe('rewrite')
  expect(task('rewrite', settings, { selectedBlocks: ['block-2'] })).toMatchObject({
    workflow: 'rewrite',
    constraints: { editScope: 'block_ids', blockIds: ['block-2'], aiLayout: true, imagePolicy: 'existing_only' },
  })
})

// Blank feedback leaves no `coverFeedback` field at all, and a title request ignores the feedback.
test('only a cover carries what is to change in it', () => {
  const given = { instruction: '重画封面', coverFeedback: ' 暖一点 ' }
  expect(task('cover', {}, given)).toMatchObject({
    instruction: '重画封面\n本次封面修改意见：暖一点',
    coverFeedback: '暖一点',
  })
  expect(task('cover', {}, { ...given, coverFeedback: ' ' })).not.toHaveProperty('coverFeedback')
  expect(task('title', {}, given).instruction).toBe('重画封面')
})

test('settings come back as they were stored; what has a wrong form is as in a new article', () => {
  // Only the type of a value is compared with its default, so the unknown tab name stays. 50 is a
  // number but below 100 and becomes 1000; the string for 截图 becomes false.
  const stored = { tab: '别的', customLength: 50, 立场: true, 截图: 'ja' } as object
  const settings = writerSettings(stored)
  expect(settings).toMatchObject({ tab: '别的', customLength: 1000, 立场: true, 截图: false, 智能配图: true })
  // An imitation needs its reference; a title doesn't make up for it.
  expect(writerReady({ ...settings, tab: '文章仿写', title: '甲' })).toBe(false)
  expect(writerReady({ ...settings, tab: '自定义', outline: '甲' })).toBe(true)
  // A tab name that is neither of the two special ones is judged by title and composer, so the
  // outline doesn't count here.
  expect(writerReady({ ...settings, outline: '甲', composer: ' ' })).toBe(false)
})
