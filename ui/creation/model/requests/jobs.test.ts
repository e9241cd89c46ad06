/*
 * Checks how the workflow state follows its jobs: an order is attached or bound only while its
 * inputs still hold, and its outcome is taken over only while the job is pending. Two further
 * tests cover the way back through a chain of photo edits and the lock that admits one task at a
 * time. Where a function must decline, the tests mostly expect the very same state object back.
 */
import { expect, test } from 'vitest'
import { artifact, fullState, idOf, jobId, photoId } from '../workflow/fixture.ts'
import { rebuildPhotoEditChain } from '../workflow/photo-edits.ts'
import type { WorkflowState } from '../workflow/state.ts'
import { createTaskLock } from '../workflow/task-lock.ts'
import { attachPendingJob, bindSubmittedJob, generationFingerprint, settleJob } from './jobs.ts'

/**
 * No job is pending at first, so the exact comparisons of pendingJobs below see only the job that
 * a test adds.
 */
const state = fullState({
  pip: false,
  pendingJobs: {},
  styleEnabled: false,
  coverContent: {},
  coverAutomatic: undefined,
})

test('a job that was ordered for other inputs is not taken for the present ones', () => {
  // Each patch alters one input that the comparison for its kind looks at, such as the dubbing's
  // id for the avatar.
  const changed: [Parameters<typeof attachPendingJob>[2], Partial<WorkflowState>][] = [
    ['voice', { voiceId: idOf('9') }],
    ['avatar', { artifacts: { ...state.artifacts, audio: artifact('audio', idOf('9')) } }],
    ['outfit', { photoEditTarget: 'background' }],
    ['effects', { gradeEnabled: false }],
    ['cover', { title: '新题' }],
  ]
  for (const [kind, patch] of changed) {
    const now = { ...state, ...patch }
    expect(attachPendingJob(now, state, kind, idOf('e'))).toBe(now)
    expect(attachPendingJob(state, state, kind, idOf('e')).pendingJobs).toEqual({ [kind]: idOf('e') })
  }
})

test('a designed voice is only waited for; any other job needs the fingerprint that it was ordered with', () => {
  // This fingerprint belongs to effects, yet the voice order below is bound with it and with
  // changed copy: a voice order with a design returns before any fingerprint is compared.
  const order = { jobId: idOf('e'), fingerprint: generationFingerprint(state, 'effects') }
  expect(bindSubmittedJob({ ...state, copy: '新' }, state, 'voice', order)).toEqual({
    ...state,
    copy: '新',
    pendingJobs: { voice: order.jobId },
  })
  const other = { ...state, bigText: false }
  expect(bindSubmittedJob(other, state, 'effects', order)).toBe(other)
  expect(bindSubmittedJob(state, state, 'effects', order).pendingJobs).toEqual({ effects: order.jobId })
})

test('the end of a job counts only while it is waited for', () => {
  const waiting = fullState()
  const result = artifact('video', idOf('e'))
  expect(settleJob(waiting, 'effects', idOf('9'), result)).toBe(waiting)
  // A failure removes the pending job and records the message, but leaves the earlier artifacts in
  // place.
  expect(settleJob(waiting, 'effects', jobId('effects'), undefined, '失败了')).toMatchObject({
    effectsError: '失败了',
    artifacts: waiting.artifacts,
  })
  const avatar = artifact('avatar', idOf('e'), { confirmed_source_revision: 3 })
  expect(settleJob(waiting, 'avatar', jobId('avatar'), avatar).sourceRevision).toBe(3)
  const request = { cover_content: { headline: '写好的' }, cover_photo_job_id: idOf('7') }
  const cover = artifact('cover', idOf('e'), { cover_smart: true, cover_result_request: request })
  expect(settleJob(waiting, 'cover', jobId('cover'), cover)).toMatchObject({
    coverContent: { headline: '写好的' },
    coverAutomatic: false,
    coverPhotoJobId: idOf('7'),
  })
})

test('eight edits of a photo are followed back, nine or a circle are not', () => {
  // Yields count + 1 photos, each made from the one before; step 0 has no photo_edit and ends the
  // way back. edits(8) therefore needs eight hops from f8.
  const edits = (count: number) =>
    Array.from({ length: count + 1 }, (_, step) => ({
      id: idOf(`f${step}`),
      name: `第${step}步`,
      kind: 'photo',
      created_at: step,
      ...(step > 0 && { photo_edit: { reference_id: idOf(`f${step - 1}`), edit_target: 'background' } }),
    }))
  const chosen = (step: number) => ({ ...state, avatarId: idOf(`f${step}`) })
  const found = rebuildPhotoEditChain(chosen(8), edits(8))
  expect(found).toMatchObject({ avatarId: photoId, artifacts: { outfit: { id: idOf('f8') } } })
  expect(found.photoEditPrevious?.id).toBe(idOf('f7'))
  expect(rebuildPhotoEditChain(chosen(9), edits(9))).toEqual(chosen(9))
  const [, ...circle] = edits(2)
  const root = { id: photoId, name: '', kind: 'photo', created_at: 0 }
  // Gives the first photo an origin as well, so the way back runs f2, f1, root and f2 again
  // without an end.
  const closed = [{ ...root, photo_edit: { reference_id: idOf('f2') } }, ...circle]
  expect(rebuildPhotoEditChain(chosen(2), closed)).toEqual(chosen(2))
})

test('a task lock is released by its holder only', () => {
  const busy: boolean[] = []
  const lock = createTaskLock(now => busy.push(now))
  const release = lock.acquire()
  expect(lock.acquire()).toBeUndefined()
  release?.()
  const next = lock.acquire()
  // Repeats a release that is already spent. If it still worked, it would free the lock under its
  // second holder and add another false to the list.
  release?.()
  expect(lock.isBusy()).toBe(true)
  next?.()
  expect(busy).toEqual([true, false, true, false])
})
