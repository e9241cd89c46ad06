/*
 * Collects what the article is to be about, in one of three ways that all write to the same writer
 * settings. A suggested topic fills in the title, the user's own words fill title, angle and
 * outline, and an imitation fills the reference. The chosen topic itself lives in the shared
 * growth state, apart from the settings. Suggestions come from a generation: starting one marks
 * the state as seeking, and its topics appear in the list when they arrive.
 */
import { useEffect, useRef } from 'react'
import type { GrowthTopic } from '#common/articles/tasks.ts'
import { Button, Field, Input, onEnter, Segments, Tab, TabList, TabPanel, Tabs, Textarea } from '#ui/kit/parts/index.ts'
import { briefTabs, lengthNote, writerReady } from '../page/brief.ts'
import { useArticle, useGeneration, useGrowth, useGrowthPage, useWriterSettings } from '../page/context.ts'
import { isBusy, seeksTopics, topicsOf } from '../page/tasks.ts'

/** The brief of the article: a suggested topic, the user's own words, or an article to imitate. */
export function BriefTabs() {
  const page = useGrowthPage()
  const [{ tab }, change] = useWriterSettings()
  const tabs = useRef<HTMLDivElement>(null)
  // Tabs work with strings, so the value is the index in `briefTabs` as text: '1' selects
  // `briefTabs[1]`. The panels are tied to the same indexes, so reordering `briefTabs` means
  // reordering the panels.
  function open(place: string) {
    // In a small window the opened panel would be below the visible area.
    tabs.current?.scrollIntoView({ behavior: 'smooth' })
    // Drops the chosen topic when the way of writing changes. The title it has put into the
    // settings stays and can be edited under the other tab.
    page.set({ topic: null })
    change({ tab: briefTabs[Number(place)] })
  }
  return (
    <Tabs ref={tabs} className="brief" value={String(briefTabs.indexOf(tab))} onValueChange={open}>
      <TabList aria-label="写作方式">
        {briefTabs.map((each, place) => (
          <Tab key={each} value={String(place)}>
            {each}
          </Tab>
        ))}
      </TabList>
      <TabPanel value="0">
        <TopicBrief />
      </TabPanel>
      <TabPanel value="1">
        <OwnBrief />
      </TabPanel>
      <TabPanel value="2">
        <Imitation />
      </TabPanel>
    </Tabs>
  )
}

function OwnBrief() {
  // The title is kept to one line: each run of line breaks in typed or pasted text becomes a
  // single space, so "a", two breaks and "b" turn into "a b". The outline keeps its breaks.
  const [{ title, angle, outline }, change] = useWriterSettings()
  return (
    <>
      <Field label="选题或写作方向" hint="写下想写的主题即可，角度和大纲可选；也可以在下方输入写作要求后开始。">
        <Textarea
          rows={2}
          placeholder="例如：新手怎样挑选适合自己的茶，也可以直接输入标题"
          value={title}
          onChange={({ target }) => change({ title: target.value.replace(/[\r\n]+/g, ' ') })}
        />
      </Field>
      <Field label="切入角度">
        <Input placeholder="从哪个角度展开…" value={angle} onChange={({ target }) => change({ angle: target.value })} />
      </Field>
      <Field label="内容大纲（可选）">
        <Textarea
          rows={4}
          placeholder="输入文章大纲..."
          value={outline}
          onChange={({ target }) => change({ outline: target.value })}
        />
      </Field>
    </>
  )
}

/**
 * The values are stored as the `remix` setting and also serve as keys for the remembered texts.
 */
const sources = [
  { value: 'link', label: '粘贴文章链接' },
  { value: 'text', label: '直接粘贴文本' },
]

function Imitation() {
  const [{ remix, reference }, change] = useWriterSettings()
  /** What each source was left with. */
  const left = useRef<Record<string, string>>({})
  // Both sources share the one `reference` setting, so a switch has to swap its content. With link
  // "A", choosing 'text' stores "A" under 'link' and empties the field; after typing "B", going
  // back stores "B" under 'text' and restores "A". The remembered texts last as long as this
  // component stays mounted.
  function choose(next: string) {
    if (next === remix) return
    left.current[remix] = reference
    change({ remix: next, reference: left.current[next] ?? '' })
  }
  const give = ({ target }: { target: { value: string } }) => change({ reference: target.value })
  return (
    <>
      <Segments label="参考来源" value={remix} options={sources} onChange={choose} />
      {remix === 'link' ? (
        <Field label="文章链接 *" hint="点击开始仿写后读取文章内容">
          <Input placeholder="粘贴微信公众号或其他文章链接..." value={reference} onChange={give} />
        </Field>
      ) : (
        <Field label="参考文章内容 *" hint={lengthNote(reference, '字符')}>
          <Textarea rows={8} placeholder="直接粘贴你想仿写的文章内容..." value={reference} onChange={give} />
        </Field>
      )}
    </>
  )
}

