import { codeOf, Failure } from '#common/failure.ts'

const denied = '没有权限读写这个文件或文件夹，请换一个位置'

/** Sentences for error codes of the file system, whose own messages are English and would be shown by the page. */
const fileTroubles = new Map([
  ...['EACCES', 'EPERM', 'EROFS'].map(code => [code, denied] as const),
  ['ENOSPC', '磁盘空间不足，请清理后重试'],
  ['ENOENT', '文件不存在或已被移动，请重新选择'],
  ['EIO', '磁盘读写出错，请检查磁盘后重试'],
])

/** Runs `answer`, and replaces errors of the file system by sentences for the user. */
export async function withReadableFailures<T>(answer: () => T): Promise<Awaited<T>> {
  try {
    return await answer()
  } catch (cause) {
    const sentence = fileTroubles.get(codeOf(cause) ?? '')
    throw sentence && !(cause instanceof Failure) ? new Failure(sentence, { cause }) : cause
  }
}
