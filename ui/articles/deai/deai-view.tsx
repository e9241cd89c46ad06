/*
 * Shows a source text beside its rewrite, has either one scored or the source rewritten, and
 * compares the scores. The open article is the shared state: the source is its writing.reference,
 * the rewrite is the text of its blocks, and edits to both go back through saving.editArticle.
 * Tool looks up the scores in the article's tasks for the texts as they stand now, and Running
 * shows progress for a task that belongs to one of them.
 */
import { type ReactNode, useId, useMemo, useState } from 'react'
import { type ArticleBlock, plainText } from '#common/articles/blocks.ts'
import type { ExpressionReport } from '#common/articles/tasks.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Failure, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { lengthNote } from '../page/brief.ts'
import { useAct, useArticle, useGeneration, useGrowth, useGrowthPage } from '../page/context.ts'
import { isBusy, tasksOf } from '../page/tasks.ts'
import { askedTask, TaskProgressPanel } from '../tasks/progress-panel.tsx'
import { LeaveGuard } from '../write/leave-guard.tsx'
import {
  blocksOfText,
  type Rewrites,
  rewriteScore,
  scoreChange,
  scoreRating,
  sourceScore,
  withSource,
} from './scores.ts'
import './deai.css'

/**
 * One shared array, because useRewrite compares blocks by identity and uses them as a memo
 * dependency; a fresh [] on each render would count as a change.
 */
const noBlocks: ArticleBlock[] = []

/** "降AI味": a text and its rewrite side by side, and how mechanical each of them reads. */
export function DeaiView() {
  // With no article open, the loading face shows only while one is being loaded; otherwise the
  // heading stands alone.
  const hasArticle = useArticle(article => article !== null)
  const loading = useGrowth(state => state.loading)
  return (
    <section className="deai">
      <PageHead title="降 AI 味 · 智能检测与改写" />
      {hasArticle ? <Tool /> : loading && <LoadingFace label="正在打开文章" />}
      <LeaveGuard />
    </section>
  )
}

/** The rewritten text as the user typed it: converting it to blocks and back would lose trailing empty lines. */
function useRewrite() {
  const { saving } = useGrowthPage()
  const blocks = useArticle(article => article?.blocks) ?? noBlocks
  const [typed, setTyped] = useState({ text: '', blocks: noBlocks })
  const stored = useMemo(() => plainText(blocks), [blocks])
  function edit(text: string) {
    const blocks = blocksOfText(text)
    setTyped({ text, blocks })
    // The very array remembered in typed goes into the article, which is how the hook recognises
    // its own edit afterwards.
    saving.editArticle({ blocks })
  }
  // The typed text counts only while the article holds the array that was made from it. Once other
  // blocks take their place, from a generation for example, the identity check fails and the text
  // of the stored blocks shows instead.
  return [typed.blocks === blocks ? typed.text : stored, edit] as const
}

function Tool() {
  const { saving } = useGrowthPage()
  const { start } = useGeneration()
  const articleId = useArticle(article => article?.articleId ?? '')
  const source = useArticle(article => article?.writing?.reference ?? '')
  const [rewrite, editRewrite] = useRewrite()
  const busy = useGrowth(isBusy)
  // starting comes first because the task in the state may still be the previous one until the new
  // one exists, and its workflow would give the button the wrong label.
  const doing = useGrowth(({ starting, task }) => starting ?? task?.workflow)
  const growth = useGrowth(state => state.growth)
  const task = useGrowth(state => state.task)
  // The scores below depend on this list and on the text, so they are looked up again when a task
  // changes or the text is edited.
  const tasks = useMemo(() => tasksOf({ task, growth }, articleId), [task, growth, articleId])
  const before = useMemo(() => sourceScore(tasks, source), [tasks, source])
  const after = useMemo(() => rewriteScore(tasks, rewrite), [tasks, rewrite])

  // State without a setter: the initialiser runs once, and the same Map goes to withSource at each
  // edit for as long as Tool is mounted.
  const [rewrites] = useState<Rewrites>(() => new Map())
  // Reads the article from the store at the moment of the edit, so withSource doesn't start from
  // one that an earlier render captured.
  const editSource = (reference: string) =>
    saving.editArticle(withSource(saving.store.read().article, reference, rewrites))
  const [copy, copying] = useAct(async () => {
    const bridge = getDesktopBridge()
    // Where the bridge has no copyMentorReply, the action ends quietly: nothing is copied and no
    // toast appears. Below, the toast waits for the copy, so a failed one isn't reported as done.
    if (!('copyMentorReply' in bridge)) return
    await bridge.copyMentorReply(rewrite)
    toast.success('已复制')
  })
  // Any workflow but 'detect' reads as rewriting; the label is used only while busy.
  const working = doing === 'detect' ? '正在检测…' : '正在改写…'
  // While a generation runs, both texts are read-only and the detect buttons are disabled, but the
  // rewrite button shows as busy instead. Texts are trimmed only to see whether there is anything
  // to send; what is sent is the text as it stands.
  return (
    <>
      <Running texts={[source, rewrite]} />
      <div className="texts">
        <TextPanel
          title="原文"
          placeholder="粘贴需要检测或改写的文章内容..."
          text={source}
          length={lengthNote(source, '字')}
          busy={busy}
          score={before?.score}
          onChange={editSource}
        >
          <Button
            variant="outline"
            size="sm"
            disabled={busy || !source.trim()}
            onClick={() =>
              void start('detect', {
                instruction: '看看这篇文章哪些地方读起来生硬，给出具体建议。',
                sourceText: source,
              })
            }
          >
            检测分数
          </Button>
          <Button
            size="sm"
            busy={busy}
            disabled={!busy && !source.trim()}
            onClick={() =>
              void start('deai', { instruction: '帮我写得自然一点，保留原意和具体信息。', sourceText: source })
            }
          >
            {busy ? working : '开始改写'}
          </Button>
        </TextPanel>
        <TextPanel title="改写结果" text={rewrite} busy={busy} score={after?.score} onChange={editRewrite}>
          <Button
            variant="outline"
            size="sm"
            disabled={busy || !rewrite.trim()}
            onClick={() =>
              void start('detect', { instruction: '看看改写后哪些地方还可以更自然。', sourceText: rewrite })
            }
          >
            检测分数
          </Button>
          <Button variant="outline" size="sm" disabled={rewrite === ''} busy={copying} onClick={copy}>
            复制
          </Button>
        </TextPanel>
      </div>
      {(before || after) && <Scores before={before} after={after} />}
    </>
  )
}

