/*
 * Takes one previewer through several files with real timers and a fake cloud. Each step opens a
 * work, lets a turn pass and reads the URL or the error from the store. Within a step, the order
 * of `failed` and `reload` decides which source comes next.
 */
import { expect, test, vi } from 'vitest'
import type { WorksFile, WorksItem } from '#common/creation/works.ts'
import { idOf } from '../model/workflow/fixture.ts'
import { createWorkPreviewer } from './preview.ts'

const file = (id: string, expires_at: number | null): WorksFile => ({
  id: idOf(id),
  kind: 'video',
  available: true,
  created_at: 1,
  expires_at,
  duration: 9,
})
const workOf = (...files: WorksFile[]): WorksItem => ({
  id: idOf('d0'),
  title: '茶',
  created_at: 1,
  updated_at: 1,
  files,
})
/**
 * A timer fires after the pending promise callbacks, so a load from this machine has settled by
 * then.
 */
const turn = () => new Promise(resolve => setTimeout(resolve))

test('a file is played from this machine, and where it has gone, from the cloud', async () => {
  const stored = (folder: string, ...ids: string[]) =>
    new Map(ids.map(idOf).map(id => [id, { id, path: `${folder}/${id}`, url: `file://${folder}/${id}` }]))
  const [saved, copies] = [stored('', 'a', 'b', 'd'), stored('/own', 'd', 'e')]
  const media = vi.fn(async (id: string) => ({ url: `https://m/${id}` }))
  const previewer = createWorkPreviewer({ availability: () => ({ saved, copies, now: 10 }), media })
  const seen = async () => {
    await turn()
    const { preview } = previewer.store.read()
    return preview && (preview.url || preview.error)
  }
  previewer.open(workOf(file('a', null)))
  expect(await seen()).toBe(`file:///${idOf('a')}`)
  previewer.failed()
  expect(await seen()).toBe('视频读取失败，请重试')
  previewer.reload()
  expect(await seen()).toBe(`https://m/${idOf('a')}`)

  // Expired at 5 with the clock at 10: once the local URL has failed, no source is left.
  previewer.open(workOf(file('b', 5)))
  await turn()
  previewer.failed()
  previewer.reload()
  expect(await seen()).toBe('云端文件已清除。已下载的作品可在下载文件夹中查看。')

  // The program's own copy serves in place of the user's, also when the cloud has cleared the file away.
  previewer.open(workOf(file('d', 5)))
  expect(await seen()).toBe(`file:///${idOf('d')}`)
  previewer.failed()
  previewer.reload()
  expect(await seen()).toBe(`file:///own/${idOf('d')}`)
  previewer.open(workOf(file('e', 5)))
  expect(await seen()).toBe(`file:///own/${idOf('e')}`)

  // This answer's timer is set before the one in `seen`, so it arrives after `close` but before
  // the store is read.
  media.mockImplementationOnce(() => new Promise(resolve => setTimeout(() => resolve({ url: 'late' }))))
  previewer.open(workOf(file('c', null)))
  previewer.close()
  expect(await seen()).toBeNull()
})
