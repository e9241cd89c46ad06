import { type FormEvent, useEffect, useRef, useState } from 'react'
import { type ArticleSummary, untitled } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, catchFocus, EmptyFace, Input, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { act, useAct, useGrowth, useGrowthPage } from './page/context.ts'
import { currentTask, isActiveTask, taskStatusText } from './page/tasks.ts'
import { ArticleFrame, GrowthModal } from './pieces/growth-modal.tsx'
import { requestWechatGrowth } from './request.ts'
import './article-list.css'

/** "我的文章": every article of the user. */
export function ArticleList() {
  const page = useGrowthPage()
  const { articles, tasks } = useGrowth(({ growth }) => growth)
  const loading = useGrowth(state => state.loading)
  const failed = useGrowth(state => state.error !== '')
  const asking = useGrowth(({ dialog }) => dialog === 'delete')
  const renaming = useGrowth(state => state.renaming)
  const list = useRef<HTMLUListElement>(null)
  // The focused control disappears with the form or the deleted article: the list takes the focus.
  useEffect(() => (renaming ? () => catchFocus(list.current) : undefined), [renaming])

  return (
    <section className="growth-articles">
      <PageHead title="我的文章">
        <span className="small quiet">{articles.length} 篇</span>
      </PageHead>
      {articles.length > 0 && (
        <ul ref={list} className="sheet" tabIndex={-1} aria-label="文章">
          {articles.map(article => (
            <li key={article.articleId}>
              <ArticleRow article={article} task={currentTask(tasks, article.articleId)} />
              {renaming === article.articleId && !asking && <RenameForm article={article} />}
            </li>
          ))}
        </ul>
      )}
      {articles.length === 0 && loading && <LoadingFace label="正在读取文章" />}
      {articles.length === 0 && !loading && !failed && (
        <EmptyFace title="暂无文章" action={<Button onClick={act(() => page.startNewArticle())}>开始写作</Button>} />
      )}
    </section>
  )
}

function ArticleRow({ article, task }: { article: ArticleSummary; task: PublicTask | null }) {
  const page = useGrowthPage()
  const { articleId, title, words, updatedAt } = article
  async function preview() {
    page.set({ previewed: await requestWechatGrowth('read', { articleId }), dialog: 'preview' })
  }
  return (
    <article className="article-row">
      <div>
        <h2 className="cut" title={title}>
          {title || untitled}
        </h2>
        <p className="small quiet">
          {new Date(updatedAt).toLocaleString('zh-CN')}　{words} 字
        </p>
        {task && (
          <p className="small state" role="status">
            {taskStatusText(task)}
          </p>
        )}
      </div>
      <div className="tools">
        <Button variant="ghost" size="sm" onClick={act(preview)}>
          查看
        </Button>
        <Button variant="secondary" size="sm" onClick={act(() => page.openArticle(articleId))}>
          {isActiveTask(task) ? '查看进度' : '编辑'}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => page.set({ renaming: articleId })}>
          改名
        </Button>
        <Button variant="ghost" size="sm" onClick={() => page.set({ renaming: articleId, dialog: 'delete' })}>
          删除
        </Button>
      </div>
    </article>
  )
}

/** The form for a new title, shown below its article's row. */
function RenameForm({ article }: { article: ArticleSummary }) {
  const page = useGrowthPage()
  const [title, setTitle] = useState(article.title)
  const close = () => page.set({ renaming: '' })
  const [save, busy] = useAct(async () => {
    const { articleId, revisionId } = article
    await requestWechatGrowth('rename', { articleId, revisionId, title })
    close()
  })
  const submit = (event: FormEvent) => {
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
  const articleId = useGrowth(state => state.renaming)
  const close = () => page.set({ dialog: null, renaming: '' })

  const restore = () => requestWechatGrowth('restoreDeleted', { articleId })
  const [remove, busy] = useAct(async () => {
    await requestWechatGrowth('delete', { articleId })
    close()
    toast.success('已删除文章', { duration: 15_000, action: { label: '撤销', run: act(restore) } })
  })

  return (
    <GrowthModal
      title="删除文章"
      text="确定删除这篇文章吗？"
      busy={busy}
      onClose={close}
      footer={
        <>
          <Button variant="outline" disabled={busy} onClick={close}>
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