/** The progress of the generation that works on one of these texts. */
function Running({ texts }: { texts: string[] }) {
  const { cancel } = useGeneration()
  const busy = useGrowth(isBusy)
  const starting = useGrowth(state => state.starting !== null)
  const task = useGrowth(state => state.task)
  // Until the order has become a task, askedTask stands in for it, without a way to cancel since
  // there is no key to cancel by.
  if (starting) return <TaskProgressPanel task={askedTask} />
  // A task belongs here only if its sourceText equals one of the two texts exactly. A task without
  // one shows nothing, and neither does one whose text has been changed since.
  if (!task?.sourceText || !texts.includes(task.sourceText)) return null
  // Cancelling is offered only while busy, and a failure shows only if the task brought a message.
  return (
    <>
      <TaskProgressPanel task={task} onCancel={busy ? () => cancel(task.key) : undefined} />
      {task.status === 'failed' && task.message && <Failure title="本次没有完成" cause={task.message} />}
    </>
  )
}

type TextPanelProps = {
  title: string
  placeholder?: string
  text: string
  /** The text's length in words, where it has a limit. */
  length?: string
  /** Read-only while a model works on the text. */
  busy: boolean
  /**
   * Undefined shows as a dash, while a score of 0 shows as 0.
   */
  score: number | undefined
  onChange(text: string): void
  /** The buttons below the text. */
  children: ReactNode
}

/** One of the two texts side by side, with its score. */
export function TextPanel({
  title,
  placeholder,
  text,
  length = `${text.length} 字`,
  busy,
  score,
  onChange,
  children,
}: TextPanelProps) {
  // Two panels stand on the same page, so each needs its own id for the heading that labels both
  // its section and its textarea.
  const heading = useId()
  return (
    <section className="sheet text" aria-labelledby={heading}>
      <header className="beside">
        <h2 id={heading}>{title}</h2>
        <span className="small quiet push">{length}</span>
      </header>
      <textarea
        aria-labelledby={heading}
        placeholder={placeholder}
        readOnly={busy}
        value={text}
        onChange={({ target }) => onChange(target.value)}
      />
      <footer className="beside">
        <span className="quiet" title="机械表达特征评分，分数越低越自然">
          表达评分　<b>{score ?? '—'}</b>
        </span>
        <div className="beside push">{children}</div>
      </footer>
    </section>
  )
}

/**
 * Null stands for a text without a report. Tool renders Scores only if at least one of the two
 * exists.
 */
type ScoresProps = { before: ExpressionReport | null; after: ExpressionReport | null }

/** Both scores and their parts; after a rewrite each bar also shows the new value. */
function Scores({ before, after }: ScoresProps) {
  // The parts follow the report on the source. If only the rewrite has been scored, the upper row
  // shows a dash and a score but no bars appear. The rewrite's parts are matched by name, so their
  // order in the report doesn't matter.
  return (
    <section className="sheet scores" aria-label="表达评分">
      <div className="compared">
        <p>
          <span className="small quiet">改写前表达评分</span>
          <b>{before?.score ?? '—'}</b>
        </p>
        <p className="change">{scoreChange(before?.score, after?.score)}</p>
        <p>
          <span className="small quiet">改写后表达评分</span>
          <b>{after?.score ?? '—'}</b>
          {after && <span className="badge done">{scoreRating(after.score)}</span>}
        </p>
      </div>
      {before && before.dimensions.length > 0 && (
        <div className="dimensions">
          <ul>
            {before.dimensions.map(({ name, score, evidence }) => (
              <li key={name}>
                {/* All four parts stay visible; a press unfolds a long reason. */}
                <details>
                  <summary>
                    <b>{name}</b>
                    <Bar before={score} after={after?.dimensions.find(each => each.name === name)?.score} />
                    <span>{score}/25</span>
                    <span className="small quiet evidence" title={evidence}>
                      {evidence}
                    </span>
                  </summary>
                </details>
              </li>
            ))}
          </ul>
          <p className="small">{before.summary}</p>
        </div>
      )}
    </section>
  )
}

/**
 * A part counts up to 25, which fills the bar: 10 gives 40%.
 */
const share = (score: number) => `${(score / 25) * 100}%`

/**
 * Hidden from screen readers, since the source's score stands beside it as text. Only undefined
 * leaves out the second bar; a new score of 0 still gets one, with no width.
 */
const Bar = ({ before, after }: { before: number; after: number | undefined }) => (
  <span className="bar" aria-hidden="true">
    <i style={{ width: share(before) }} />
    {after !== undefined && <i className="after" style={{ width: share(after) }} />}
  </span>
)
