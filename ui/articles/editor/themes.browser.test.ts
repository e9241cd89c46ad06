/*
 * Lays out one set of blocks under theme numbers 0 to 20 in a real browser and judges the result
 * by measured positions instead of by markup. Per theme, the blocks are rendered twice, as the
 * editor's own page and as the published preview, and must pass the same checks. The tests share
 * one page, opened beforehand, whose content is replaced for each rendering.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { renderBody } from '#common/articles/markup.ts'
import { editorTypography, renderPreview } from '#common/articles/render/index.ts'
import { launchBrowser } from '../../../tests/support/trial.ts'
import { editorFrame } from './frame.ts'

let page: Page
beforeAll(async () => {
  const browser = await launchBrowser()
  page = await browser.newPage({ viewport: { width: 420, height: 900 } })
})
// Stays quiet when the launch failed and there is no page to close.
afterAll(() => page?.context().browser()?.close())

const aligned = (align: string): ArticleBlock => ({
  tag: 'h2',
  style: { 'text-align': align },
  children: [{ text: `标题${align}` }],
})
const boxes = ['lead', 'callout', 'testimonial', 'formula', 'cta'] as const
const blocks: ArticleBlock[] = [
  ...['left', 'center', 'right'].map(aligned),
  ...boxes.map(variant => ({
    tag: 'section' as const,
    variant,
    children: [`${variant}甲`, `${variant}乙`].map(text => ({ tag: 'p' as const, children: [{ text }] })),
  })),
]

/**
 * `$&` puts the matched tag back, so the typography lands just inside the style element and the
 * blocks just before the end of the body.
 */
const editorOf = (theme: number) =>
  editorFrame
    .replace('<style id="wg-theme">', `$&${editorTypography(theme)}`)
    .replace('</body>', `${renderBody(blocks)}$&`)

/** The left edge of each heading's text, and the boxes whose text isn't centred vertically. */
const measure = () =>
  page.evaluate(boxes => {
    // Measures the words themselves through a range, because a heading's own box can fill the line
    // however its text is aligned.
    const placeOf = (words: string) => {
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      while (texts.nextNode() && texts.currentNode.textContent !== words);
      const range = document.createRange()
      range.selectNodeContents(texts.currentNode)
      return range.getBoundingClientRect()
    }
    return {
      headings: ['left', 'center', 'right'].map(align => placeOf(`标题${align}`).left),
      uneven: boxes.filter(name => {
        const box = document.querySelector(`[data-wg-variant="${name}"]`)?.getBoundingClientRect()
        // A box that wasn't rendered counts as uneven, so it fails the test.
        if (!box) return true
        const [above, below] = [placeOf(`${name}甲`).top - box.top, box.bottom - placeOf(`${name}乙`).bottom]
        // With 12 pixels above and 14 below a box passes; with 12 and 16 it is reported.
        return Math.abs(below - above) > 3
      }),
    }
  }, boxes)

test.each(Array.from({ length: 21 }, (_, theme) => theme))(
  'theme %i moves headings where they are aligned and has words in the middle of their boxes, written and published',
  async theme => {
    for (const html of [editorOf(theme), renderPreview({ title: '', theme, blocks })]) {
      await page.setContent(html)
      const { headings, uneven } = await measure()
      const [left = 0, center = 0, right = 0] = headings
      expect([center - left, right - center].map(moved => moved > 40)).toEqual([true, true])
      expect(uneven).toEqual([])
    }
  },
)
