/*
 * Shows the user's articles with the state of their newest generation, and the buttons to view,
 * edit, rename or delete them. The rows do little themselves: they write to the shared page state,
 * and the rename form and the dialogs follow from its `renaming` and `dialog` fields. Only the
 * preview fetches something first, as a row has just the summary of its article.
 */
import { useEffect, useRef } from 'react'
import { type ArticleSummary, untitled } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { Button, catchFocus, EmptyFace, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { act, useGrowth, useGrowthPage } from '../page/context.ts'
import { requestWechatGrowth } from '../request.ts'
import { RenameForm } from './rename-form.tsx'
import { isActiveTask, newestTask, taskStatusText } from './task-status.ts'
import './article-list.css'

/** "我的文章": every article of the user. */
export function ArticleList() {
  const page = useGrowthPage()
  const { articles, tasks } = useGrowth(({ growth }) => growth)
  const loading = useGrowth(state => state.loading)
  // An empty list after a failed load doesn't prove that there are no articles, so the invitation
  // to start writing is held back.
  const failed = useGrowth(state => state.error !== '')
  // Deleting names its article in `renaming` too. Without this check the rename form would open in
  // the row behind the delete dialog.
  const asking = useGrowth(({ dialog }) => dialog === 'delete')
  const renaming = useGrowth(state => state.renaming)
  // Takes the focus when the control that had it is gone; `tabIndex={-1}` on the list makes that
  // possible without adding a tab stop.
  const list = useRef<HTMLUListElement>(null)
  // The form, and an article that is deleted, take along what had the focus.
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
              <ArticleRow article={article} task={newestTask(tasks, article.articleId)} />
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

/**
 * `task` is null for an article without a generation; its row then has no status line, and its
 * button offers editing.
 */
function ArticleRow({ article, task }: { article: ArticleSummary; task: PublicTask | null }) {
  const page = useGrowthPage()
  const { articleId, title, words, updatedAt } = article
  // The article and the dialog are set together once the answer is there, so the dialog doesn't
  // open without its content. If the request fails, neither is set.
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
