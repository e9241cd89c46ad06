/*
 * Checks the remix rules as tables of cases: a partial draft, file name or candidate goes in, and
 * the exact message, flag or title must come out. Where several problems hold at once, the
 * expected message also fixes the order of the checks. The cases share small builders that fill in
 * valid defaults, so each row names only what matters to it.
 */
import { expect, test } from 'vitest'
import type { RemixJob, RemixShot } from '#common/creation/remix.ts'
import { type ImportPlace, importProblem } from '../flows/imports.ts'
import { type RemixAsset, type RemixDraft, remixDraftDefaults, replacesOwnScript, validateRemix } from './draft.ts'
import { isOutOfRange, latestStart, showing } from './job.ts'
import { choiceState, outputFace } from './words.ts'

const asset = (id: string, more: Partial<RemixAsset> = {}): RemixAsset => ({
  id,
  name: id,
  kind: 'live_video',
  duration: 8,
  created_at: 1,
  ...more,
})
/**
 * Starts from the defaults, so a row without a mode is in oral mode with no speaker's video and no
 * materials.
 */
const draftOf = (more: Partial<RemixDraft>): RemixDraft => ({ ...remixDraftDefaults(), ...more })
/**
 * A draft that passes as it stands; rows break one thing at a time. The const assertion keeps
 * `mode` a literal, as the draft's type demands.
 */
const text = { mode: 'text', script: '今天', voiceId: 'v', materials: [asset('m')] } as const
const old = { expires_at: 1 }

// 1001 spaces are reported as too long, not as empty, because the length is checked before
// trimming. Likewise, missing or duplicate materials are reported before expiry.
test.each<[string | undefined, Partial<RemixDraft>]>([
  ['朗读文案最多 1000 字，请缩短后生成', { ...text, script: ' '.repeat(1001) }],
  ['请先输入朗读文案', { ...text, script: '  ' }],
  ['请选择配音声音', { ...text, voiceId: '' }],
  ['请先添加口播视频', {}],
  ['声音来源没有音轨，请更换文件', { mode: 'audio', audio: asset('a', { has_audio: false }) }],
  ['请先添加画面素材', { mode: 'audio', audio: asset('a', old) }],
  ['口播主片已在辅助素材中，请先移除重复素材', { oral: asset('a', old), materials: [asset('a', old)] }],
  ['有素材已过期，请重新添加', { ...text, materials: [asset('m', old)] }],
  // An expired video that only another mode uses doesn't matter.
  [undefined, { ...text, oral: asset('a', old) }],
  [undefined, { oral: asset('a') }],
])('what keeps a remix from being ordered: %s', (problem, more) => {
  expect(validateRemix(draftOf(more))).toBe(problem)
})

// Only an exact match with a text of the same source makes way: an adopted suggestion still counts
// as the user's own against a transcript.
test.each<[boolean, string, 'suggestion' | 'transcript', Partial<RemixDraft>]>([
  [false, '', 'suggestion', { aiSuggestion: '新' }],
  [true, '自己写的', 'suggestion', { aiSuggestion: '新' }],
  [false, '旧', 'suggestion', { aiSuggestion: '新', adoptedSuggestion: '旧' }],
  [true, '旧，改过', 'suggestion', { aiSuggestion: '新', adoptedSuggestion: '旧' }],
  [true, '旧', 'transcript', { transcriptText: '听到的', transcribed: '听到的', adoptedSuggestion: '旧' }],
  [false, '听到的', 'transcript', { transcriptText: '听到的，改过', transcribed: '听到的' }],
])('whether the user is asked (%s) before the script “%s” makes way for a %s', (asks, script, by, more) => {
  expect(replacesOwnScript(draftOf({ script, ...more }), by)).toBe(asks)
})

/**
 * Exactly the limit: adding one more fails, while replacing one passes because the number stays
 * the same.
 */
const full = Array.from({ length: 20 }, (_, index) => asset(String(index)))
test.each<[string | undefined, string, ImportPlace, Partial<RemixDraft>]>([
  ['最多添加 20 份画面素材', 'a.mp4', 'add', { materials: full }],
  [undefined, 'a.mp4', { replaces: '1' }, { materials: full }],
  ['画面素材需要视频或图片', 'a.M4A', 'add', {}],
  ['口播主片需要视频文件', 'a.wav', 'sound', {}],
  ['请选择音频或视频声音', 'a.png', 'sound', { mode: 'audio' }],
  [undefined, 'a.mp3', 'sound', { mode: 'audio' }],
])('%s: %s', (problem, name, place, more) => {
  // The file has no MIME type, so its kind comes from the ending alone, in either case.
  expect(importProblem(new File([], name), place, draftOf(more))).toBe(problem)
})

test('the library says why something can’t be chosen', () => {
  const silent = asset('a', { has_audio: false })
  const draft = draftOf({ oral: asset('o') })
  expect([choiceState(silent, 'audio', draft), choiceState(silent, 'pool', draft)]).toEqual(['没有音轨', '选择'])
  expect(choiceState(asset('o'), 'pool', draft)).toBe('已添加')
})

test('a shot of the speaker is cut in sync with the sound; a picture can be shown for any time', () => {
  const scene = {
    assets: [asset('talking', { duration: 30 }), asset('picture', { duration: 0 }), asset('short', { duration: 2 })],
    talkingId: 'talking',
    mapping: [{ start: 10, end: 20, source_start: 3 }],
  }
  const shot: RemixShot = {
    start: 12,
    end: 14.5,
    asset_id: 'picture',
    source_start: 0,
    source_end: 2.5,
    text: '',
    locked: false,
  }
  // The shot lies within the span from 10 to 20, so it starts at 3 + (12 - 10) = 5 and ends 2.5 s
  // later, at 7.5.
  const talking = showing(shot, 'talking', scene)
  expect(talking).toMatchObject({ source_start: 5, source_end: 7.5 })
  expect([latestStart(talking, scene), latestStart(shot, scene)]).toEqual([undefined, undefined])
  // The short video fails because 2.5 exceeds 2 + 0.02, and the last asset because the scene
  // doesn't have it.
  expect(
    [talking, shot, showing(shot, 'short', scene), showing(shot, 'gone', scene)].map(each => isOutOfRange(each, scene)),
  ).toEqual([false, false, true, true])
})

const job: RemixJob = { id: 'j', status: 'succeeded', text: '', requested_count: 1, candidates: [] }
const video = { id: 'v', name: '', width: 9, height: 16, duration: 3, created_at: 1 }
test.each([
  ['混剪视频已过期', { status: 'ready', asset: { ...video, ...old } }, {}],
  ['这条混剪视频生成失败', { status: 'failed', error: 'INVALID_MEDIA' }, {}],
  ['正在制作新版', { status: 'pending', job_id: 'other' }, {}],
  ['正在识别声音', { status: 'pending' }, { progress: { label: '正在识别声音' } }],
] as const)('in place of a video: %s', (title, candidate, more) => {
  const shown = { id: 'c', name: '新版', ...candidate }
  // The candidate must also be in the job's list: the job has succeeded, so only a pending entry
  // there makes it count as running.
  expect(outputFace({ ...job, ...more, candidates: [shown] }, shown, false).title).toBe(title)
})
