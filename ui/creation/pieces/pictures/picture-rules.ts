import { fileMatchesAccept } from '../../model/media/local-media.ts'

/** Which pictures can be used here, and the sentences for those that can't. */
export type PictureRules = {
  /** As of a file input: types, endings, or both. */
  accept: string
  wrongKind: string
  maxBytes?: number
  tooLarge?: string
  /** How many there is room for. */
  slots?: number
  tooMany?: string
}

/** Why these pictures can't be taken, or nothing. One that can't be used refuses them all. */
export function pictureTrouble(files: readonly File[], rules: PictureRules): string | undefined {
  const { accept, wrongKind, maxBytes, tooLarge = wrongKind, slots, tooMany } = rules
  if (files.some(file => !fileMatchesAccept(accept, file))) return wrongKind
  if (maxBytes !== undefined && files.some(({ size }) => size > maxBytes)) return tooLarge
  if (slots !== undefined && files.length > slots) return tooMany ?? '图片数量超过上限'
  return undefined
}
