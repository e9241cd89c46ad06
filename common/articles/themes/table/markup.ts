/** An element with an inline style. */
const element =
  (tag: string) =>
  (style: string, ...inside: string[]) =>
    `<${tag} style="${style}">${inside.join('')}</${tag}>`

/**
 * These join their pieces without a separator and escape nothing. A style must therefore contain
 * no double quote, which would end the attribute early, and the pieces must already be markup.
 * Called with a style alone, they give an empty element.
 */
export const block = element('section')
export const span = element('span')
export const p = element('p')
export const h1 = element('h1')
export const h2 = element('h2')

/** The heading's text beside an ornament. It wraps within the remaining width. */
export const beside = (style: string) => span(`min-width:0;${style}`, '{{HEADING}}')

/** An ornament made of a styled box. It doesn't shrink beside a long heading. */
export const shape = (style: string) => span(`display:block;flex-shrink:0;${style}`)

/** A centred line below a title. */
export const rule = (width: number, height: number, colour: string, above: number) =>
  block(`width:${width}px;height:${height}px;margin:${above}px auto 0;background:${colour}`)

/**
 * The drawing uses a grid of 24 units scaled to 14px. It carries its own flex-shrink, so it keeps
 * its size in a crowded flex row.
 */
export const star = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="14" height="14" viewBox="0 0 24 24" fill="${colour}" ` +
  'style="flex-shrink:0"><path d="M12 1.6l3.2 6.8 7.4.9-5.5 5.1 1.5 7.4L12 18.1l-6.6 3.7 1.5-7.4L1.4 9.3l7.4-.9z"/></svg>'

/**
 * Contains double quotes around font names, so it can't be passed as a style to the element
 * helpers above.
 */
export const body =
  'font-family:-apple-system,BlinkMacSystemFont,"Segoe UI",Roboto,"Helvetica Neue",Arial,sans-serif;' +
  'word-wrap:break-word;overflow-wrap:break-word;-webkit-font-smoothing:antialiased'

export const text = (side: string, bottom: string, lineHeight: number, colour: string) =>
  `margin:0 ${side} ${bottom};font-size:15px;line-height:${lineHeight};color:${colour};text-align:justify`

export const bold = (colour: string, weight: string | number) => `color:${colour};font-weight:${weight}`

/** For themes whose headings are drawn by code: this template only sets margin and font. */
export const headingDrawnByCode = (colour: string) =>
  h2(`margin:26px 18px 12px;font-size:20px;line-height:1.5;color:${colour}`, '{{HEADING}}')

export const band = (fill: string, padding: string, ...inside: string[]) =>
  block(`padding:${padding};background:${fill};text-align:center`, ...inside)

export const leftBand = (fill: string, padding: string, ...inside: string[]) =>
  block(`padding:${padding};background:${fill};text-align:left`, ...inside)

/** The small line above a title. */
export const ornament = (words: string, size: number, below: number, look: string) =>
  block(`margin-bottom:${below}px;font-size:${size}px;line-height:1.5;${look}`, words)

export const title = (size: number, weight: number, lineHeight: number, colour: string) =>
  block(`font-size:${size}px;font-weight:${weight};line-height:${lineHeight};color:${colour}`, '{{TITLE}}')

export const row = (margin: string, ...inside: string[]) =>
  block(`margin:${margin};display:flex;align-items:center`, ...inside)

/**
 * Keeps a small marker on the line of the heading's letters. When the heading wraps, the marker
 * stays at the first line, whereas row centres it against all of them.
 */
export const baselineRow = (margin: string, ...inside: string[]) =>
  block(`margin:${margin};display:flex;align-items:baseline`, ...inside)

/**
 * The box has no size; its borders form a triangle pointing right. Height 10 becomes two
 * transparent borders of 5px, and the width is the depth of the coloured one. Without the
 * transparent pair the triangle would have no height.
 */
export const pointer = (colour: string, width: number, height: number, after: number) =>
  shape(
    `width:0;height:0;margin-right:${after}px;border-top:${height / 2}px solid transparent;` +
      `border-bottom:${height / 2}px solid transparent;border-left:${width}px solid ${colour}`,
  )

export const heading = (size: number, weight: number, colour: string) =>
  `font-size:${size}px;font-weight:${weight};color:${colour}`

/**
 * Gives a whole colour declaration, with part as the opacity from 0 to 1, so it fits a style but
 * not the fill of band.
 */
export const white = (part: number) => `color:rgba(255,255,255,${part})`
