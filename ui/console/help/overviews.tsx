/*
 * Draws the two lists that the help pane shows while no article is open: the results of a search
 * and the overview of a group. Neither keeps any state. A press hands an article's or a group's id
 * to the owner, which then switches the view. The results arrive already ordered and with their
 * snippets, whereas the group view picks its own articles from the manual's content.
 */
import { ArrowRight, Bot, Compass, PlugZap, Workflow } from 'lucide-react'
import { Button } from '#ui/kit/parts/index.ts'
import { HELP_CONTENT, HELP_QUICK_STARTS } from './articles/index.ts'
import type { HelpSearchResult } from './search.ts'

const { groups, articles } = HELP_CONTENT
/**
 * An unknown id gives an empty title instead of an error.
 */
const groupTitle = (id: string) => groups.find(group => group.id === id)?.title ?? ''
/**
 * Matched by position with HELP_QUICK_STARTS: Compass goes with 'start', PlugZap with
 * 'channel-overview', Bot with 'ai-staff' and Workflow with 'automation'. Whoever reorders one
 * list has to reorder the other.
 */
const quickIcons = [Compass, PlugZap, Bot, Workflow]

type ResultsViewProps = {
  query: string
  results: readonly HelpSearchResult[]
  onOpen(id: string): void
  onClear(): void
}

/**
 * The query serves the heading alone; the matches were found before. Without results, a hint with
 * example words and a second button for clearing take the place of the count. Both variants have
 * the status role, so that screen readers announce the outcome while the user types.
 */
export const ResultsView = ({ query, results, onOpen, onClear }: ResultsViewProps) => (
  <div className="stack help-list">
    <p className="trail">
      <button type="button" onClick={onClear}>
        帮助中心
      </button>
      <span>搜索结果</span>
    </p>
    <section>
      <h2 className="help-title">搜索“{query}”</h2>
      {results.length > 0 ? (
        <p className="quiet" role="status">
          找到 {results.length} 篇相关说明
        </p>
      ) : (
        <>
          <b role="status">没有找到相关说明</b>
          <p className="quiet">试试平台名称、功能名称，或“留资”“聚光”“签名”等关键词。</p>
          <div className="help-links">
            <Button variant="secondary" onClick={onClear}>
              清空搜索
            </Button>
          </div>
        </>
      )}
      {results.map(({ article, snippet }) => (
        <button key={article.id} type="button" className="help-entry" onClick={() => onOpen(article.id)}>
          <small>{groupTitle(article.group)}</small>
          <b className="beside">
            {article.title}
            <ArrowRight className="icon" />
          </b>
          <span>{snippet}</span>
        </button>
      ))}
    </section>
  </div>
)

type GroupViewProps = { groupId: string; onArticle(id: string): void; onGroup(id: string): void }

/**
 * The 'start' group opens with the quick-start cards, which bring the main title along; its own
 * heading then takes the smaller style. For the other groups the group's title is the main one.
 */
export function GroupView({ groupId, onArticle, onGroup }: GroupViewProps) {
  // Keeps the reading order of the manual. A group without articles shows a count of 0 and an
  // empty list.
  const own = articles.filter(({ group }) => group === groupId)
  // Follows the order of the ids, not that of the manual, and an id without an article is left
  // out. The later cards then move up and take other icons: without 'channel-overview', 'ai-staff'
  // would be at place 1 and get PlugZap.
  const quick = HELP_QUICK_STARTS.flatMap(id => articles.find(article => article.id === id) ?? [])
  return (
    <div className="stack help-list">
      <p className="trail">
        <span>帮助中心</span>
        <span>{groupTitle(groupId)}</span>
      </p>
      {groupId === 'start' && (
        <section className="stack">
          <h2 className="help-title">从第一条咨询，到持续服务</h2>
          <p className="quiet">了解渠道、知识、AI接待与团队协作，按步骤配置您的业务。</p>
          <div className="help-cards">
            {quick.map(({ id, title, summary }, place) => {
              // A fifth quick start would have no icon of its own and gets the compass.
              const Icon = quickIcons[place] ?? Compass
              return (
                <button key={id} type="button" className="help-card" onClick={() => onArticle(id)}>
                  <Icon className="icon" />
                  <b>{title}</b>
                  <span>{summary}</span>
                  <small className="beside">
                    查看步骤
                    <ArrowRight className="icon" />
                  </small>
                </button>
              )
            })}
          </div>
        </section>
      )}
      <section>
        <h2 className={groupId === 'start' ? 'help-group' : 'help-title'}>{groupTitle(groupId)}</h2>
        <p className="quiet">{own.length} 篇说明</p>
        <div className="help-entries">
          {own.map(({ id, title, summary }) => (
            <button key={id} type="button" className="help-entry" onClick={() => onArticle(id)}>
              <b>{title}</b>
              <span>{summary}</span>
            </button>
          ))}
        </div>
      </section>
      <section>
        <h2 className="help-group">全部主题</h2>
        <div className="help-links">
          {groups.map(({ id, title }) => (
            <Button key={id} variant="outline" size="sm" onClick={() => onGroup(id)}>
              {title}
            </Button>
          ))}
        </div>
      </section>
    </div>
  )
}
