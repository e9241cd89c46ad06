/*
 * Writes the style sheet with which the editor imitates a theme on plain HTML, and reads the font
 * of the title from the theme's title template. Where the article gets numbers and markers as real
 * elements, the sheet uses CSS counters and ::before boxes: body resets wg-heading, each h2 and h3
 * raises it, and lists do the same with wg-item. Helpers return rules as strings, with empty or
 * false entries for what a theme doesn't have, and editorTypography drops those and joins the
 * rest. The order of the rules matters, since later ones override earlier ones of equal
 * specificity.
 */
import type { ArticleDesign } from '../design.ts'
import {
  bambooRays,
  type HeadingPresentation,
  headingPresentation,
  itemPresentation,
  separatorLabel,
  variantCss,
} from '../themes/index.ts'
import { justified, type Look, lookOf } from './look.ts'

/**
 * Falsy declarations are dropped, so callers can write a condition in front of a declaration.
 * Among the remaining ones the last wins, as in any CSS rule.
 */
const rule = (selector: string, ...declarations: (string | false | undefined)[]) =>
  `${selector}{${declarations.filter(Boolean).join(';')}}`

const counted = (style: string) => `counter(wg-heading,${style})`

/** The markers before headings, for themes that draw headings with a template. */
const markers: Record<number, [content: string, style: string]> = {
  0: [
    counted('decimal-leading-zero'),
    'background:#dc2626;color:white;padding:4px 10px;margin-right:12px;font-size:15px;font-weight:900',
  ],
  1: ['""', 'width:2px;height:16px;background:#09090b;margin-right:8px'],
  3: [counted('decimal-leading-zero'), 'font-size:24px;font-weight:900;color:#22d3ee;margin-right:12px'],
  6: [
    counted('upper-roman'),
    'width:26px;height:26px;border:1px solid #c8a048;color:#c8a048;font-size:13px;font-weight:900;display:flex;' +
      'align-items:center;justify-content:center;margin-right:10px',
  ],
  8: ['""', 'width:8px;height:8px;background:#c75b3a;margin-right:10px'],
  10: ['"♣"', 'font-size:14px;margin-right:8px'],
  11: [`"其" ${counted('cjk-ideographic')}`, 'font-size:12px;color:#c23b2a;margin-right:8px;font-weight:700'],
  12: ['"★"', 'color:#b89340;font-size:14px;margin-right:8px'],
}

/** Font declarations of the element that contains {{HEADING}}. */
function headingType(template: string): string {
  // Matches only an element whose opening tag is followed by {{HEADING}} with no other tag
  // between; text such as a number may stand there.
  const style = /style="([^"]*)"[^<>]*>[^<>]*\{\{HEADING\}\}/.exec(template)?.[1]
  if (style === undefined) return 'font-size:18px;line-height:1.5'
  // Only type declarations are kept. Padding or borders of an inner element would otherwise land
  // on the heading itself, which already gets the style of the template's root.
  return style
    .split(';')
    .filter(declaration => /^\s*(?:font-size|font-weight|font-family|line-height|color):/.test(declaration))
    .join(';')
}

const numberings: Partial<Record<string, string>> = { history: 'trad-chinese-formal', step: 'decimal' }

function drawnHeadings({ components }: Look, { outer, inner, badge, mark, rays }: HeadingPresentation): string[] {
  const { headingKind, id, secondary } = components
  const label = headingKind === 'pill' || headingKind === 'label'
  // The drawing becomes a background because a pseudo-element can't hold markup. Encoding keeps
  // its quotes and # signs from ending the URL early.
  const ring =
    rays && `background:url("data:image/svg+xml,${encodeURIComponent(bambooRays())}") center/contain no-repeat`
  const even = id === 9 ? '#8b6cc0' : id === 19 ? secondary : '#9068f0'
  // Outer and inner style share one element here, so where both set a property, the inner one
  // wins. Labels shrink to their text with fit-content.
  return [
    rule('h2,h3', outer, inner, label && 'display:block;width:fit-content;max-width:calc(100% - 40px)'),
    rule(
      'h2::before,h3::before',
      badge,
      ring,
      `content:${mark ? counted(numberings[headingKind] ?? 'decimal-leading-zero') : 'none'}`,
    ),
    label ? rule('h2:nth-of-type(even),h3:nth-of-type(even)', `background:${even}`) : '',
  ]
}

function headings(look: Look): string[] {
  // Heading 1 stands for all: only its styles are used, and whether it has a mark. The counter
  // supplies the actual numbers.
  const presentation = headingPresentation(look.components, 1)
  if (presentation) return drawnHeadings(look, presentation)
  const { id } = look.components
  if (id === 4)
    return [
      rule(
        'h2::before,h3::before,h2::after,h3::after',
        'content:"— · —";display:block;font-size:12px;color:#d97706;font-weight:400',
      ),
    ]
  const marker = markers[id]
  // A theme without an entry gets no marker rule, and its headings show only their words.
  return marker ? [rule('h2::before,h3::before', `content:${marker[0]}`, marker[1], 'flex-shrink:0')] : []
}

