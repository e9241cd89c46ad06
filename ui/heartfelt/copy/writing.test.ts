/*
 * Checks how written and library copies reach the draft. The requests get their answers from a
 * queue that each test fills beforehand, so one request more or less shifts the answers of all
 * later ones. Leaving the project is played by a flag, and the draft is a plain object that `save`
 * changes in place.
 */
import { expect, test } from 'vitest'
import { defaultHeartfeltOptions, type HeartfeltOptions, heartfeltFingerprint } from '#common/heartfelt/options.ts'
import { refusal, succeeded, textBench, written } from '#ui/copy/requests/fixture.ts'
import { heartfeltReading, withCopyOf, withLibraryCopy, writeHeartfeltCopy } from './writing.ts'

function bench() {
  const texts = textBench()
  // Starts with a text and a source, so that a test can tell whether they were kept, replaced or
  // cleared.
  const draft: HeartfeltOptions = { ...defaultHeartfeltOptions(), text: '旧稿', sourceItemId: 'x' }
  const screen = { isShown: true }
  const needs = {
    ...texts.work,
    // Reads the flag at the time of the call, so an answer can close the screen while its request
    // is running.
    isStill: () => screen.isShown,
    save: (change: object) => void Object.assign(draft, change),
  }
  return { texts, screen, needs, read: () => draft }
}

test('a copy that was paid for is fetched by the same press, and outlives the screen', async () => {
  const { texts, screen, needs, read } = bench()
  const copy = written('谢谢你，又来了')
  // The first press uses up both refusals, one for sending and one for the lookup. The second
  // finds the text, but the screen is gone by then, so the draft keeps its old text.
  texts.answers.push(refusal(503), refusal(503), () => {
    screen.isShown = false
    return succeeded(copy)
  })
  await expect(writeHeartfeltCopy('copy', '感谢顾客', needs)).rejects.toThrow()
  await expect(writeHeartfeltCopy('copy', '感谢顾客', needs)).rejects.toThrow('请回到原项目查询结果')
  expect(read().text).toBe('旧稿')

  screen.isShown = true
  texts.answers.push(succeeded(copy))
  // The kind and the topic come back from the stored request, as they would for a page opened
  // anew.
  const pending = heartfeltReading(await needs.openRequest())
  expect(pending).toEqual({ kind: 'copy', text: '感谢顾客' })
  if (pending) await writeHeartfeltCopy(pending.kind, pending.text, needs)
  expect(read()).toMatchObject({ text: '谢谢你，\n又来了', confirmedText: '', sourceItemId: undefined })
  // Three presses, but a single POST: the text is ordered once and then only looked up.
  expect(texts.sent.map(({ method }) => method)).toEqual(['POST', 'GET', 'GET', 'GET'])
  expect(texts.stored).toBeUndefined()
})

test('a copy on another topic is written as its topic stands, once the earlier one is in the history', async () => {
  const { texts, needs, read } = bench()
  // The call for the second topic first meets the pending request: its text goes to the history,
  // and nothing new is sent. Only the next call orders the second topic and gets the last answer.
  texts.answers.push(refusal(503), refusal(503), succeeded(written('谢谢你')), written('你好'))
  await expect(writeHeartfeltCopy('copy', '感谢顾客', needs)).rejects.toThrow()
  await writeHeartfeltCopy('copy', '新邻居', needs)
  expect([read().text, texts.history()]).toEqual(['旧稿', new Set(['谢谢你'])])
  await writeHeartfeltCopy('copy', '新邻居', needs)
  expect(read().text).toBe('你好')
  expect(texts.sent.flatMap(({ body }) => body?.text ?? [])).toEqual(['感谢顾客', '新邻居'])
})

test('a copy of the library brings its music, unless the user has chosen some, and takes it along when it goes', () => {
  const item = { id: 'i', version: 2, title: '', industry_id: '', platform: '', can_reference: true, favorite: false }
  const evidence = {
    category: '客户感恩',
    sources: [
      { verification: '已校对', music_references: [{ title: '甲' }, { title: '乙' }] },
      { source_kind: 'video_transcript', subtitle_verified: false },
    ],
  }
  const catalog = { music: [], recommendations: { 客户感恩: [{ id: 'm', music_start: 4 }] } }
  const draft = defaultHeartfeltOptions()
  // The evidence has no music of its own, so the recommendation for the category is used. One
  // unchecked transcript decides the verification, although the first source is marked as checked.
  expect(withLibraryCopy(draft, { ...item, transcript: '词' }, evidence, catalog)).toMatchObject({
    text: '词',
    category: '客户感恩',
    musicId: 'm',
    music_start: 4,
    sourceVersion: '2',
    musicSourceNote: '甲（版本待核实）、乙（版本待核实）',
    verification: '原视频工具全文转写，尚未人工逐句校订',
  })
  expect(withLibraryCopy({ ...draft, musicManual: true }, item, evidence, catalog).musicId).toBe('')

  const paid = { ...draft, text: '谢谢你', confirmedText: '谢谢你', musicId: 'own', music_start: 1 }
  const takenBack = withCopyOf(withLibraryCopy(paid, item, evidence, catalog), paid)
  // Equal fingerprints show that undoing restores all that they cover, the confirmation and the
  // music included.
  expect(heartfeltFingerprint(takenBack)).toBe(heartfeltFingerprint(paid))
})
