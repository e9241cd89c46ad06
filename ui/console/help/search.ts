/*
 * Searches the manual in memory by plain substrings, without an index. The query and the texts go
 * through the same normalization; an article stays if it contains every term, and then gets a
 * snippet and a score. The score serves the sorting and is dropped from the result.
 */
import type { HelpArticle, HelpSection } from './content.ts'

export type HelpSearchResult = { article: HelpArticle; snippet: string }

/**
 * How many characters of context stay before the earliest match.
 */
const BEFORE = 36
const LENGTH = 150

/**
 * NFKC turns full-width forms into ordinary ones, so 'ＡＰＩ' and 'API' both become 'api'. Query and
 * text must both pass through here, or they won't match.
 */
export const normalizeHelpText = (text: string): string => text.normalize('NFKC').toLocaleLowerCase()

/**
 * Everything searchable, including headings and table headers. The line breaks keep the parts
 * separate: a term contains no white space, so it can't match across two of them.
 */
export const helpArticleText = ({ title, summary, sections }: HelpArticle): string =>
  [
    title,
    summary,
    ...sections.flatMap(
      ({ title, paragraphs = [], items = [], steps = [], flow = [], note = '', code = '', table }) => [
        title,
        ...paragraphs,
        ...items,
        ...steps,
        ...flow,
        note,
        code,
        ...(table ? [...table.headers, ...table.rows.flat()] : []),
      ],
    ),
  ].join('\n')

/** The lines of a section that can serve as a snippet. */
const linesOf = ({ paragraphs = [], steps = [], items = [], table, code, flow = [], note }: HelpSection): string[] => [
  ...paragraphs,
  ...steps,
  ...items,
  ...(table?.rows.map(row => row.join(' · ')) ?? []),
  ...(code?.split('\n') ?? []),
  ...flow,
  ...(note ? [note] : []),
]

/**
 * Takes the first line that contains at least one term, not necessarily all of them. If the words
 * are only in titles, table headers or the summary, the summary is shown.
 */
function snippetOf({ sections, summary }: HelpArticle, terms: readonly string[]): string {
  const holds = (line: string) => terms.some(term => normalizeHelpText(line).includes(term))
  const line = sections.flatMap(linesOf).find(holds) ?? summary
  const normalized = normalizeHelpText(line)
  const places = terms.map(term => normalized.indexOf(term)).filter(place => place >= 0)
  // A match at 100 in a line of 300 starts the cut at 64, with an ellipsis on both sides; a match
  // at 20 starts it at 0, without a leading one. The line's length keeps the minimum finite when
  // no term is in the line.
  const cut = Math.max(0, Math.min(line.length, ...places) - BEFORE)
  return `${cut > 0 ? '…' : ''}${line.slice(cut, cut + LENGTH)}${line.length > cut + LENGTH ? '…' : ''}`
}

/** The articles that contain every word of the query; matches in the title come first. */
export function searchHelpArticles(articles: readonly HelpArticle[], query: string): HelpSearchResult[] {
  // An empty query splits into one empty string, which the filter removes.
  const terms = normalizeHelpText(query).trim().split(/\s+/).filter(Boolean)
  // Without terms, the check for every term would accept every article.
  if (terms.length === 0) return []
  // Each term counts once, at its best place: 2 in the title, 1 in the summary, 0 if it is only in
  // the sections.
  const score = ({ title, summary }: HelpArticle) =>
    terms.reduce((sum, term) => {
      if (normalizeHelpText(title).includes(term)) return sum + 2
      return sum + (normalizeHelpText(summary).includes(term) ? 1 : 0)
    }, 0)
  // Sorting is stable, so articles with equal scores stay in the manual's reading order. The array
  // that is sorted is a new one; the caller's remains as it was.
  return articles
    .filter(article => {
      const text = normalizeHelpText(helpArticleText(article))
      return terms.every(term => text.includes(term))
    })
    .map(article => ({ article, snippet: snippetOf(article, terms), score: score(article) }))
    .sort((one, other) => other.score - one.score)
    .map(({ article, snippet }) => ({ article, snippet }))
}
