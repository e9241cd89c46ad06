import { codeOf, Failure, FILE_ACCESS_DENIED } from '#common/failure.ts'

/** Sentences for error codes of the file system, whose own messages are English and would be shown by the page. */
const fileTroubles = new Map([
  ...['EACCES', 'EPERM', 'EROFS'].map(code => [code, FILE_ACCESS_DENIED] as const),
  ['ENOSPC', '磁盘空间不足，请清理后重试'],
  ['ENOENT', '文件不存在或已被移动，请重新选择'],
  ['ENOTDIR', '保存位置不是文件夹，请换一个位置'],
  ['ENAMETOOLONG', '文件名太长，请缩短后重试'],
  ['EBUSY', '文件正被其他程序使用，请关闭后重试'],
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
