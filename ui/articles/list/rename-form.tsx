/*
 * Edits an article's title in place and sends it to the article service. Saving, cancelling and
 * Escape end alike, by emptying `renaming` in the page state, but a failed save leaves the form
 * open with what was typed.
 */
import { type FormEvent, useState } from 'react'
import type { ArticleSummary } from '#common/articles/records.ts'
import { Button, Input } from '#ui/kit/parts/index.ts'
import { useAct, useGrowthPage } from '../page/context.ts'
import { requestWechatGrowth } from '../request.ts'

/** Below the row whose article gets another title. */
export function RenameForm({ article }: { article: ArticleSummary }) {
  const page = useGrowthPage()
  // Only the starting value: a title that changes in the list meanwhile doesn't overwrite the
  // typing.
  const [title, setTitle] = useState(article.title)
  const close = () => page.set({ renaming: '' })
  const [save, busy] = useAct(async () => {
    const { articleId, revisionId } = article
    await requestWechatGrowth('rename', { articleId, revisionId, title })
    close()
  })
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    save()
  }

  return (
    <form className="beside" onSubmit={submit} onKeyDown={event => event.key === 'Escape' && close()}>
      <Input autoFocus aria-label="文章标题" maxLength={200} value={title} onChange={e => setTitle(e.target.value)} />
      <Button type="submit" size="sm" busy={busy}>
        保存
      </Button>
      <Button variant="outline" size="sm" onClick={close}>
        取消
      </Button>
    </form>
  )
}
