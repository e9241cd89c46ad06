/*
 * Checks deleting, retrying and opening a work against mocked needs, so that no cloud or workspace
 * is involved. The toast store and the authorisation store are the real ones and are shared by the
 * tests. The retry test follows the idempotency key through a map that stands for the disk:
 * claimed before the request, kept while the answer is missing, dropped once the job is answered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksItem } from '#common/creation/works.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'
import { dismissToast, toastStore } from '#ui/kit/notices/toasts.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createUploadKeys } from '../../cloud/upload-keys.ts'
import { storageKeys } from '../../model/projects/storage.ts'
import { idOf } from '../../model/workflow/fixture.ts'
import { authorisation, authoriseWork, deleteWork, openWork, RETRY_KEYS, retryWork } from './work-actions.ts'

const work: WorksItem = {
  id: idOf('d0'),
  title: '茶',
  created_at: 1,
  updated_at: 1,
  files: [],
  status: 'failed',
  retryable: true,
  job_id: idOf('b1'),
  job_kind: 'video_generate',
}
const texts = () => toastStore.read().map(({ text }) => text)
// Toasts outlive a test because their store belongs to the module; without this, texts() would
// also return those of earlier tests.
beforeEach(() => {
  for (const { id } of toastStore.read()) dismissToast(id)
})

function deletion() {
  const receipt = { deleted: true, project_id: work.id, asset_ids: [idOf('a1')] }
  return {
    ask: vi.fn(async () => receipt),
    forgetProject: vi.fn(async () => {}),
    gone: vi.fn(),
    holds: vi.fn(() => true),
  }
}

test('a deleted work leaves this machine, too; what is left over is cleaned later', async () => {
  const needs = deletion()
  await deleteWork(work.id, needs)
  expect(needs.forgetProject).toHaveBeenCalledWith(work.id, [idOf('a1')])
  // Fails just the second cleanup. The work still has to leave the list, since the cloud has
  // deleted it by then; only the toast differs.
  needs.forgetProject.mockRejectedValueOnce(new Error('文件被占用'))
  await deleteWork(work.id, needs)
  expect(needs.gone).toHaveBeenCalledTimes(2)
  expect(texts()).toEqual(['作品已删除，已下载的文件保留', '作品已删除，本机工程清理未完成，将自动继续清理'])
})

test('a deletion that the cloud refuses, or that another account would see, forgets nothing', async () => {
  const needs = deletion()
  needs.ask.mockRejectedValueOnce(new Error('作品正在生成'))
  await expect(deleteWork(work.id, needs)).rejects.toThrow('作品正在生成')
  // This time the cloud does delete the work, but the account has changed by the time it answers,
  // so deleteWork returns before it touches local data, list or toasts.
  needs.holds.mockReturnValue(false)
  await deleteWork(work.id, needs)
  expect([needs.forgetProject, needs.gone].map(call => call.mock.calls.length)).toEqual([0, 0])
  expect(texts()).toEqual([])
})

test('a retry whose answer was lost goes out again under the same key, at once and after a restart', async () => {
  const disk = new Map<string, string>()
  // Each call builds new keys over the same map, as a restart would: only what was written to the
  // map carries over to the next attempt.
  const start = () => {
    const update = async (name: string, change: (value: string | null) => string | null) => {
      // The callback gets null for a missing entry, and returning null removes the entry.
      const value = change(disk.get(name) ?? null)
      if (value === null) disk.delete(name)
      else disk.set(name, value)
    }
    return createUploadKeys(RETRY_KEYS, () => ({ update }) as Partial<MirroredStorage> as MirroredStorage)
  }
  const ask = vi.fn(async (_: string, path: string, _body: undefined, key: string) => {
    // Runs while the request is being sent, which proves that the key is stored by then. It also
    // ties RETRY_KEYS plus user and job to the name that storageKeys builds.
    expect(disk.get(storageKeys.videoRetry('u', idOf('b1')))).toBe(key)
    return { id: path, kind: 'video_generate', status: 'queued' as const, snapshot: {} }
  })
  const trackRetriedJob = vi.fn(async () => {})
  const needs = () => ({ userId: 'u', keys: start(), ask: ask as CloudCall, trackRetriedJob })
  const lose = () => ask.mockRejectedValueOnce(new Error('云端连接中断'))
  // One lost answer stays hidden from the caller: retryWork sends again by itself, and the project
  // hears of the job once.
  lose()
  await retryWork(work, needs())
  expect(trackRetriedJob).toHaveBeenCalledOnce()
  ask.mockClear()

  // Two losses use up both sends of one retryWork, so it rejects and leaves the key in the map.
  // The next call finds that key and succeeds, which removes it.
  lose()
  lose()
  await expect(retryWork(work, needs())).rejects.toThrow('云端连接中断')
  await retryWork(work, needs())
  await retryWork({ ...work, job_kind: 'effects' }, needs())
  // Four requests: two from the rejected call, one from the call after it, and one for the
  // 'effects' job. The first three must be equal down to the key.
  const [lost, resent, again, next] = ask.mock.calls
  expect(lost?.slice(0, 2)).toEqual(['POST', `/v1/creation/jobs/${idOf('b1')}/retry`])
  expect([resent, again]).toEqual([lost, lost])

  ask.mockClear()
  // A refusal is a definite answer, so unlike a lost one it isn't sent a second time.
  ask.mockRejectedValueOnce(Object.assign(new Error('该任务暂不能重试'), { status: 409 }))
  await expect(retryWork(work, needs())).rejects.toThrow('该任务暂不能重试')
  expect(ask).toHaveBeenCalledOnce()
  expect(next?.[1]).toBe(`/v1/jobs/${idOf('b1')}/retry`)
  // The successful retry before it has dropped the old key, so the same job gets a new one.
  expect(next?.[3]).not.toBe(lost?.[3])
})

test('a paid poster that could not be fetched is fetched, not ordered anew', async () => {
  const ask = vi.fn(async () => ({ id: '', kind: 'poster', status: 'queued' as const, snapshot: {} }))
  const needs = { userId: 'u', keys: createUploadKeys(RETRY_KEYS), ask: ask as CloudCall, trackRetriedJob: vi.fn() }
  await retryWork({ ...work, job_kind: 'poster' }, needs)
  // The call has no fourth argument: posters return before a key is claimed.
  expect(ask.mock.calls).toEqual([['POST', `/v1/posters/jobs/${idOf('b1')}/recover`, {}]])
})

test('a work opens where it was left; one that needs an agreement is noted only once its project is open', async () => {
  const draft = { digitalProject: { lastStep: '/cover' } }
  const project: CreationProject = {
    id: work.id,
    mode: 'digital',
    name: '',
    version: 1,
    source: null,
    source_revision: 0,
    outputs: [],
    draft,
  }
  const go = vi.fn()
  const selectProject = vi.fn(async (): Promise<CreationProject | null> => project)
  await openWork(work, { selectProject, go })
  expect(selectProject).toHaveBeenCalledWith(work.id, work.job_id)
  expect(go).toHaveBeenCalledWith('/cover')

  const account = { ownerId: 'u', generation: 1 }
  // If no project opens, no note may be left behind, or the dialog could come up later without
  // having been asked for.
  selectProject.mockResolvedValueOnce(null)
  await authoriseWork(work, { selectProject, account })
  expect(authorisation.read().note).toBeNull()
  await authoriseWork(work, { selectProject, account })
  expect(authorisation.read().note).toEqual({ ...account, projectId: work.id, jobId: work.job_id })
})
