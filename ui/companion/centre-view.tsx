/*
 * Draws the page on which the user starts a conversation with the mentor or turns to the account
 * diagnosis. The open tab, the category and the search text live in the page's shared state:
 * components read them through `useCompanion` and write them through `set`, so none of them
 * depends on a component staying mounted. The header's button and the listed questions both end in
 * `chat`, which gets the prompt as text.
 */
import { Briefcase, Lightbulb, type LucideIcon, Target, TrendingUp, User, Video } from 'lucide-react'
import { PersonaPortrait } from '#ui/kit/drawings/index.ts'
import { Button, Choices, EmptyFace, SearchInput, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { DiagnosisTab } from './diagnosis/diagnosis-tab.tsx'
import { useCompanion, useCompanionPage } from './page/context.ts'
import { MENTOR_QUESTION_CATEGORIES, MENTOR_QUESTIONS, type QuestionCategoryId } from './questions.ts'
import './centre-view.css'

/** "导师陪跑": questions that open a conversation with the mentor, and the diagnosis of the user's account. */
export function CentreView() {
  const { set, chat } = useCompanionPage()
  const tab = useCompanion(state => state.centreTab)
  return (
    <section className="companion-centre">
      <header className="sheet mentor-hero">
        <PersonaPortrait persona="mentor" label="Kessa老师" size={144} />
        <div className="stack">
          <p className="small quiet">Kessa老师 · 你的 IP 陪跑导师</p>
          <h1>导师陪跑</h1>
          <p>
            从一个问题，到下一条好内容，
            <br />
            每一步，我陪你一起做。
          </p>
        </div>
        <Button
          size="lg"
          variant={tab === 'questions' ? 'default' : 'outline'}
          onClick={() => void chat('请结合我的上下文，帮我梳理接下来的 IP 内容方向。')}
        >
          和Kessa聊聊
        </Button>
      </header>
      <Tabs value={tab} onValueChange={value => set({ centreTab: value as typeof tab })}>
        <TabList aria-label="导师陪跑">
          <Tab value="questions">陪跑问题</Tab>
          <Tab value="diagnosis">账号诊断</Tab>
        </TabList>
        <TabPanel value="questions">
          <Questions />
        </TabPanel>
        <TabPanel value="diagnosis">
          <DiagnosisTab />
        </TabPanel>
      </Tabs>
    </section>
  )
}

/**
 * `Questions` takes 'all' as "no filter", so it has to stay the same word in both places.
 */
const categories = [
  { value: 'all', label: '全部' },
  ...MENTOR_QUESTION_CATEGORIES.map(({ id, name }) => ({ value: id, label: name })),
]

function Questions() {
  const { set, chat } = useCompanionPage()
  const category = useCompanion(state => state.category)
  const search = useCompanion(state => state.questionSearch)
  // Spaces around the search don't count for the match, but the field keeps them because it shows
  // `search` itself. Trimming on input instead would swallow the space between two words while
  // they are being typed.
  const wanted = search.trim()
  // Both conditions must hold. With nothing typed, `includes` is true for each title and the
  // category alone decides. The match is case-sensitive and looks at titles, not at prompts.
  const questions = MENTOR_QUESTIONS.filter(
    question => (category === 'all' || question.category === category) && question.title.includes(wanted),
  )
  return (
    <>
      <header className="questions-head">
        <div>
          <h2>你正在遇到什么问题？</h2>
          <p className="quiet">选一道问题，我陪你一起聊清楚。</p>
        </div>
        <SearchInput
          aria-label="搜索陪跑问题"
          placeholder="搜一个你关心的问题"
          value={search}
          onChange={({ target }) => set({ questionSearch: target.value })}
        />
      </header>
      <Choices label="问题分类" value={category} options={categories} onChange={value => set({ category: value })} />
      {questions.length === 0 && <EmptyFace title="没有找到这样的问题" text="换个词试试，或者直接和Kessa聊聊。" />}
      <ul className="questions">
        {questions.map(({ id, category: kind, title, prompt }) => (
          <li key={id}>
            <button type="button" className="sheet" onClick={() => void chat(prompt)}>
              <CategoryIcon id={kind} />
              <b>{title}</b>
              <span className="small">和Kessa聊聊</span>
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}

/**
 * The `Record` type demands an icon for each category id, so a new category fails type checking
 * until it gets one here.
 */
const icons: Record<QuestionCategoryId, LucideIcon> = {
  position: Target,
  persona: User,
  content: Lightbulb,
  shoot: Video,
  growth: TrendingUp,
  business: Briefcase,
}

function CategoryIcon({ id }: { id: QuestionCategoryId }) {
  // The capital matters: JSX would take a lower-case name for an HTML tag.
  const Icon = icons[id]
  return <Icon className="icon" aria-hidden="true" />
}
