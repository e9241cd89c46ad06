/** An element that carries its whole look in its own style. */
const element =
  (tag: string) =>
  (style: string, ...inside: string[]) =>
    `<${tag} style="${style}">${inside.join('')}</${tag}>`

export const block = element('section')
export const span = element('span')
export const p = element('p')
export const h1 = element('h1')
export const h2 = element('h2')

/** The text of a heading beside its ornament: it wraps in the width that is left. */
export const beside = (style: string) => span(`min-width:0;${style}`, '{{HEADING}}')

/** An ornament drawn by its box alone; it keeps its size beside a long heading. */
export const shape = (style: string) => span(`display:block;flex-shrink:0;${style}`)

/** A centred rule below a title. */
export const rule = (width: number, height: number, colour: string, above: number) =>
  block(`width:${width}px;height:${height}px;margin:${above}px auto 0;background:${colour}`)

export const star = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="14" height="14" viewBox="0 0 24 24" fill="${colour}" ` +
  'style="flex-shrink:0"><path d="M12 1.6l3.2 6.8 7.4.9-5.5 5.1 1.5 7.4L12 18.1l-6.6 3.7 1.5-7.4L1.4 9.3l7.4-.9z"/></svg>'
