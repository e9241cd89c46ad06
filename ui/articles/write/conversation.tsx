import { ChevronDown, Plus } from 'lucide-react'
import { memo, useId, useMemo, useState } from 'react'
import { type ArticleBlock, plainText, visibleChars } from '#common/articles/blocks.ts'
import { type ArticleMessage, untitled } from '#common/articles/records.ts'
import type { GrowthTitle, PublicTask } from '#common/articles/tasks.ts'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { act, useAct, useArticle, useGeneration, useGrowth, useGrowthPage } from '../page/context.ts'
import { isActiveTask, isBusy, isWaiting } from '../page/tasks.ts'
import { askedTask, OutsideLink, TaskProgressBar, TaskProgressPanel, useFollowEnd } from '../tasks/progress-panel.tsx'
import { Composer } from './composer.tsx'

/** The conversation with the writing assistant. */
export const Conversation = memo(() => {
  const page = useGrowthPage()
  const title = useArticle(article => article?.title)
  const name = title && title !== untitled ? title : '新建写作'
  return (
    <aside className="conversation" aria-label="写作对话">
      <header className="beside">
        <h2 className="cut" title={name}>
          {name}
        </h2>
        <Button variant="ghost" size="sm" className="push" onClick={act(() => page.startNewArticle())}>
          <Plus className="icon" />
          新建
        </Button>
      </header>
      <Messages />
      <Composer />
    </aside>
  )
})

function Messages() {
  const { cancel } = useGeneration()
  const messages = useArticle(article => article?.messages)
  const sources = useArticle(article => article?.sourceRefs)
  const task = useGrowth(state => state.task)
  const starting = useGrowth(state => state.starting !== null)
  const busy = useGrowth(isBusy)
  const follow = useFollowEnd<HTMLDivElement>()

  const isTold = messages?.some(message => message.role === 'assistant' && message.resultKey === task?.key)
  const followed = starting ? askedTask : !isTold && task
  const written = !starting && !isTold && isActiveTask(task) ? task?.preview : null
  return (
    <>
      <div className="messages" {...follow}>
        {messages?.map((message, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: messages have no id and are only appended
          <Message key={at} message={message} place={at + 1} />
        ))}
        {!messages?.length && !busy && <Beginning />}
        {!starting && task?.status === 'failed' && task.message && (
          <Failure title="本次没有完成" cause={task.message} />
        )}
        {followed && <TaskProgressPanel task={followed} />}
        {written && written.blocks.length > 0 && (
          <MessagePreview live label="正在生成的文案" title={written.title} blocks={written.blocks} />
        )}
        {sources && sources.length > 0 && (
          <details className="more sources">
            <summary>
              参考资料 {sources.length}
              <ChevronDown className="icon" />
            </summary>
            <ul>
              {sources.map(({ title, url }) => (
                <li key={url}>
                  <OutsideLink url={url}>{title || url}</OutsideLink>
                </li>
              ))}
            </ul>
          </details>
        )}
        {task && !starting && !isTold && <Review task={task} />}
      </div>
      <TaskProgressBar task={starting ? askedTask : task} onCancel={starting ? undefined : cancel} />
    </>
  )
}

/** Memoised: isn't rendered again while a later message streams in. */
const Message = memo(({ message, place }: { message: ArticleMessage; place: number }) => {
  const busy = useGrowth(isBusy)
  const key = message.role === 'assistant' ? message.resultKey : ''
  const task = useGrowth(state =>
    state.task?.key === key ? state.task : state.growth.tasks.find(each => each.key === key),
  )
  const article = (isActiveTask(task) && task?.preview) || task?.result
  return (
    <>
      {task && <TaskProgressPanel task={task} />}
      {article?.blocks ? (
        <MessagePreview label={`文章预览 ${place}`} title={article.title || message.content} blocks={article.blocks} />
      ) : (
        <p className={message.role === 'user' ? 'bubble ours' : 'bubble'}>{message.content}</p>
      )}
      {task && task.mediaFailures > 0 && !busy && <MissingPictures task={task} />}
      {task?.status === 'succeeded' && task.replacedRevisionId && !task.withdrawn && !busy && (
        <ReplacedText task={task} />
      )}
      {task?.result?.titles && <MadeTitles titles={task.result.titles} />}
      {task && <Review task={task} />}
    </>
  )
})