const anyTopic = '结合我的业务背景和公众号定位，推荐5个适合公众号的选题。'

/** "AI 选题": five suggestions to write about. */
export function TopicBrief() {
  const generation = useGeneration()
  const [settings, change] = useWriterSettings()
  const { direction } = settings
  const articleId = useArticle(article => article?.articleId ?? '')
  /** Whether finding a topic is the next step: there is neither a text nor anything to write about. */
  const isNext = useArticle(article => !article?.blocks.length) && !writerReady(settings)
  const topics = useGrowth(state => topicsOf(state, articleId))
  const busy = useGrowth(isBusy)
  const seeking = useGrowth(seeksTopics)
  // A direction of nothing but spaces counts as empty and sends the general request; " tea " is
  // sent as "tea".
  const seek = () => void generation.start('topic', { instruction: direction.trim() || anyTopic })
  // Runs again whenever the `topics` array is a new one, so `takeTopics` has to bear repeated
  // calls.
  useEffect(() => {
    if (topics.length > 0) generation.takeTopics()
  }, [topics, generation])
  const heading = useRef<HTMLHeadingElement>(null)
  // Holds `seeking` as it was at the previous run of the effect, to recognise the moment when a
  // search ends. Topics already there on mount therefore don't cause scrolling.
  const sought = useRef(false)
  useEffect(() => {
    // Scrolls to the suggestions as soon as they have arrived.
    if (sought.current && !seeking && topics.length > 0) heading.current?.scrollIntoView({ behavior: 'smooth' })
    // Must come after the check. When `seeking` goes from true to false with five topics present,
    // the ref still says true and the page scrolls; then it is reset. The topics have to arrive in
    // the same update as the end of the search.
    sought.current = seeking
  }, [seeking, topics])
  return (
    <>
      <Textarea
        rows={2}
        aria-label="选题方向（可选）"
        placeholder="输入选题方向，如：产品知识、顾客问题…"
        value={direction}
        onChange={({ target }) => change({ direction: target.value.replace(/[\r\n]+/g, ' ') })}
        onKeyDown={onEnter(seek)}
      />
      <Button variant={isNext ? 'default' : 'outline'} busy={seeking} disabled={busy && !seeking} onClick={seek}>
        {seeking ? '正在选题…' : topics.length > 0 ? '重新选题' : '开始选题'}
      </Button>
      <p className="small quiet">
        点击“开始选题”后生成 5
        个建议。方向可选；留空时依据我的上下文里的行业、产品服务、目标客户等，并结合当前公众号定位推荐。填写方向后优先围绕该方向选题。
      </p>
      <h3 ref={heading}>AI选题</h3>
      {topics.length > 0 ? (
        <ul className="topics" aria-label="AI选题">
          {topics.map(topic => (
            <li key={topic.title}>
              <TopicCard topic={topic} />
            </li>
          ))}
        </ul>
      ) : (
        <p className="small quiet" role="status">
          {seeking ? '正在生成选题，完成后会显示在这里。' : '填写方向或直接点击“开始选题”，再从结果中选择想写的主题。'}
        </p>
      )}
    </>
  )
}

/**
 * A card counts as chosen when its title equals that of the topic in the shared state, so titles
 * must differ within a list.
 */
function TopicCard({ topic }: { topic: GrowthTopic }) {
  const page = useGrowthPage()
  const chosen = useGrowth(state => state.topic?.title === topic.title)
  const [settings, change] = useWriterSettings()
  // A missing relevance or score is shown as a dash, while a value of 0 is shown as 0.
  const { title, angle, emotion, genre, relevance, score, titles } = topic
  // The topic goes to the shared state and its title to the settings. Picking one of the other
  // titles later changes just the settings: with topic "A" and other title "B", the card stays
  // chosen and "B" becomes the title to write under.
  function choose() {
    page.set({ topic })
    change({ title })
  }
  return (
    <div className="topic" data-chosen={chosen || undefined}>
      <button type="button" aria-pressed={chosen} onClick={choose}>
        <b>{title}</b>
        <span className="small">{angle}</span>
        <span className="small quiet">{[emotion, genre].filter(Boolean).join('　')}</span>
        <span className="small quiet" title="基于业务匹配与选题质量的内容评估">
          相关度 {relevance ?? '—'}　综合评分 {score ?? '—'}
        </span>
      </button>
      {chosen && titles.length > 0 && (
        <div className="titles">
          {titles.map(other => (
            <button
              key={other}
              type="button"
              className="row small"
              aria-pressed={settings.title === other}
              onClick={() => change({ title: other })}
            >
              {other}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
