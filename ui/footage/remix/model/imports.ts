import type { UploadKind } from '#common/bridge/records.ts'
import { MOST_MATERIALS, type RemixDraft } from './draft.ts'

/** Where a picked file goes: the sound of the remix, the place of a material, or the end of the materials. */
export type ImportPlace = 'sound' | 'add' | { replaces: string }

const isOf = ({ type, name }: File, family: string, endings: RegExp) => type.startsWith(family) || endings.test(name)

export function importKindOf(file: File): UploadKind {
  if (isOf(file, 'image/', /\.(?:png|jpe?g|webp)$/i)) return 'reference_image'
  return isOf(file, 'audio/', /\.(?:wav|mp3|flac|m4a)$/i) ? 'music' : 'live_video'
}

/** Why a file can't be taken there. */
export function importProblem(file: File, place: ImportPlace, { mode, materials }: RemixDraft): string | undefined {
  if (place === 'add' && materials.length >= MOST_MATERIALS) return `最多添加 ${MOST_MATERIALS} 份画面素材`
  const kind = importKindOf(file)
  if (place !== 'sound') return kind === 'music' ? '画面素材需要视频或图片' : undefined
  if (mode === 'oral' && kind !== 'live_video') return '口播主片需要视频文件'
  return kind === 'reference_image' ? '请选择音频或视频声音' : undefined
}
