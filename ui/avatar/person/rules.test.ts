/*
 * Checks the avatar page's rules as plain functions, without rendering anything or asking a
 * server. The states, ids and projects come from the workflow's fixtures. The tables start from a
 * case that passes and lay the changes of a row over it, so a row shows only what makes it
 * different.
 */
import { expect, test } from 'vitest'
import type { WorksFile } from '#common/creation/works.ts'
import { artifact, artifactId, fullState, idOf, photoId, projectOf } from '#ui/creation/model/workflow/fixture.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { canGenerate, editingBlockedReason, latestAvatarVideo, withEditChain } from './rules.ts'

test('the last video is the newest of the first work whose newest is still there', () => {
  // All files are available and of the same age, so id, kind, expiry and place in the list are all
  // that can tell them apart.
  const file = (id: string, expires_at: number | null, kind: WorksFile['kind'] = 'avatar'): WorksFile => ({
    id: idOf(id),
    kind,
    available: true,
    created_at: 1,
    expires_at,
    duration: 7,
  })
  // The server's clock stands at 100: an expiry of 100 is already over, one of 101 is not.
  const page = (...works: WorksFile[][]) => ({
    items: works.map((files, place) => ({ id: idOf(`d${place}`), title: '茶', created_at: 1, updated_at: 2, files })),
    total: works.length,
    server_time: 100,
  })
  // The first work has no avatar file at all. In the second, a3 counts as the newest and has
  // expired, and a2 isn't taken in its stead although it has no expiry.
  const unusable = [[file('a1', null, 'video')], [file('a2', null), file('a3', 100)]]
  expect(latestAvatarVideo(page(...unusable))).toBeUndefined()
  const all = page(...unusable, [file('a4', 101)], [file('a5', null)])
  expect(latestAvatarVideo(all)).toMatchObject({ id: idOf('a4'), expiresAt: 101 })
  // A filmed shop is no digital human.
  const modes = ['digital', 'digital', 'heartfelt', 'digital'] as const
  // The third work is now of another mode, so a4 is passed over and a5 follows. The works above
  // carry no mode, which doesn't exclude them.
  const items = all.items.map((work, place) => ({ ...work, mode: modes[place] }))
  expect(latestAvatarVideo({ ...all, items })).toMatchObject({ id: idOf('a5') })
})

const video = artifact('avatar', idOf('a1'))
const free = { busy: false, pending: false, artifact: video, playbackError: false, audioReady: true }

// Rows with two obstacles fix which one is told first. An explicit `artifact: undefined` replaces
// the video of `free` when spread; leaving it out would keep the video.
test.each<[Partial<Parameters<typeof editingBlockedReason>[0]>, string | undefined]>([
  [{ audioReady: false }, undefined],
  [{ pending: true, playbackError: true }, '数字人视频正在生成，请等待完成后再前往剪辑'],
  [{ artifact: { ...video, downloadable: false }, playbackError: true }, '数字人视频尚不可用，请重新生成后再前往剪辑'],
  [{ playbackError: true }, '数字人视频无法播放，请稍后重试或重新生成'],
  [{ artifact: undefined }, '尚未生成数字人视频。请先点击生成图片数字人，完成后再前往剪辑'],
  [{ artifact: undefined, audioReady: false }, '请先完成配音并生成数字人视频，再前往剪辑'],
])('the way to editing, case %#', (way, reason) => {
  expect(editingBlockedReason({ ...free, mode: 'image', ...way })).toBe(reason)
})

test.each<[string, Partial<WorkflowState>, boolean]>([
  ['everything', {}, true],
  ['a sharpness that is not offered', { avatarResolution: '1080P' }, false],
  ['a filmed person, whatever photos are offered', { avatarMode: 'video', avatarResolution: '1080P' }, true],
  ['the workflow of another project', { projectId: idOf('d1') }, false],
  ['no voice', { artifacts: {} }, false],
])('ordering a video with %s', (_, state, can) => {
  // The service offers 720P only, which matters for a photo but not for a filmed person.
  expect(canGenerate(fullState(state), projectOf(), { enabled: true, resolutions: ['720P'], message: '' })).toBe(can)
})

test('arriving with an edited photo finds its original and keeps the videos that it speaks in', () => {
  const edit = idOf('e1')
  const photo = { kind: 'photo', name: '小满', created_at: 1 }
  const photos = [
    { ...photo, id: photoId },
    { ...photo, id: edit, photo_edit: { reference_id: photoId, edit_target: 'background' } },
  ]
  // The fixture's outfit is taken out, so the one expected below can only come from rebuilding the
  // chain.
  const { outfit, ...made } = fullState().artifacts
  expect(withEditChain(fullState({ avatarId: edit, artifacts: made }), photos)).toMatchObject({
    avatarId: photoId,
    artifacts: { outfit: { id: edit }, avatar: { id: artifactId('avatar') }, video: { id: artifactId('video') } },
  })
})
