/*
 * Shows the open article, or a loading or empty state in its place. One editor object is created
 * here and handed to both the toolbar and the panel, fed by the page's saving store and the
 * preview of a running task. The block selection flows back from the editor into the page state.
 * The leave guard is mounted only along with an open article.
 */
import { ArrowLeft } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button, EmptyFace, LoadingFace, Segments } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { EditorPanel, EditorToolbar, useArticleEditor } from '../editor/index.ts'
import { act, useArticle, useCurrentAccount, useGrowth, useGrowthPage } from '../page/context.ts'
import { isBusy, livePreview, seeksTopics } from '../page/tasks.ts'
import { ArticleActions } from './article-actions.tsx'
import { Conversation } from './conversation.tsx'
import { LeaveGuard } from './leave-guard.tsx'
import { WriterSettings } from './writer-settings.tsx'
import './write.css'

/** The open article with its settings, the conversation, the editor and the actions. */
export function WriteView() {
  const page = useGrowthPage()
  const hasArticle = useArticle(article => article !== null)
  const loading = useGrowth(state => state.loading)
  // Tested before loading, so an article that is already open stays on screen while the page is
  // loading.
  if (hasArticle) return <OpenArticle />
  if (loading) return <LoadingFace label="正在打开文章" />
  return (
    <EmptyFace
      title="没有打开的文章"
      text="从“我的文章”打开一篇，或者写一篇新的。"
      action={<Button onClick={act(() => page.startNewArticle())}>开始写作</Button>}
    />
  )
}

type Side = 'settings' | 'conversation'

const sides: { value: Side; label: string }[] = [
  { value: 'settings', label: '设置' },
  { value: 'conversation', label: '对话' },
]

function OpenArticle() {
  const page = useGrowthPage()
  const name = useCurrentAccount()?.name || '文章草稿'
  // Also picks the first side: a task other than a topic search opens the conversation, while a
  // topic search or no task opens the settings.
  const task = useGrowth(state => state.task)
  // Worked out from both the task and the article in the saving store, so a change to either can
  // update the preview.
  const preview = usePicked(page.saving.store, open => livePreview(task, open))
  const editor = useArticleEditor(page.saving, preview)
  const { selectedBlockIds } = editor
  // Copies the selection into the page state, where components outside the editor can read it.
  useEffect(() => page.set({ selectedBlocks: selectedBlockIds }), [page, selectedBlockIds])
  /** Which of the two side columns shows in a narrow window. Results that came while the article was closed are there. */
  const [side, setSide] = useState<Side>(task && task.workflow !== 'topic' ? 'conversation' : 'settings')
  // A topic search is left out, so it doesn't pull the user away from the settings.
  const writes = useGrowth(state => isBusy(state) && !seeksTopics(state))
  // Runs when writes changes, not at every render, so the user can switch back to the settings
  // while the generation goes on.
  useEffect(() => {
    // The conversation shows the progress of a generation.
    if (writes) setSide('conversation')
  }, [writes])
  return (
    <section className="growth-write">
      <header>
        <Button variant="ghost" size="sm" onClick={act(page.back)}>
          <ArrowLeft className="icon" />
          返回
        </Button>
        <b className="cut" title={name}>
          {name}
        </b>
        <EditorToolbar editor={editor} />
      </header>
      <div className="sheet columns" data-side={side}>
        <div className="sides">
          <Segments label="写作助手" value={side} options={sides} onChange={next => setSide(next)} />
          <WriterSettings />
          <Conversation />
        </div>
        <EditorPanel editor={editor} />
        <ArticleActions />
      </div>
      <LeaveGuard />
    </section>
  )
}
