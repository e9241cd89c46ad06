/*
 * Checks the avatar rules without network or interface: which video files are refused, what stays
 * in the workflow after an avatar is switched or deleted, and when saving a photo stops. The state
 * cases all start from one full state, and saving gets fake functions that record their calls.
 */
import { expect, test, vi } from 'vitest'
import { artifact, artifactId, fullState, idOf, jobId, photoId } from '../../model/workflow/fixture.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'
import { avatarVideoTrouble, removeAssetReferences, savePhotoAvatar, switchAvatar } from './avatar-rules.ts'

const MEBIBYTE = 1024 * 1024

// The limits differ at the edge: a single video may have exactly 256 MiB, while one of a pair must
// stay below 1024 MiB. The ending counts in either case, and a wrong one is refused whatever the
// size.
test.each([
  ['talk.MOV', 256 * MEBIBYTE, false, undefined],
  ['talk.mp4', 256 * MEBIBYTE + 1, false, '素材不得超过 256MB'],
  ['talk.mkv', 1024 * MEBIBYTE - 1, true, undefined],
  ['talk.mp4', 1024 * MEBIBYTE, true, '每份视频须小于1GB'],
  ['talk.m4v', 1, false, '请选择支持的视频格式'],
  ['talk.webm', 0, true, '视频文件为空，请重新选择素材'],
])('a video of a person: %s with %d bytes, one of two: %s', (name, size, paired, trouble) => {
  expect(avatarVideoTrouble({ name, size }, paired)).toBe(trouble)
})

const edited = artifactId('outfit')
const earlier = artifact('outfit', idOf('e1'))
const cover = { version: 1, style: 2, edits: {}, photo: { blur: true, source_asset_id: idOf('e2') } } as const
const full = fullState({ photoEditPrevious: earlier, coverDocument: cover, coverPhotoJobId: idOf('e4') })
/**
 * `shown` is what remains besides the sound, the source and the edited photo. It goes when the
 * person changes, but survives the deletion of the unedited photo.
 */
const { audio, source, outfit, ...shown } = full.artifacts

test('another person keeps the voice and drops everything that showed the one before', () => {
  // Choosing the person already in use has to return the same object, not an equal copy.
  expect(switchAvatar(full, edited)).toBe(full)
  const next = switchAvatar(full, idOf('f9'))
  expect(next).toEqual({
    ...full,
    avatarId: idOf('f9'),
    artifacts: { audio, source },
    pendingJobs: { voice: jobId('voice') },
    photoEditPrevious: undefined,
    pipConfig: undefined,
    coverPhotoJobId: undefined,
    coverDocument: { ...cover, photo: { blur: true } },
  })
})

// The last column names only the fields that change. `toEqual` treats an undefined field like a
// missing one, so an outfit set to undefined matches artifacts without it.
test.each<[string, string, WorkflowState, Partial<WorkflowState>]>([
  ['the photo in use', edited, full, { ...switchAvatar(full, '') }],
  [
    'the photo before its edits',
    photoId,
    full,
    { avatarId: edited, artifacts: { audio, source, ...shown }, photoEditPrevious: undefined },
  ],
  ['the edit before the last', earlier.id, full, { photoEditPrevious: undefined }],
  ['the photo of the cover', idOf('e2'), full, { coverDocument: { ...cover, photo: { blur: true } } }],
  ['the filmed person', photoId, { ...full, avatarMode: 'video' }, {}],
  ['something else', idOf('e3'), full, {}],
])('after deleting %s nothing is made with it any more', (_, id, before, changes) => {
  expect(removeAssetReferences(before, id)).toEqual({ ...before, ...changes })
})

/**
 * `calls` keeps the order of converting and uploading; the library already has one avatar, named
 * 阿明.
 */
function savingWith({ holds = () => true }) {
  const calls: string[] = []
  const needs = {
    assets: async () => [{ id: 'a', kind: 'avatar', name: '阿明', created_at: 1 }],
    normalize: async (file: File) => {
      calls.push('convert')
      return file
    },
    upload: vi.fn(async (_: 'photo', name: string) => {
      calls.push('upload')
      return { id: 'new', kind: 'photo', name, created_at: 2 }
    }),
    holds,
  }
  const save = (name: string, bytes = 1) =>
    savePhotoAvatar(
      { name, file: new File([new Uint8Array(bytes)], 'a.jpg'), scope: { ownerId: 'u', generation: 1 } },
      needs,
    )
  return { calls, save }
}

test('a photo avatar has a name of its own, and nothing is uploaded before that is known', async () => {
  const { calls, save } = savingWith({})
  await expect(save('阿明')).rejects.toThrow('形象名称已存在，请更换名称')
  await expect(save('小美', 10 * MEBIBYTE + 1)).rejects.toThrow('照片不得超过10MB')
  // Both refusals came before any conversion or upload.
  expect(calls).toEqual([])
  expect(await save('小美')).toMatchObject({ id: 'new' })
})

test('a photo is not uploaded for an account or a project that the user has left', async () => {
  let steps = 0
  // True at the first check only: after the library is read the count is 1, after the conversion
  // it is 2, so the upload is never reached.
  const { calls, save } = savingWith({ holds: () => ++steps < 2 })
  expect(await save('小美')).toBeUndefined()
  expect(calls).toEqual(['convert'])
})
