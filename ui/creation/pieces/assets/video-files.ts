const MEBIBYTE = 1024 * 1024

/** The endings that videos of a person may have. */
export const avatarVideoTypes = ['mp4', 'avi', 'mov', 'mkv', 'webm']
const ending = new RegExp(`\\.(?:${avatarVideoTypes.join('|')})$`, 'i')

/** Why this video can't become an avatar, or nothing; `paired` for one of two cameras. */
export function avatarVideoTrouble({ name, size }: Pick<File, 'name' | 'size'>, paired: boolean): string | undefined {
  if (!ending.test(name)) return '请选择支持的视频格式'
  if (size === 0) return '视频文件为空，请重新选择素材'
  if (paired) return size >= 1024 * MEBIBYTE ? '每份视频须小于1GB' : undefined
  return size > 256 * MEBIBYTE ? '素材不得超过 256MB' : undefined
}