/** Reopens the dialog of the titles, which opens by itself only right after they were generated. */
function MadeTitles({ titles }: { titles: GrowthTitle[] }) {
  const page = useGrowthPage()
  return (
    <Button variant="outline" size="sm" onClick={() => page.set({ titles, dialog: 'titles' })}>
      选择标题
    </Button>
  )
}

function ReplacedText({ task }: { task: PublicTask }) {
  const { restore } = useGeneration()
  const [bringBack, restoring] = useAct(() => restore(task))
  return (
    <Button variant="outline" size="sm" busy={restoring} onClick={bringBack}>
      恢复生成前的正文
    </Button>
  )
}

function MissingPictures({ task }: { task: PublicTask }) {
  const { retryMedia } = useGeneration()
  const [retry, retrying] = useAct(() => retryMedia(task))
  return (
    <Button variant="outline" size="sm" busy={retrying} onClick={retry}>
      重试未完成的配图（{task.mediaFailures}）
    </Button>
  )
}

/** Shown before the first message: the article's text, or a hint how to start. */
function Beginning() {
  const article = useArticle(article => article)
  if (article?.blocks.length)
    return <MessagePreview label="当前文章文案" title={article.title} blocks={article.blocks} />
  return (
    <div className="beginning">
      <h3>选择一个选题或直接输入开始</h3>
      <p className="small quiet">支持 AI 智能选题、自定义输入、文章仿写或直接输入主题</p>
    </div>
  )
}

/** Why a result isn't in the article. */
function reasonOf({ withdrawn, status, message }: PublicTask): string {
  if (!withdrawn) return message
  return status === 'succeeded' ? '已恢复生成前的正文，生成结果已保留' : '正文已写好，生成结果已保留'
}

/**
 * A result that isn't in the article: it has changed meanwhile, the user should compare, he took the former text back, or
 * the generation ended before its last step.
 */
function Review({ task }: { task: PublicTask }) {
  const { accept } = useGeneration()
  const busy = useGrowth(isBusy)
  const [use, using] = useAct(() => accept(task))
  if (!isWaiting(task)) return null
  return (
    <section className="review" aria-label="待确认的生成结果">
      <p>{reasonOf(task)}</p>
      <Button variant="secondary" size="sm" busy={using} disabled={busy} onClick={use}>
        使用生成结果
      </Button>
    </section>
  )
}

type PreviewProps = {
  label: string
  title: string
  blocks: readonly ArticleBlock[]
  /** The text is streaming in: shows its end instead of its beginning. */
  live?: boolean
}

/** An article in the conversation, as plain text. Only its beginning shows until it is unfolded. */
function MessagePreview({ label, title, blocks, live = false }: PreviewProps) {
  const id = useId()
  const [open, setOpen] = useState(false)
  const words = useMemo(() => visibleChars(blocks), [blocks])
  const paragraphs = useMemo(() => [title.trim(), ...plainText(blocks).split('\n\n')].filter(Boolean), [title, blocks])
  const head = (
    <>
      <b>文章预览</b>
      <span className="small quiet push">{words} 字</span>
    </>
  )
  return (
    <section className="message-preview" aria-label={label} data-live={live || undefined}>
      {live ? (
        <header className="beside">{head}</header>
      ) : (
        <button type="button" className="beside" aria-expanded={open} aria-controls={id} onClick={() => setOpen(!open)}>
          {head}
          <ChevronDown className="icon arrow" />
        </button>
      )}
      <div id={id}>
        {/* One element for each paragraph: appending to the last one doesn't trigger a layout of the others. */}
        <div>
          {paragraphs.map((text, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no id
            <p key={at}>{text}</p>
          ))}
        </div>
      </div>
    </section>
  )
}