/** Headings that the user has aligned. A label is only as wide as its text, so it is moved by its margins. */
function alignedHeadings({ components: { headingKind } }: Look): string[] {
  const isLabel = headingKind === 'pill' || headingKind === 'label'
  return Object.entries(justified).flatMap(([align, place]) => {
    // Browsers serialise styles with a space after the colon; stored articles have none.
    const having = `:is([style*="text-align:${align}"],[style*="text-align: ${align}"])`
    // Left and justify have no entry, so labels with these alignments get no margin rule.
    const margins = { center: 'margin-left:auto;margin-right:auto', right: 'margin-left:auto' }[align]
    return [
      rule(`:is(h1,h2,h3)${having}`, `justify-content:${place}`),
      isLabel && margins ? rule(`:is(h2,h3)${having}`, margins) : '',
    ]
  })
}

function lists({ components, spacing }: Look): string[] {
  const { list, inset } = components
  if (list === 'plain') return [rule('ul,ol', spacing.list), rule('li', spacing.item)]
  // Three sample items are enough because the rules repeat every three items: item 5 matches 3n+2
  // and takes the second style.
  const [first, second, third] = [0, 1, 2].map(position => itemPresentation(components, position, true))
  // Holds the padding that makes room for the absolutely placed badge, or false if items have no
  // label. It serves both as a declaration and as the condition for the counter and the bullet.
  const labelled = Boolean(first?.label) && 'padding-left:42px'
  // Tells from the first item's label whether numbers are padded: "01" leads to 01, 02, 03, any
  // other label to 1, 2, 3.
  const number = first?.label === '01' ? 'decimal-leading-zero' : 'decimal'
  // The selectors for the second and third item are more specific than plain li, so display:block
  // is repeated there to override a display in their styles. In the same way ul>li::before
  // replaces the number with a bullet.
  return [
    rule('ul,ol', `padding:0;margin:0 ${inset}px 20px;list-style:none;counter-reset:wg-item`),
    rule('li', first?.style, 'counter-increment:wg-item;display:block;position:relative', labelled),
    rule(
      'li::before',
      first?.badge,
      'position:absolute;left:0',
      `content:${labelled ? `counter(wg-item,${number})` : 'none'}`,
    ),
    rule('ul>li::before', `content:${labelled ? '"•"' : 'none'}`),
    rule('li:nth-of-type(3n+2)', second?.style, 'display:block', labelled),
    rule('li:nth-of-type(3n+3)', third?.style, 'display:block', labelled),
  ]
}

/** The CSS that makes the editor's plain document look like the article in its theme. */
export function editorTypography(theme: number, design?: ArticleDesign | null): string {
  const look = lookOf(theme, design)
  const { record, components, spacing } = look
  const { accent, border, pale, inset, quoteMark, id } = components
  const separator = separatorLabel(components)
  // The first style in the template belongs to its outermost styled element. Its margin is
  // overridden by the shared heading spacing, which stands last in the rule.
  const headingRoot = /style="([^"]*)"/.exec(record.heading)?.[1]
  const mark = `display:block;color:${accent};font-size:36px;line-height:1`
  // Later rules rely on earlier ones: the separator's hr rule removes the line that the first hr
  // rule draws, and the variants come last.
  return [
    rule('body', record.body, components.body, 'font-size:15px;line-height:1.9;counter-reset:wg-heading'),
    rule('p', record.paragraph),
    rule('h1,h2,h3', headingRoot, headingType(record.heading), spacing.heading),
    rule('h2,h3', 'counter-increment:wg-heading'),
    ...headings(look),
    ...alignedHeadings(look),
    rule('strong,b', record.strong),
    ...lists(look),
    rule('blockquote', components.quote),
    quoteMark && rule('blockquote::before', `content:"${quoteMark}"`, mark, 'font-weight:900'),
    rule('li p,blockquote p', 'margin:0;color:inherit;font-size:inherit;line-height:inherit'),
    rule('a', 'color:#ff6a00;text-decoration:underline'),
    rule('img', components.image),
    rule('pre', components.code),
    rule('pre code', 'background:transparent;color:inherit;font:inherit;padding:0'),
    rule('hr', `border:0;border-top:1px solid ${accent};margin:24px ${inset}px`),
    separator && rule('hr', 'border:0;overflow:visible;text-align:center;height:22px'),
    separator && rule('hr::before', `content:"${separator}";color:${accent};font-size:12px`),
    id === 16 && rule('blockquote::after', 'content:"”"', mark, 'text-align:right'),
    rule('table', 'border-collapse:collapse;width:100%;margin:20px 0;font-size:13px'),
    rule('th,td', `border-bottom:1px solid ${border};padding:10px 12px;text-align:left`),
    rule('th', `background:${pale}`),
    variantCss(components),
  ]
    .filter(Boolean)
    .join('\n')
}

/** The font of the theme's title, for the editor's title input. */
export function editorTitleTypography(theme: number, design?: ArticleDesign | null) {
  const style = /style="([^"]*)"[^<>]*>\{\{TITLE\}\}/.exec(lookOf(theme, design).record.title)?.[1] ?? ''
  // The name has to stand at the start or after a semicolon, so that the end of a longer property
  // name doesn't match. From "font-size:18px;font-weight:900" it reads 18px for font-size, and
  // undefined for a property that isn't there.
  const declared = (name: string) => new RegExp(`(?:^|;)\\s*${name}:([^;]*)`).exec(style)?.[1]
  return {
    fontSize: declared('font-size') ?? '18px',
    fontWeight: declared('font-weight') ?? '700',
    lineHeight: declared('line-height') ?? '1.5',
  }
}
