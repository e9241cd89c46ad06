/*
 * Holds the dialogs that the article list opens through the shared page state: one shows a fetched
 * article, the other confirms a deletion. Both close by clearing `dialog` together with the field
 * that named their article.
 */
import { untitled } from '#common/articles/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { act, useAct, useGrowth, useGrowthPage } from '../page/context.ts'
import { ArticleFrame } from '../pieces/article-frame.tsx'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { requestWechatGrowth } from '../request.ts'

export function PreviewDialog() {
  const page = useGrowthPage()
  const article = useGrowth(state => state.previewed)
  if (!article) return null
  return (
    <GrowthModal wide title={article.title || untitled} onClose={() => page.set({ dialog: null, previewed: null })}>
      <ArticleFrame title="文章预览" article={article} />
    </GrowthModal>
  )
}

export function DeleteDialog() {
  const page = useGrowthPage()
  // The article to delete, as the list stores it in the same field as the one to rename.
  const articleId = useGrowth(state => state.renaming)
  const close = () => page.set({ dialog: null, renaming: '' })

  // Keeps the id of the render it was made in, so undoing still works after `close` has emptied
  // `renaming`.
  const restore = () => requestWechatGrowth('restoreDeleted', { articleId })
  // A failed request leaves the dialog open, since closing and the notice come after it.
  const [remove, busy] = useAct(async () => {
    await requestWechatGrowth('delete', { articleId })
    close()
    toast.success('已删除文章', { duration: 15_000, action: { label: '撤销', run: act(restore) } })
  })

  return (
    <GrowthModal
      title="删除文章"
      text="确定删除这篇文章吗？"
      onClose={close}
      footer={
        <>
          <Button variant="outline" onClick={close}>
            取消
          </Button>
          <Button variant="destructive" busy={busy} onClick={remove}>
            删除
          </Button>
        </>
      }
    />
  )
}
