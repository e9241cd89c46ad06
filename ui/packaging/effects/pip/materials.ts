/*
 * Holds the rules for materials: a table with the texts, size limit and type test of each kind, a
 * check that turns a file into a complaint or nothing, and two helpers that look for a material in
 * a configuration's bindings or drop it from them. The functions change nothing they are given;
 * storing a result is up to the caller.
 */
import type { PipConfig } from '#ui/creation/model/workflow/state.ts'

export type MaterialKind = 'pip_image' | 'pip_video'

const MIB = 1024 * 1024

/** What can be laid over a video. */
export const materialKinds = {
  pip_image: {
    word: '图片',
    accept: '.jpg,.jpeg,.png,.gif',
    hint: '支持格式：jpg、png、gif 等，文件大小不超过 3MB',
    maxBytes: 3 * MIB,
    tooLarge: '画中画图片不得超过 3MB',
    fits: ({ type }: Picked) => ['image/jpeg', 'image/png', 'image/gif'].includes(type),
    wrongKind: '请选择 JPG、PNG 或 GIF 图片',
  },
  pip_video: {
    word: '视频',
    accept: '.mp4,.mov,.avi',
    hint: '支持格式：mp4、avi、mov 等，时长不超过 15 秒，文件大小不超过 100MB',
    maxBytes: 100 * MIB,
    tooLarge: '画中画视频不得超过 100MB',
    // Goes by the extension in any case of letters, where pictures go by their MIME type:
    // "Clip.MOV" passes.
    fits: ({ name }: Picked) => /\.(?:mp4|avi|mov)$/i.test(name),
    wrongKind: '请选择 MP4、AVI 或 MOV 视频',
  },
}

type Picked = Pick<File, 'name' | 'size' | 'type'>

/** Why a file can't be a material of this kind, or nothing. */
export function materialTrouble(kind: MaterialKind, file: Picked): string | undefined {
  const { maxBytes, tooLarge, fits, wrongKind } = materialKinds[kind]
  // The limit itself is allowed: a picture of exactly 3 * 1048576 = 3145728 bytes passes. Size
  // comes first, so a file wrong in both ways gets the message about size.
  if (file.size > maxBytes) return tooLarge
  return fits(file) ? undefined : wrongKind
}

export const isBound = (config: PipConfig | undefined, assetId: string | undefined) =>
  config?.bindings.some(({ asset_id }) => asset_id === assetId) === true

export const withoutMaterial = (config: PipConfig, assetId: string): PipConfig => ({
  ...config,
  bindings: config.bindings.filter(({ asset_id }) => asset_id !== assetId),
})
