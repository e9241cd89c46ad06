/*
 * Checks that every theme delivers what its users rely on: markup whose styles can be picked out
 * by pattern, numbering and markers that follow position, readable cards, and a sample with the
 * expected blocks. Most tests ask for a theme by id and inspect the returned style strings with
 * regular expressions, so a harmless looking change in the order or spelling of CSS can fail here.
 */
import { expect, test } from 'vitest'
import { isText, walkBlocks } from '../blocks.ts'
import { contrast, validateDesign } from '../design.ts'
import { validateBlocks } from '../validate.ts'
import { articleTheme, headingPresentation, itemPresentation, themeComponents, themeSample } from './index.ts'

const ids = Array.from({ length: 21 }, (_, id) => id)
const bold = validateDesign({ accent: '#07c160', secondary: '#b45309', treatment: 'cards', corners: 'rounded' })

// Theme 19 runs twice, once without a design and once with the one above.
test.each([...ids.map(id => ({ id, design: null })), { id: 19, design: bold }])(
  'the renderer and the editor find what they read in theme $id',
  ({ id, design }) => {
    const { title, heading, paragraph, ...record } = articleTheme(id, design)
    // Finds the style of the innermost element around a placeholder, since no other tag may stand
    // between the two. A missing placeholder gives an empty string, which then fails the match.
    const around = (place: string, markup: string) =>
      new RegExp(`style="([^"]*)"[^<>]*>[^<>]*\\{\\{${place}\\}\\}`).exec(markup)?.[1] ?? ''

    expect(record.id).toBe(id)
    expect(paragraph).toMatch(/^margin:0 \S+ \d+px;/)
    expect(/style="([^"]*)"/.exec(heading)?.[1]).toMatch(/(^|;)margin:/)
    expect(around('HEADING', heading)).toMatch(/font-size:\d+px/)
    expect(around('TITLE', title)).toMatch(/font-size:\d+px;font-weight:\w+/)
    expect(title.match(/\{\{\w+\}\}/g)).toEqual(['{{TITLE}}'])
    // Removes one numbering mark at most, so a heading with two of them fails.
    expect(heading.replace(/\{\{(INDEX|ROMAN|CHINESE)\}\}/, '').match(/\{\{\w+\}\}/g)).toEqual(['{{HEADING}}'])
  },
)

test.each([21, -1, 2.5, null, undefined])('%s names no theme and looks like that of new articles', id => {
  // Compares identity: the fallback has to return the very record of theme 6, not an equal copy.
  expect(articleTheme(id)).toBe(articleTheme(6))
  expect(themeComponents(id)).toEqual(themeComponents(6))
})

test('headings are numbered and coloured by their place in the article', () => {
  const heading = (theme: number, index: number) => headingPresentation(themeComponents(theme), index)
  expect([1, 10, 11].map(index => heading(18, index)?.mark)).toEqual(['壹', '拾', '11'])
  // Numbers are padded to two digits but never cut, so 100 stays whole.
  expect([1, 99, 100].map(index => heading(17, index)?.mark)).toEqual(['01', '99', '100'])
  expect([1, 2, 3].map(index => /background:(#\w+)/.exec(heading(9, index)?.inner ?? '')?.[1])).toEqual([
    '#5bb89a',
    '#8b6cc0',
    '#5bb89a',
  ])
})

test('markers follow the list, its theme and the place of the item', () => {
  const label = (theme: number, ordered: boolean) => itemPresentation(themeComponents(theme), 0, ordered).label
  expect([13, 14, 2, 16].map(theme => [label(theme, true), label(theme, false)])).toEqual([
    ['01', '•'],
    ['1', '•'],
    ['', ''],
    ['', ''],
  ])
  const edges = [0, 1, 2, 3].map(index => itemPresentation(themeComponents(7), index, true).style)
  // Four items give three styles and the fourth equals the first, so the styles repeat after
  // three.
  expect(new Set(edges).size).toBe(3)
  expect(edges[3]).toBe(edges[0])
})

test('a frame leaves nothing of the edge that it replaces', () => {
  expect(themeComponents(0).roles.lead).toContain('border-left:3px')
  expect(themeComponents(17).roles.lead).not.toContain('border-left')
  expect(themeComponents(11).quote).not.toContain('border-left')
  expect(themeComponents(17).roles.outro).not.toMatch(/border-(top|bottom)/)
})

test.each(ids)('what the cards of theme %i say can be read', id => {
  const { roles, text } = themeComponents(id)
  const cards = [roles.product, roles.comparison, roles.testimonial, roles.metrics]
  for (const style of cards) {
    const short = /background:#(\w+)/.exec(style)?.[1] ?? ''
    const fill = `#${short.length === 3 ? short.repeat(2) : short}`
    expect(contrast(text, fill)).toBeGreaterThan(4.5)
  }
})

test('every theme has a sample that an article may hold, with the blocks it is known for', () => {
  const variants = (theme: number) =>
    [...walkBlocks(validateBlocks(themeSample(theme).blocks))].flatMap(block =>
      isText(block) ? [] : (block.variant ?? []),
    )
  const special: Record<number, string[]> = {
    13: ['lead', 'product', 'callout', 'outro', 'cta'],
    14: ['lead', 'formula', 'callout', 'outro'],
    17: ['lead', 'navigation', 'callout', 'metrics', 'outro'],
    20: [],
  }
  // The empty list of theme 20 is not nullish, so it stands and isn't replaced by the default. The
  // order of the variants counts, too.
  for (const id of ids) expect(variants(id)).toEqual(special[id] ?? ['lead', 'callout', 'outro'])
})
