import { sentenceOf } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/** A failed change has one notice, however often the user types on. */
export const tellFailure = (error: unknown) =>
  void toast.error(sentenceOf(error, '操作未完成，请检查网络后重试'), { id: 'article-editor' })
