import { ArrowRight } from 'lucide-react'
import { type RefObject, useRef } from 'react'
import { Button, Table } from '#ui/kit/parts/index.ts'
import type { HelpTarget } from '../places.ts'
import { HELP_CONTENT } from './articles/index.ts'
import type { HelpArticle, HelpSection } from './content.ts'
import './article.css'

const { groups, articles, version } = HELP_CONTENT
const GAP = 24

type ArticleViewProps = {
  article: HelpArticle
  /** The scrolling element around the article. */
  pane: RefObject<HTMLElement | null>
  canOpen(target: HelpTarget): boolean
  onOpenPage(target: HelpTarget): void
  onArticle(id: string): void
  onGroup(id: string): void
  onContact(): void
}

export function ArticleView(props: ArticleViewProps) {
  const { article, pane, canOpen, onOpenPage, onArticle, onGroup, onContact } = props
  const { title, summary, sections, target, related, channel } = article
  const group = groups.find(({ id }) => id === article.group)
  const own = articles.filter(each => each.group === article.group)
  const place = own.indexOf(article)
  const [previous, next] = [own[place - 1], own[place + 1]]
  const parts = useRef<(HTMLElement | null)[]>([])
  const allowed = target !== null && canOpen(target)

  function show(at: number) {
    const part = parts.current[at]
    if (!part || !pane.current) return
    const top = part.getBoundingClientRect().top - pane.current.getBoundingClientRect().top
    pane.current.scrollTo({ top: pane.current.scrollTop + top - GAP, behavior: 'instant' })
  }

  return (
    <div className="help-article">
      <article className="stack">
        <p className="trail">
          <button type="button" onClick={() => onGroup('start')}>
            帮助中心
          </button>
          <button type="button" onClick={() => onGroup(article.group)}>
            {group?.title}
          </button>
          <span>使用说明</span>
        </p>
        <h2 className="help-title">{title}</h2>
        <p className="quiet">{summary}</p>
        <p className="small quiet">
          {group?.title} · 更新于 {version}
        </p>
        {channel && (
          <p className="help-note">
            渠道授权、消息收发及卡片能力需平台审核和正式服务开通。按对应账号的当前权限与回执核对操作结果。
          </p>
        )}
        {sections.map((section, at) => (
          <section
            key={section.title}
            ref={element => {
              parts.current[at] = element
            }}
          >
            <h3>{section.title}</h3>
            <SectionBody section={section} />
          </section>
        ))}
        {target && (
          <section className="help-note help-target">
            <div>
              <b>前往工作台操作</b>
              <p>{allowed ? '阅读后可进入对应页面继续配置。' : '当前账号未开放该页面，请联系企业管理员。'}</p>
            </div>
            <Button variant="secondary" disabled={!allowed} onClick={() => onOpenPage(target)}>
              打开功能页面
              <ArrowRight className="icon" />
            </Button>
          </section>
        )}
        {related.length > 0 && (
          <section>
            <h3>相关说明</h3>
            <div className="help-links">
              {related
                .flatMap(id => articles.find(each => each.id === id) ?? [])
                .map(each => (
                  <Button key={each.id} variant="outline" size="sm" onClick={() => onArticle(each.id)}>
                    {each.title}
                  </Button>
                ))}
            </div>
          </section>
        )}
        <footer>
          {previous && (
            <button type="button" className="help-entry" onClick={() => onArticle(previous.id)}>
              <small>上一篇</small>
              <b>{previous.title}</b>
            </button>
          )}
          {next && (
            <button type="button" className="help-entry push" onClick={() => onArticle(next.id)}>
              <small>下一篇</small>
              <b className="beside">
                {next.title}
                <ArrowRight className="icon" />
              </b>
            </button>
          )}
        </footer>
      </article>
      <nav className="help-contents" aria-label="本篇目录">
        <h2>本篇目录</h2>
        {sections.map((section, at) => (
          <button key={section.title} type="button" onClick={() => show(at)}>
            {section.title}
          </button>
        ))}
        <Button variant="link" onClick={onContact}>
          需要帮助？联系人工客服
        </Button>
      </nav>
    </div>
  )
}

function SectionBody({ section }: { section: HelpSection }) {
  const { title, paragraphs, flow, steps, items, table, code, note } = section
  return (
    <>
      {paragraphs?.map(text => (
        <p key={text}>{text}</p>
      ))}
      {flow && (
        <ol className="help-flow" aria-label="操作流程">
          {flow.map((stage, place) => (
            <li key={stage}>
              <span>
                <i>{place + 1}</i>
                {stage}
              </span>
              {place < flow.length - 1 && <ArrowRight className="icon" aria-hidden="true" />}
            </li>
          ))}
        </ol>
      )}
      {steps && (
        <ol className="help-steps">
          {steps.map(step => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      )}
      {items && (
        <ul className="help-items">
          {items.map(item => (
            <li key={item}>{item}</li>
          ))}
        </ul>
      )}
      {table && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table is scrolled with the keyboard
        <section className="help-table" aria-label={title} tabIndex={0}>
          <Table>
            <thead>
              <tr>
                {table.headers.map(header => (
                  <th key={header} scope="col">
                    {header}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {table.rows.map(row => (
                <tr key={row.join('\t')}>
                  {row.map((cell, at) => (
                    <td key={table.headers[at]}>{cell}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </Table>
        </section>
      )}
      {code && <pre>{code}</pre>}
      {note && <aside className="help-note">{note}</aside>}
    </>
  )
}
