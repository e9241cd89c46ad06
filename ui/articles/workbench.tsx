/*
 * Renders the start page: the choice of an account with the button for a new article, the tools,
 * and the latest articles. The components read the shared growth state through selectors and send
 * clicks back through the page object, wrapped in `act`. They keep no state of their own, so what
 * is chosen here outlives a render of this view and is there for the code that starts an article.
 */
import { BadgeCheck, ChartLine, Eraser, FileText, type LucideIcon, PenLine, Plus } from 'lucide-react'
import { untitled } from '#common/articles/records.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import { Button, Field, NativeSelect, PageHead } from '#ui/kit/parts/index.ts'
import { act, useGrowth, useGrowthPage } from './page/context.ts'
import { currentTask, taskStatusText } from './page/tasks.ts'
import './workbench.css'

/**
 * `view` is what `openView` receives on a click, so it should be a key of the page's view map; an
 * unknown value would show the workbench again.
 */
type Tool = { view: string; title: string; text: string; Icon: LucideIcon }

/**
 * Several tools lead to the same view, so `view` can't identify an entry. The title serves as the
 * list key and has to stay unique.
 */
const tools: Tool[] = [
  { view: 'accounts', title: '公众号管理', text: '绑定公众号，查看授权、数据与诊断', Icon: BadgeCheck },
  { view: 'accounts', title: '全平台数据分析', text: '跨平台聚合 · 趋势洞察 · 竞品分析', Icon: ChartLine },
  { view: 'accounts', title: '写作风格训练', text: '训练专属文风，让文章更像你写的', Icon: PenLine },
  { view: 'deai', title: '降AI味', text: '检测与改写，让表达更自然', Icon: Eraser },
]

const steps = ['① 确定选题', '② AI写作', '③ 编辑排版', '④ 同步草稿']

/** "工作台": the start page of the articles. */
export function Workbench() {
  const page = useGrowthPage()
  return (
    <section className="growth-workbench">
      <div>
        <p className="small quiet">公众号获客</p>
        <PageHead
          title="工作台"
          actions={
            <Button variant="outline" size="sm" onClick={act(() => page.openView('articles'))}>
              我的文章
            </Button>
          }
        />
      </div>
      <div className="sheet hero">
        <div className="words">
          <p className="small quiet">从起号到爆款</p>
          <h2>创作公号文章</h2>
          <p>选好主题，把想法写成下一篇公众号文章。</p>
          <p className="small quiet phrases">{steps.join('　›　')}</p>
        </div>
        <ModeDrawing name="article" />
        <Start />
      </div>
      <ul className="tools">
        {tools.map(({ view, title, text, Icon }) => (
          <li key={title}>
            <button type="button" className="sheet" onClick={act(() => page.openView(view))}>
              <Icon className="icon" />
              <span>
                <b>{title}</b>
                <span className="small quiet">{text}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
      <RecentArticles />
    </section>
  )
}

/**
 * The select is controlled by the shared state: a choice is written to `accountId` at once and
 * read back from there. The empty string stands for no account. `startNewArticle` is called
 * without arguments, so the choice isn't handed over here but waits in the state.
 */
function Start() {
  const page = useGrowthPage()
  const accounts = useGrowth(({ growth }) => growth.accounts)
  const accountId = useGrowth(state => state.accountId)
  return (
    <div className="start">
      <Field label="为哪个公众号创作？">
        <NativeSelect value={accountId} onChange={({ target }) => page.set({ accountId: target.value })}>
          <option value="">暂不关联公众号</option>
          {accounts.map(({ accountId, name }) => (
            <option key={accountId} value={accountId}>
              {name}
            </option>
          ))}
        </NativeSelect>
      </Field>
      <Button size="lg" onClick={act(() => page.startNewArticle())}>
        开始写作
      </Button>
      <Button variant="link" onClick={act(() => page.openView('accounts'))}>
        管理已绑定的公众号 ›
      </Button>
    </div>
  )
}

/**
 * Shows the first three articles in the order in which the state holds them. Nothing is sorted
 * here, so the newest must already come first: of five articles, the last two appear only behind
 * the link to the whole list.
 */
function RecentArticles() {
  const page = useGrowthPage()
  const { accounts, articles, tasks } = useGrowth(({ growth }) => growth)
  // An empty list proves nothing while loading or after an error. The invitation to write a first
  // article therefore needs all three: no articles, no loading and no error. Otherwise a user with
  // articles would briefly be told to create the first one.
  const loading = useGrowth(state => state.loading)
  // Just the presence of an error counts here; its text is shown by the banner above the view.
  const failed = useGrowth(state => state.error !== '')
  // `||` rather than `??` lets the fallback cover an empty name too, besides an article without an
  // account and an account that is no longer in the list.
  const nameOf = (accountId: string | null) =>
    accounts.find(account => account.accountId === accountId)?.name || '文章草稿'
  return (
    <section className="recent">
      <header className="beside">
        <h2>最近文章</h2>
        <Button variant="link" className="push" onClick={act(() => page.openView('articles'))}>
          查看全部 →
        </Button>
      </header>
      <ul>
        {articles.slice(0, 3).map(({ articleId, accountId, title, words }) => {
          // An article without a current task simply gets no status line.
          const task = currentTask(tasks, articleId)
          return (
            <li key={articleId}>
              <button type="button" className="sheet" onClick={act(() => page.openArticle(articleId))}>
                <FileText className="icon" />
                <span>
                  <b className="cut" title={title}>
                    {title || untitled}
                  </b>
                  <span className="small quiet beside">
                    <span className="cut">
                      {nameOf(accountId)} · {words} 字
                    </span>
                    <span className="push">继续编辑</span>
                  </span>
                  {task && <span className="small state">{taskStatusText(task)}</span>}
                </span>
              </button>
            </li>
          )
        })}
        {articles.length === 0 && !loading && !failed && (
          <li>
            <button type="button" className="sheet" onClick={act(() => page.startNewArticle())}>
              <Plus className="icon" />
              <b>创作第一篇文章</b>
            </button>
          </li>
        )}
      </ul>
    </section>
  )
}
