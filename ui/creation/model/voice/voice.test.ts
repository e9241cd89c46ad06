/*
 * Runs the voice helpers on plain in-memory values, with no page or network. Ranges are counted in
 * code points, and several samples use characters that take two UTF-16 units, so a mix-up of the
 * two counts changes the expected numbers. The two tests of character boundaries take the
 * platform's `Intl.Segmenter` as the reference. Small builders make valid marks and language
 * items, which the tests then spoil one field at a time.
 */
import { expect, test, vi } from 'vitest'
import type { SpeechCapabilities, SpeechItem } from '#common/creation/speech.ts'
import type { TextRange, VoiceAnnotation } from '#common/creation/voice.ts'
import { annotationLabel, shiftAnnotations } from './annotations.ts'
import { isValidClipRange, referenceLanguage } from './creation.ts'
import { defaultVoiceDesign, normalizeVoiceDesign, previewRange } from './design.ts'
import {
  createSpeechCapabilityLoader,
  isSpeechCapabilities,
  type SpeechCapabilityState,
  selectableSpeechProfiles,
  speechProfileIssue,
} from './profiles.ts'
import { clustersByRule, codePointOffset, codeUnitOffset, graphemeBoundaries, snapToGraphemes } from './text-offsets.ts'

/**
 * An empty range becomes a pause with an empty source, which fits any text, so only its position
 * decides whether it survives an edit. Other marks carry the text they cover.
 */
const mark = (text: string, start: number, end: number): VoiceAnnotation => ({
  id: '1',
  type: start === end ? 'pause' : 'emphasis',
  start,
  end,
  source: Array.from(text).slice(start, end).join(''),
})

// Null means that the mark is dropped. From 'abcd' to 'aXYZcd' the edit spans 1 to 2 in the old
// text and 1 to 4 in the new one, so a pause at 2 counts as behind it and moves by 2. In the last
// row the offsets stay valid, but 3 now falls between the hand and its skin tone.
test.each<[what: string, before: string, after: string, at: TextRange, moved: TextRange | null]>([
  ['text in front of a mark', '你好世界', '😀你好世界', { start: 2, end: 4 }, { start: 3, end: 5 }],
  ['text behind it', '你好世界', '你好世界！', { start: 0, end: 2 }, { start: 0, end: 2 }],
  ['an edit inside it', '你好世界', '你很好世界', { start: 0, end: 2 }, null],
  ['a pause at the end of an edit', 'abcd', 'aXYZcd', { start: 2, end: 2 }, { start: 4, end: 4 }],
  ['a pause inside one', 'abcd', 'aXd', { start: 2, end: 2 }, null],
  ['a pause where text is put in', 'abcd', 'abXcd', { start: 2, end: 2 }, { start: 3, end: 3 }],
  ['a mark whose last character grows', 'ab👋', 'ab👋🏽', { start: 2, end: 3 }, null],
])('%s', (_, before, after, { start, end }, moved) => {
  const kept = shiftAnnotations(before, after, [mark(before, start, end)])
  expect(kept).toMatchObject(moved ? [moved] : [])
  expect(kept).toHaveLength(moved ? 1 : 0)
})

test("offsets count what a reader can't split", () => {
  const text = '好🇨🇳👋🏽啊'
  expect([...graphemeBoundaries(text)]).toEqual([0, 1, 3, 5, 6])
  // Offset 2 splits the flag and 4 splits the hand, so the range widens outwards on both sides.
  expect(snapToGraphemes(text, 2, 4)).toEqual({ start: 1, end: 5 })
  expect([codePointOffset(text, 5), codeUnitOffset(text, 3)]).toEqual([3, 5])
})

test('characters that join are found among those that never do', () => {
  const text = '开1️⃣e\u0301，好👋b\u0308🏽a👩‍👩‍👧\u0301\n\r\n한각\u0600好一\u{e0100}二…'
  // The platform reports UTF-16 ends for the whole text, which are converted to code points below.
  // This shows that segmenting only the joining stretches, each with a plain neighbour on either
  // side, loses no cluster.
  const ends = Array.from(new Intl.Segmenter().segment(text), ({ index, segment }) => index + segment.length)
  expect([...graphemeBoundaries(text)]).toEqual([0, ...ends.map(end => codePointOffset(text, end))])
})

test.each(['你好', '🇨🇳🇯🇵🇨', '👩‍👩‍👧e\u0301', 'क्ष', '각각', 'a\r\nb\u200c', '👋🏽🏴󠁧󠁢󠁥󠁮󠁧󠁿'])(
  'without help of the platform "%s" is divided in the same way',
  text => {
    expect(clustersByRule(text)).toEqual(Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment))
  },
)

