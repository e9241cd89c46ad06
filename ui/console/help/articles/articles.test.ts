import { expect, test } from 'vitest'
import { CONSOLE_PAGES, canOpenHelpTarget, SETTINGS_SECTIONS } from '../../places.ts'
import type { HelpArticle, HelpSection } from '../content.ts'
import { HELP_CONTENT, HELP_QUICK_STARTS } from './index.ts'

const { articles, groups } = HELP_CONTENT
const ids = articles.map(({ id }) => id)
const unlike = (values: readonly string[]) => new Set(values).size === values.length
const between = (value: number, least: number, most: number) => value >= least && value <= most

const bodyIsWhole = ({ paragraphs, steps, items, table, code, flow }: HelpSection) =>
  [paragraphs, steps, items, table, code].filter(Boolean).length === 1 &&
  (!flow || Boolean(steps)) &&
  // React keys are made of the texts, so they must differ within a list.
  [paragraphs, steps, items, flow, table?.headers, table?.rows.map(row => row.join())].every(
    texts => !texts || (texts.length > 0 && unlike(texts) && texts.every(Boolean)),
  ) &&
  (!table || table.rows.every(({ length }) => length === table.headers.length && between(length, 2, 4)))

const rules: Record<string, (article: HelpArticle) => boolean> = {
  id: ({ id }) => /^[a-z]+(-[a-z]+)*$/.test(id),
  'short title': ({ title }) => between([...title].length, 2, 18),
  'summary of one sentence': ({ summary }) => between([...summary].length, 8, 30) && /^[^。]+。$/.test(summary),
  sections: ({ sections }) => between(sections.length, 1, 7) && unlike(sections.map(({ title }) => title)),
  'one body a section': ({ sections }) => sections.every(bodyIsWhole),
  'related articles': ({ id, related }) =>
    between(related.length, 1, 5) && unlike(related) && related.every(other => other !== id && ids.includes(other)),
  'a page that exists': ({ target }) =>
    target === null ||
    canOpenHelpTarget(
      target,
      CONSOLE_PAGES.map(({ id }) => id),
      SETTINGS_SECTIONS.map(({ id }) => id),
    ),
}

test('every article can be shown, found and followed', () => {
  const broken = Object.entries(rules).flatMap(([rule, holds]) =>
    articles.filter(article => !holds(article)).map(({ id }) => `${id}: ${rule}`),
  )
  expect(broken).toEqual([])
  expect(unlike(ids)).toBe(true)
  expect(groups.filter(({ id }) => !articles.some(({ group }) => group === id))).toEqual([])
  expect(HELP_QUICK_STARTS.filter(id => !ids.includes(id))).toEqual([])
})
