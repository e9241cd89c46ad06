/*
 * Asks for topic suggestions, lists them as cards and takes the chosen one over into the writer's
 * settings. TopicBrief starts the generation and follows its progress through the growth state,
 * and TopicCard writes the choice to two places: the whole topic to the page state and its title
 * to the article's settings.
 */
import { useEffect, useRef } from 'react'
import type { GrowthTopic } from '#common/articles/tasks.ts'
import { Button, onEnter, Textarea } from '#ui/kit/parts/index.ts'
import { useArticle, useGeneration, useGrowth, useGrowthPage } from '../page/context.ts'
import { isBusy, seeksTopics, topicsOf } from '../tasks/rules.ts'
import { writerReady } from './settings.ts'
import { useWriterSettings } from './use-settings.ts'

const anyTopic = '结合我的业务背景和公众号定位，推荐5个适合公众号的选题。'

/** "AI 选题": five suggestions to write about. */
export function TopicBrief() {
  const generation = useGeneration()
  const [settings, change] = useWriterSettings()
  const { direction } = settings
  const articleId = useArticle(article => article?.articleId ?? '')
  /** The next step is another one once there is something to write about. */
  const isNext = useArticle(article => !article?.blocks.length) && !writerReady(settings)
  const topics = useGrowth(state => topicsOf(state, articleId))
  const busy = useGrowth(isBusy)
  const seeking = useGrowth(seeksTopics)
  // A blank direction isn't an error: the general request for five topics takes its place.
  const seek = () => void generation.start('topic', { instruction: direction.trim() || anyTopic })
  const heading = useRef<HTMLHeadingElement>(null)
  // Holds what seeking was when the effect last ran, in a ref because a change to it needs no new
  // render.
  const sought = useRef(false)
  useEffect(() => {
    // What was waited for comes into sight.
    if (sought.current && !seeking && topics.length > 0) heading.current?.scrollIntoView({ behavior: 'smooth' })
    // Has to come after the check above, which compares the earlier value with the present one.
    // When seeking goes from true to false and there are topics, the heading scrolls into view
    // once; topics that were already there on opening don't cause a scroll.
    sought.current = seeking
  }, [seeking, topics])
  // Line breaks in the direction, as from pasted text, turn into one space per run, so "a\n\nb"
  // becomes "a b". The button is disabled only when something other than the search for topics is
  // running; during the search it shows as busy instead.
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

function TopicCard({ topic }: { topic: GrowthTopic }) {
  const page = useGrowthPage()
  // Compared by title, so a card stays chosen when an equal topic arrives as a new object. Picking
  // one of the alternative titles changes only settings.title, which leaves this card chosen and
  // its list open.
  const chosen = useGrowth(state => state.topic?.title === topic.title)
  const [settings, change] = useWriterSettings()
  const { title, angle, emotion, genre, relevance, score, titles } = topic
  // Sets the title back to the topic's main one, even if an alternative was picked before.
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
