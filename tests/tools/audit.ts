/*
 * Checks a page in two ways, each giving a list of texts that is empty when nothing was found. One
 * injects axe-core into the page and keeps its graver findings. The other measures the rendered
 * texts itself and has to stay self-contained, because code that runs in the page can't reach this
 * module's imports or constants.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Frame, Page } from 'playwright-core'

/** Accessibility barriers: the serious and critical findings of axe-core. */
export async function barriers(page: Page | Frame): Promise<string[]> {
  const source = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
  // Injects the library only once per document. The trailing 0 is the value handed back, so
  // evaluate needn't serialise the axe object.
  await page.evaluate(`window.axe || (() => { ${source} })(); 0`)
  // Text within a drawing isn't part of its button's label.
  const drawn = [{ id: 'label-content-name-mismatch', selector: ':not(:has(svg text))' }]
  await page.evaluate(`axe.configure({ rules: ${JSON.stringify(drawn)} }); 0`)
  const { violations } = await page.evaluate<AxeResults>(`axe.run({ resultTypes: ['violations'], iframes: false })`)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, impact, nodes }) => nodes.map(({ html }) => `axe ${impact} ${id}: ${html.slice(0, 160)}`))
}

/** Runs in the page: finds visible texts that are cut off, outside the window, too small, or too low in contrast. */
export function audit(): string[] {
  const found = new Set<string>()
  const luminance = (colour: number[]) => {
    // Undoes the sRGB curve, since luminance is a weighted sum of linear light: black gives 0 and
    // white gives 1.
    const [red = 0, green = 0, blue = 0] = colour.map(value => {
      const part = value / 255
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  const parse = (text: string): number[] => {
    const values = (text.match(/[\d.]+/g) ?? []).map(Number)
    // Channels in color() run from 0 to 1, those in rgb() from 0 to 255. The alpha value is never
    // scaled, and counts as 1 when absent.
    const scale = text.startsWith('color(') ? 255 : 1
    return [...values.slice(0, 3).map(value => value * scale), values[3] ?? 1]
  }

  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const element = texts.currentNode.parentElement
    const text = texts.currentNode.textContent?.trim() ?? ''
    const seen =
      element?.checkVisibility({ visibilityProperty: true }) &&
      !element.closest('style, option, .only-spoken, [aria-live][style*=clip]')
    if (!text || !element || !seen) continue
    // A range measures the text itself; the element's box can be wider or narrower than its text.
    const range = document.createRange()
    range.selectNodeContents(texts.currentNode)
    const place = range.getBoundingClientRect()
    if (!place.width) continue
    const name = text.slice(0, 24)
    // 12 px is the smallest text size of the design; texts in drawings are scaled.
    const size = Number.parseFloat(getComputedStyle(element).fontSize)
    if (size < 12 && !element.closest('svg')) found.add(`字号 ${size.toFixed(1)}：${name}`)

    // Truncated on purpose, with the whole text in the tooltip.
    const shortened = getComputedStyle(element).textOverflow === 'ellipsis' && element.closest('[title]') !== null
    let faded = false
    const grounds: number[][] = []
    for (let at: Element | null = element; at; at = at.parentElement) {
      const style = getComputedStyle(at)
      // The contrast sum below knows nothing of opacity, so a text with a translucent ancestor is
      // left out of that check.
      if (Number(style.opacity) < 1) faded = true
      const ground = parse(style.backgroundColor)
      // Collects backgrounds from the inside out and stops adding after the first opaque one,
      // which hides all behind it.
      if ((ground[3] ?? 0) > 0 && grounds.at(-1)?.[3] !== 1) grounds.push(ground)
      if (shortened || style.overflowX === 'visible' || at === document.documentElement || at === document.body)
        continue
      const frame = at.getBoundingClientRect()
      if (place.right > frame.right + 1 || place.left < frame.left - 1) found.add(`被截断：${name}`)
    }
    if (!shortened && place.right > innerWidth + 1) found.add(`在窗口外：${name}`)

    // Blends from the outermost ground inwards, beginning with white: half-transparent black on it
    // gives 127.5 per channel.
    let behind = [255, 255, 255]
    for (const ground of grounds.reverse())
      behind = behind.map((value, at) => value * (1 - (ground[3] ?? 1)) + (ground[at] ?? 0) * (ground[3] ?? 1))
    const [ink, paper] = [luminance(parse(getComputedStyle(element).color).slice(0, 3)), luminance(behind)]
    // Ranges from 1 for equal colours to 21 for black on white, whichever of the two is lighter.
    const contrast = (Math.max(ink, paper) + 0.05) / (Math.min(ink, paper) + 0.05)
    if (!faded && contrast < 4.5) found.add(`对比度 ${contrast.toFixed(2)}：${name}`)
  }
  return [...found]
}
