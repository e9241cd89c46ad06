/*
 * Renders the manual from the constant HELP_CONTENT, so nothing here has to be loaded before the
 * text appears. Three states choose what the pane shows, in this order: a query that isn't blank
 * shows the results, otherwise an open article is shown, otherwise the overview of the current
 * group. The openers therefore reset whatever would take precedence over the view that they want.
 * Pages outside the manual are reached through the callbacks of the parent, which also tells the
 * article view what can be opened.
 */
import { ArrowLeft, BookOpen, Headset, X } from 'lucide-react'
import { Suspense, useEffect, useMemo, useRef, useState } from 'react'
import { Button, SearchInput } from '#ui/kit/parts/index.ts'
import { CustomerServiceDialog } from '#ui/kit/support/index.ts'
import type { HelpTarget } from '../places.ts'
import { ArticleView } from './article-view.tsx'
import { HELP_CONTENT } from './articles/index.ts'
import type { HelpArticle } from './content.ts'
import { GroupView, ResultsView } from './overviews.tsx'
import { searchHelpArticles } from './search.ts'
import './help.css'

type HelpCenterProps = {
  onBack(): void
  onOpen(target: HelpTarget): void
  canOpen(target: HelpTarget): boolean
}

/**
 * Taken apart once, outside the component: the content is constant, and the same article objects
 * serve the search, the table of contents and the open article.
 */
const { groups, articles, version } = HELP_CONTENT

/** The console's manual: a table of contents, a search, and links to the pages that the articles describe. */
export function HelpCenter({ onBack, onOpen, canOpen }: HelpCenterProps) {
  // The article object itself, not its id. The table of contents marks the current entry by
  // comparing objects, which works because both come from the same array.
  const [article, setArticle] = useState<HelpArticle | null>(null)
  // Must be the id of an existing group. The group view adds its quick-start cards for this id
  // alone.
  const [groupId, setGroupId] = useState('start')
  const [query, setQuery] = useState('')
  const [contact, setContact] = useState(false)
  const search = useRef<HTMLInputElement>(null)
  const pane = useRef<HTMLElement>(null)
  // The articles never change, so the query is the only dependency.
  const results = useMemo(() => searchHelpArticles(articles, query), [query])
  // A query of spaces isn't a search: the pane keeps its article or group, although the button for
  // clearing is there as soon as the field contains anything.
  const searching = query.trim() !== ''

  // biome-ignore lint/correctness/useExhaustiveDependencies: every new view starts at its top
  useEffect(() => {
    // A jump, whatever scroll behaviour the styles set. The focus check below it spares someone
    // who is typing: the search field is then the active element, not the body.
    pane.current?.scrollTo({ top: 0, behavior: 'instant' })
    // The pressed button has disappeared, so the keyboard focus goes to the text.
    if (document.activeElement === document.body) pane.current?.focus({ preventScroll: true })
  }, [article, groupId, query])

  // Serves the table of contents, the results, the group view and the article view. An id without
  // an article changes nothing.
  function openArticle(id: string) {
    const next = articles.find(each => each.id === id)
    if (!next) return
    setArticle(next)
    // The article may belong to another group than the current one, for example after a search;
    // the table of contents has to unfold the right group.
    setGroupId(next.group)
    // The results take precedence over the article, so they would still cover it if the query
    // stayed.
    setQuery('')
  }
  function openGroup(id: string) {
    // An open article takes precedence over the group view, so it must be closed first.
    setArticle(null)
    setGroupId(id)
    setQuery('')
  }
  // The button that calls this disappears together with the query, so the focus is moved to the
  // field instead of getting lost.
  function clear() {
    setQuery('')
    search.current?.focus()
  }

  // The key on the article view gives every article a fresh instance, so no state is carried over
  // from the previous one. The service dialog is mounted only while it is open, and its Suspense
  // has no fallback: nothing is shown until the dialog has loaded.
  return (
    <div className="help-center">
      <header>
        <Button variant="ghost" size="icon" aria-label="返回AI客服首页" onClick={onBack}>
          <ArrowLeft className="icon" />
        </Button>
        <BookOpen className="icon" aria-hidden="true" />
        <div>
          <h1>帮助中心</h1>
          <p className="small quiet">MorviaAI客服 · 使用手册</p>
        </div>
        <div className="help-search">
          <SearchInput
            ref={search}
            aria-label="搜索帮助中心"
            placeholder="搜索功能、操作步骤或接口字段"
            value={query}
            onChange={event => setQuery(event.target.value)}
            onKeyDown={event => event.key === 'Escape' && setQuery('')}
          />
          {query && (
            <Button variant="ghost" size="icon" aria-label="清空帮助搜索" onClick={clear}>
              <X className="icon" />
            </Button>
          )}
        </div>
        <Button variant="outline" onClick={() => setContact(true)}>
          <Headset className="icon" />
          人工客服
        </Button>
      </header>

      <nav className="scrolls" aria-label="帮助目录">
        <div className="beside">
          <h2>使用指南</h2>
          <small className="quiet push">{articles.length} 篇</small>
        </div>
        {groups.map(({ id, title }) => {
          // Filtered for each group because the count stands beside every title; the entries
          // themselves appear only under the current group.
          const own = articles.filter(({ group }) => group === id)
          return (
            <div key={id}>
              <button
                type="button"
                className="row"
                aria-current={id === groupId || undefined}
                onClick={() => openGroup(id)}
              >
                {title}
                <small className="quiet push">{own.length}</small>
              </button>
              {id === groupId &&
                own.map(each => (
                  <button
                    key={each.id}
                    type="button"
                    className="row article-entry"
                    aria-current={each === article && !searching ? 'page' : undefined}
                    onClick={() => openArticle(each.id)}
                  >
                    {each.title}
                  </button>
                ))}
            </div>
          )
        })}
        <p className="small quiet foot">
          内容更新：{version}
          <br />
          渠道能力以账号实际开通状态为准
        </p>
      </nav>

      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled with the keyboard */}
      <section ref={pane} className="scrolls help-pane" aria-label="帮助正文" tabIndex={0}>
        {searching ? (
          <ResultsView query={query.trim()} results={results} onOpen={openArticle} onClear={clear} />
        ) : article ? (
          <ArticleView
            key={article.id}
            article={article}
            pane={pane}
            canOpen={canOpen}
            onOpenPage={onOpen}
            onArticle={openArticle}
            onGroup={openGroup}
            onContact={() => setContact(true)}
          />
        ) : (
          <GroupView groupId={groupId} onArticle={openArticle} onGroup={openGroup} />
        )}
      </section>
      {contact && (
        <Suspense>
          <CustomerServiceDialog open onOpenChange={setContact} />
        </Suspense>
      )}
    </div>
  )
}
