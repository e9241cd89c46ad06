import { sentenceOf } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/** Shows the failure in a single toast, which later failures replace. */
export const tellFailure = (error: unknown) =>
  void toast.error(sentenceOf(error, '操作未完成，请检查网络后重试'), { id: 'article-editor' })