test('a trial speaks whole sentences', () => {
  const first = `${'字'.repeat(40)}。`
  expect(previewRange(first + '尾'.repeat(300))).toEqual({ start: 0, end: 41 })
  expect(previewRange('字'.repeat(500))).toEqual({ start: 0, end: 220 })
  expect(previewRange(`${first}${first}${first}`, { start: 50, end: 52 })).toEqual({ start: 41, end: 82 })
  // The start moves back first, until the range is 180 long (121 to 301); then the end moves on
  // until it is 220 long.
  expect(previewRange('字'.repeat(500), { start: 300, end: 301 })).toEqual({ start: 121, end: 341 })
  expect(previewRange('')).toEqual({ start: 0, end: 0 })
})

test("a stored design keeps what fits the copy and what this program doesn't know", () => {
  const copy = '今天聊聊厨房'
  const known = { ...mark(copy, 4, 6), tone: 'new' }
  // Only the first fits: the others cover different text, end beyond the copy, are no record, or
  // lack an end.
  const annotations = [known, { ...known, start: 3, end: 5 }, { ...known, end: 99 }, null, { start: 0 }]
  const delivery = { pace: 'hasty', note: '慢'.repeat(150), degree: 'strong', reference_style: 1 }
  const design = normalizeVoiceDesign(
    { schema_version: 1, delivery, annotations, text_revision: 'x' },
    copy,
    '高兴.wav',
  )
  expect(design.annotations).toEqual([known])
  expect(design.delivery).toMatchObject({
    pace: 'normal',
    degree: 'strong',
    emotion: '高兴.wav',
    reference_style: false,
  })
  expect(design.delivery.note).toHaveLength(100)
  expect(normalizeVoiceDesign({ schema_version: 2 }, copy, 'x')).toEqual(defaultVoiceDesign())
})

test('every mark has a name', () => {
  const named = { ...mark('', 0, 0), pause_ms: 600, reading: 'hǎo' }
  expect(annotationLabel(named)).toBe('停顿 0.6 秒')
  expect(annotationLabel({ ...named, type: 'reading' })).toBe('读音 · hǎo')
  // A name that plain objects inherit must not find a label; the type itself is shown instead.
  expect(annotationLabel({ ...named, type: 'constructor' as 'pause' })).toBe('constructor')
})

/**
 * Status and availability must agree, or the whole answer is rejected.
 */
const item = (id: string, more: Partial<SpeechItem> = {}): SpeechItem => ({
  id,
  label: id,
  language: id,
  locale: null,
  dialect: null,
  provider: null,
  status: 'enabled',
  available: true,
  ...more,
})
const answer = (...items: SpeechItem[]): SpeechCapabilities => ({ default_profile: 'zh-CN', items })

test('languages are offered in order, and a doubtful answer is no answer', () => {
  const good = answer(item('en'), item('ja'), item('yue-CN', { status: 'trial' }), item('zh-CN'))
  expect(isSpeechCapabilities(good)).toBe(true)
  // Japanese is a known language, so the answer is valid, but it isn't among the offered ones.
  expect(selectableSpeechProfiles(good).map(({ id }) => id)).toEqual(['zh-CN', 'yue-CN', 'en'])
  for (const bad of [
    answer(),
    answer(item('en')),
    answer(item('zh-CN'), item('zh-CN')),
    answer(item('zh-CN'), item('en', { available: false })),
    answer(item('zh-CN'), item('constructor')),
  ])
    expect(isSpeechCapabilities(bad)).toBe(false)
  const unread: SpeechCapabilityState = { ownerId: 'u', phase: 'unavailable' }
  expect(['zh-CN', 'en', 42].map(id => speechProfileIssue(unread, id))).toEqual([
    '',
    '语种信息未能读取，请重新打开页面。',
    '已保存的方言或语种无法识别，请重新选择。',
  ])
})

test('two who ask share one read, and nothing is told after the account has gone', async () => {
  const published: string[] = []
  const read = vi.fn(async () => answer(item('zh-CN')))
  const loader = createSpeechCapabilityLoader('u', read, ({ phase }) => published.push(phase))
  await Promise.all([loader.refresh(), loader.refresh()])
  expect(read).toHaveBeenCalledTimes(1)
  read.mockRejectedValueOnce(new Error('offline'))
  await loader.refresh()
  // 'loading' is published synchronously, before the disposal; only the outcome of this read is
  // silenced.
  const last = loader.refresh()
  loader.dispose()
  await last
  expect(published).toEqual(['loading', 'ready', 'loading', 'unavailable', 'loading'])
})

test('a reference recording needs its language and a usable length', () => {
  expect(referenceLanguage('auto', 'zh')).toBe('zh')
  expect(() => referenceLanguage('auto', 'auto')).toThrow('请选择参考录音的实际语种')
  expect(isValidClipRange(0, 30, 30)).toBe(true)
  // The difference is slightly below 0.2 in floating point and passes because it is rounded to 200
  // milliseconds.
  expect(isValidClipRange(0.1, 0.3, 1)).toBe(true)
  expect(isValidClipRange(0, 30.1, 40)).toBe(false)
  expect(isValidClipRange(1, 1.1, 10)).toBe(false)
  // The end may exceed the duration by 0.02 seconds at most, here 8.92.
  expect(isValidClipRange(5, 9, 8.9)).toBe(false)
})
