/*
 * Checks how a heartfelt text gets its screens, duration and line breaks, and where its music
 * starts and its block stands. Drafts, orders and finished videos are built by hand. A video is
 * matched to a draft by fingerprint, so one differing setting is enough to rule it out.
 */
import { expect, test } from 'vitest'
import { breakHeartfeltLines, heartfeltLayoutForText, heartfeltTextProblem } from './lines.ts'
import {
  confirmHeartfeltText,
  defaultHeartfeltOptions,
  type HeartfeltOptions,
  heartfeltFingerprint,
  heartfeltMusicStart,
} from './options.ts'
import { heartfeltAnchorY } from './styles.ts'

const clip = { id: 'clip', kind: 'live_video', name: '门店.mp4', created_at: 1 }

// Five letters take a second, rounded up and kept within 10 to 15: 51 letters give 10.2 and so 11
// seconds, while 80 would give 16.
test.each([
  [0, 1, 10],
  [36, 1, 10],
  [37, 2, 10],
  [51, 2, 11],
  [55, 2, 11],
  [80, 2, 15],
])('a text of %i letters takes %i screens and %i seconds', (length, pages, duration) => {
  expect(heartfeltLayoutForText(`${'字'.repeat(length)} 　\n`)).toEqual({ pages, duration })
})

test.each([
  [' \n', 1, '请先选择或填写文案'],
  ['字'.repeat(73), 2, '超过72字，请在文案页精简后确认'],
  ['字'.repeat(40), 1, '超过36字，请选择两屏'],
  ['字'.repeat(40), 2, ''],
])('%j on %i screens: %s', (text, pages, problem) => expect(heartfeltTextProblem(text, pages)).toBe(problem))

// In the fifth row, 因为 at 5 and 但是 at 9 are equally far from the target of 7, so the first is
// kept, and the ten letters left fit the limit of 12. In the last row, splitting at 1 or 12 would
// leave a part shorter than three letters.
test.each([
  ['你好，世界！', ['你好，', '世界！']],
  ['好！？”然后', ['好！？”', '然后']],
  ['10:30开门，1,000元\r\n\r\n  \r慢慢来', ['10:30开门，', '1,000元', '慢慢来']],
  ['一二三四五六七八九十甲乙丙丁', ['一二三四五六七八九十甲乙丙丁']],
  ['一二三四五因为七八但是甲乙丙丁', ['一二三四五', '因为七八但是甲乙丙丁']],
  ['日子再难也别怕 慢慢走总会到的', ['日子再难也别怕', '慢慢走总会到的']],
  ['一因为四五六七八九十甲乙但是', ['一因为四五六七八九十甲乙但是']],
])('%j stands on the screen as %j', (text, lines) => expect(breakHeartfeltLines(text).split('\n')).toEqual(lines))

test('the same text confirmed again keeps the layout that the user gave it', () => {
  const first = confirmHeartfeltText(defaultHeartfeltOptions(), ` ${'字'.repeat(40)} `)
  expect(first).toMatchObject({ text: '字'.repeat(40), pages: 2 })
  // The unchanged text skips the layout step, so 15 survives; the new one has no video and is laid
  // out by its length.
  expect(confirmHeartfeltText({ ...first, duration: 15 }, first.text)).toMatchObject({ duration: 15 })
  expect(confirmHeartfeltText({ ...first, duration: 15 }, '短')).toMatchObject({ pages: 1, duration: 10 })
})

test('a text that is confirmed again has the layout of its paid video, which would be outdated otherwise', () => {
  const draft: HeartfeltOptions = { ...defaultHeartfeltOptions(), asset: clip }
  const film = (text: string, duration: number, more: Partial<HeartfeltOptions> = {}) => {
    const options = { ...draft, pages: 2 as const, text, duration, ...more }
    const fingerprint = heartfeltFingerprint(options)
    return { jobId: '', assetId: '', fingerprint, snapshot: { heartfelt_options: options } }
  }
  const order = { kind: 'effects', project_id: '', source_revision: 1, reference_id: '', mute_source: true } as const
  const { fingerprint, snapshot } = film('新', 13)
  const made = {
    ...draft,
    intent: { key: 'k', body: { ...order, ...snapshot }, fingerprint },
    output: film('长', 12),
    // The draft would make another video than these.
    earlierOutputs: [
      film('短', 15, { asset: { ...clip, id: 'other' } }),
      film('短', 14, { style: 'note' }),
      film('短', 11),
    ],
  }
  // 新 takes 13 from the open order and 长 takes 12 from the output. For 短, another asset and
  // another style rule out 15 and 14, which leaves 11; 别的 has no video and gets the minimum.
  const layouts = ['新', '长', '短', '别的'].map(text => confirmHeartfeltText(made, text).duration)
  expect(layouts).toEqual([13, 12, 11, 10])
})

test("a look at another track ends where the last order's track began", () => {
  const own = { ...defaultHeartfeltOptions(), musicId: 'own', music_start: 7 }
  const order = { kind: 'effects', project_id: '', source_revision: 1, reference_id: '', mute_source: true } as const
  const made = { ...own, intent: { key: 'k', body: { ...order, bgm_id: 'own', heartfelt_options: own } } }
  const [back, other] = [
    { id: 'own', cue_start: 2 },
    { id: 'other', cue_start: 3 },
  ]
  // `other` is neither the current nor the ordered track, so it begins at its cue, 3; `own` then
  // takes 7 from the order instead of its cue, 2.
  const looked = { ...made, musicId: other.id, music_start: heartfeltMusicStart(made, other) }
  expect([looked.music_start, heartfeltMusicStart(looked, back)]).toEqual([3, 7])
  // The current track's own start comes before the order's 7.
  expect(heartfeltMusicStart({ ...made, music_start: 9 }, back)).toBe(9)
})

test('each style says where the top is', () => {
  expect(['gold-brush-split', 'poster', 'gone'].map(id => heartfeltAnchorY(id, 'top'))).toEqual([0.46, 0.29, 0.29])
  expect(heartfeltAnchorY('poster', 'bottom')).toBe(0.73)
})
