/*
 * Checks the editing session against a mocked cloud and a fake clock, then the pure functions that
 * change an entry. `begin` starts a session with previews on, and the tests drive it by recording
 * entries and moving the clock past the pause. What they look at is the store's state and the
 * calls that reached the cloud.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaLink } from '#common/creation/media.ts'
import { editedCover } from '../fixture.ts'
import { plainDocument } from '../rules.ts'
import { dragged, editOf, inRandomStyle, withEdit, withPhoto, withText } from './document.ts'
import { createCoverEditing, type EditingNeeds } from './editing.ts'

type Cloud = EditingNeeds['cloud']

const first = { document: plainDocument, content: { headline: '厨房' } }
/**
 * The artifact gets the job's id, so the preview of job `made` has the URL `made.png`.
 */
const job = (id: string, status = 'running') => ({ id, status, artifact_id: id }) as GenerationJob
/**
 * Equals the session's pause before a preview is ordered. The async variant also lets pending
 * promises settle between timers.
 */
const rest = () => vi.advanceTimersByTimeAsync(900)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function begin() {
  const cloud = {
    create: vi.fn<Cloud['create']>(async () => job('made')),
    jobByKey: vi.fn<Cloud['jobByKey']>(async () => ({ status: 'unknown' })),
    job: vi.fn<Cloud['job']>(async id => job(id)),
    cancel: vi.fn<Cloud['cancel']>(() => Promise.reject(new Error('too late'))),
    // Together with `cancel`, which rejects by default, this leaves the tests to override only
    // what they are about.
    media: async (id: string) => ({ url: `${id}.png` }) as MediaLink,
  }
  const editing = createCoverEditing(first, { cloud, read: editedCover })
  // Builds on the entry shown at that moment, so successive calls add up like real typing.
  const type = (text: string) => editing.record(withText(editing.store.read().entry, 'headline', text))
  return { cloud, editing, type, stop: editing.start(), now: editing.store.read }
}

test('quick changes draw one preview, of the last, and without what costs money', async () => {
  const { cloud, editing, type, now } = begin()
  cloud.job.mockResolvedValue(job('made', 'succeeded'))
  editing.record(withPhoto(first, { expression: '开心', background: true, prompt: '茶室', blur: true }))
  for (const text of ['一', '一二', '一二三']) {
    // One millisecond short of the pause, so each change arrives just before the pending order
    // would go out and restarts the wait.
    await vi.advanceTimersByTimeAsync(899)
    type(text)
  }
  expect(now().status).toBe('等待绘制预览…')
  await rest()
  expect(cloud.create.mock.calls).toMatchObject([
    [{ cover_preview: true, cover_content: { headline: '一二三' } }, expect.stringMatching(/^cover-preview-/)],
  ])
  // The expression, background and prompt are missing from the request, but the entry itself keeps
  // them, as the last line checks.
  expect(cloud.create.mock.lastCall?.[0].cover_document).toEqual({
    ...plainDocument,
    photo: { blur: true, darken: false },
  })
  expect(now()).toMatchObject({ status: '预览已更新', image: 'made.png' })
  expect(now().entry.document.photo.expression).toBe('开心')
})

test('going back to the cover cancels its preview, and a new change drops what was undone', async () => {
  const { cloud, editing, type, now } = begin()
  type('一')
  await rest()
  editing.undo()
  expect(cloud.cancel.mock.calls).toEqual([['made']])
  expect(now()).toMatchObject({ status: '当前封面', image: '', index: 0, last: 1 })
  // Recorded at index 1, it replaces the undone entry. The redo then asks for index 2, finds
  // nothing and leaves the store alone.
  type('二')
  editing.redo()
  expect(now()).toMatchObject({ entry: { content: { headline: '二' } }, index: 1, last: 1 })
})

test('a job that comes back after the editor was closed is cancelled and never followed', async () => {
  const { cloud, type, stop } = begin()
  // Ordered at 900 ms, the job arrives at 1400, after the stop at 900. There was no id to cancel
  // by then, so the session must cancel on arrival, before any polling.
  cloud.create.mockImplementation(() => new Promise(resolve => setTimeout(resolve, 500, job('late'))))
  type('一')
  await rest()
  stop()
  await rest()
  expect([cloud.cancel.mock.calls, cloud.job.mock.calls]).toEqual([[['late']], []])
})

// After a failed `create` the key is looked up. A job found there is followed, an unknown key
// brings back the first error, and a failing lookup shows its own error, here an empty one that
// falls back to the general text.
test.each([
  ['is found by its key', async () => job('found'), '正在生成…'],
  ['never arrived', async () => ({ status: 'unknown' as const }), '连接中断'],
  ['cannot be looked up', () => Promise.reject(new Error('')), '预览暂不可用'],
])('a preview whose answer is lost and which %s', async (_, lookUp, status) => {
  const { cloud, type, now } = begin()
  cloud.create.mockRejectedValue(new Error('连接中断'))
  cloud.jobByKey.mockImplementation(lookUp)
  type('一')
  await rest()
  expect(now().status).toBe(status)
})

test('a drag adds to the shift in pixels of the canvas, and one that ends where it began is none', () => {
  const shifted = withEdit(first, 'headline', { x: 10, scale: 2 })
  const drag = (x: number, y: number) => dragged(shifted, 'headline', { x, y }, { width: 900, height: 1200 })
  // 10 + 0.1 × 900 = 100 and 0 − 0.25 × 1200 = −300, with the scale kept. Below, 0.0004 × 900 =
  // 0.36 rounds away, so there is no entry to record.
  expect(editOf(drag(0.1, -0.25) ?? first, 'headline')).toEqual({ x: 100, y: -300, scale: 2 })
  expect(drag(0.0004, 0)).toBeUndefined()
})

test('a random style is never the present one, and only the second blurs', () => {
  const entry = { ...first, document: { ...plainDocument, style: 3, photo: { blur: true, darken: true } } }
  // Without style 3 the choices are 1, 2, 4 and 5; lots 4 to 7 leave remainders 0 to 3 and so draw
  // each once.
  const drawn = [4, 5, 6, 7].map(lot => inRandomStyle(entry, lot).document)
  expect(drawn).toMatchObject([1, 2, 4, 5].map(style => ({ style, photo: { blur: style === 2, darken: true } })))
})
