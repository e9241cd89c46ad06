/*
 * Holds the look of the themes as static data, built once when the module loads. The helpers put
 * colours, sizes and distances into inline CSS or into markup, and the records combine them. In a
 * record, title and heading are templates with placeholders such as {{TITLE}}, {{HEADING}} and
 * {{INDEX}}, which nothing here fills in; paragraph, strong and body are bare style strings
 * without an element. The ids run from 0 to 20 without a gap, so a record's position in the array
 * equals its id, and a new record has to keep that order.
 */
import { beside, block, h1, h2, p, rule, shape, span, star } from './markup.ts'
import type { ThemeRenderRecord } from './records.ts'

/**
 * Every record refers to this one string, so a change here reaches all themes at once. The two
 * wrap properties let a long unbroken word, such as a web address, break instead of running out of
 * a narrow screen. The font names hold double quotes, so the string can't stand unescaped in an
 * attribute that is itself delimited by double quotes.
 */
const body =
  'font-family:-apple-system,BlinkMacSystemFont,"Segoe UI",Roboto,"Helvetica Neue",Arial,sans-serif;' +
  'word-wrap:break-word;overflow-wrap:break-word;-webkit-font-smoothing:antialiased'

/**
 * The side and bottom margins bring their own unit, since some themes pass a bare 0, while
 * lineHeight is a plain factor of the font size. For theme 8 the result starts with margin:0 18px
 * 16px, and a factor of 2 makes lines of 30px. The top margin stays 0, so the bottom one alone
 * sets the distance between paragraphs. Theme 20 writes its style out because it leaves out the
 * justified alignment.
 */
const text = (side: string, bottom: string, lineHeight: number, colour: string) =>
  `margin:0 ${side} ${bottom};font-size:15px;line-height:${lineHeight};color:${colour};text-align:justify`

/**
 * Gives declarations only, for text inside a paragraph. The weight may be a number or a CSS word:
 * themes 5 and 15 pass bold, which means the same as 700. With '#dc2626' and 800 the result is
 * color:#dc2626;font-weight:800, with no semicolon at the end, so whoever appends more CSS has to
 * add one.
 */
const bold = (colour: string, weight: string | number) => `color:${colour};font-weight:${weight}`

/** Where the theme's components draw the headings, the template gives no more than their margin and their type. */
const drawnElsewhere = (colour: string) =>
  h2(`margin:26px 18px 12px;font-size:20px;line-height:1.5;color:${colour}`, '{{HEADING}}')

/**
 * The padding is a whole CSS shorthand: '26px 20px 14px' means top, both sides, bottom. The pieces
 * appear in the order they are passed, usually ornament, title, then rule, and the title inherits
 * the centring because it sets no alignment of its own. There is no parameter for a border, so
 * themes 3, 10 and 12 spell out their block instead.
 */
const band = (fill: string, padding: string, ...inside: string[]) =>
  block(`padding:${padding};background:${fill};text-align:center`, ...inside)

/**
 * The same as band except for the alignment, which the ornament and the title inherit. Themes 0,
 * 14, 15 and 16 use it. The side padding is what keeps the text off the edge of the fill, since
 * neither of the inner pieces sets a side margin.
 */
const leftBand = (fill: string, padding: string, ...inside: string[]) =>
  block(`padding:${padding};background:${fill};text-align:left`, ...inside)

/** The small line above a title. */
const ornament = (words: string, size: number, below: number, look: string) =>
  block(`margin-bottom:${below}px;font-size:${size}px;line-height:1.5;${look}`, words)

/**
 * The placeholder is literal text and has to survive unchanged until the real title replaces it.
 * The line height is a factor, so 22px at 1.5 gives lines of 33px when a long title wraps. Themes
 * 5, 17 and 20 don't use this helper: they put the placeholder into an h1 or p with a complete
 * style, and each title template still holds it exactly once.
 */
const title = (size: number, weight: number, lineHeight: number, colour: string) =>
  block(`font-size:${size}px;font-weight:${weight};line-height:${lineHeight};color:${colour}`, '{{TITLE}}')

/**
 * Lays a marker and the heading's text side by side, left to right in the order passed: in theme 0
 * the number, the triangle, then the text. Centring suits markers that are boxes or symbols. When
 * the heading wraps, the marker moves to the middle of all its lines. The markers written as spans
 * set flex-shrink:0 themselves, so that a long heading can't squeeze them.
 */
const row = (margin: string, ...inside: string[]) =>
  block(`margin:${margin};display:flex;align-items:center`, ...inside)

/**
 * For markers that have to line up with the letters rather than with the middle of the row. In
 * theme 11 a 12px numeral stands beside a 14px heading, and centring would leave the two on
 * slightly different lines. If the heading wraps, the marker stays with its first line, unlike in
 * row.
 */
const baselineRow = (margin: string, ...inside: string[]) =>
  block(`margin:${margin};display:flex;align-items:baseline`, ...inside)

/**
 * Draws a triangle that points right out of the borders of an empty box. The coloured left border
 * is the triangle, and the transparent ones above and below give it height and cut its slopes;
 * without them nothing would show. The height is split between those two: width 8, height 12 and
 * after 8 give borders of 6px, 6px and 8px, so a triangle 8px wide and 12px tall, then a gap of
 * 8px.
 */
const pointer = (colour: string, width: number, height: number, after: number) =>
  shape(
    `width:0;height:0;margin-right:${after}px;border-top:${height / 2}px solid transparent;` +
      `border-bottom:${height / 2}px solid transparent;border-left:${width}px solid ${colour}`,
  )

/**
 * Returns declarations, not an element. Most callers hand them to beside, while theme 4 passes
 * them to a block together with the placeholder. They contain no margin, because the distance
 * around a heading belongs to the row or block that encloses it.
 */
const heading = (size: number, weight: number, colour: string) =>
  `font-size:${size}px;font-weight:${weight};color:${colour}`

/**
 * The part is the opacity from 0 to 1, so 0.75 gives color:rgba(255,255,255,0.75). It fades the
 * letters alone, whereas the opacity used in themes 0 and 14 applies to the whole element. The
 * result includes the property name, so it can't serve as a fill; theme 8 therefore writes the
 * rgba value for its rule by hand.
 */
const white = (part: number) => `color:rgba(255,255,255,${part})`

/** One row a theme, in the order of their ids. Colours, sizes and distances are the themes' own: none follows the house. */
export const themeRecords: readonly ThemeRenderRecord[] = [
  {
    id: 0,
    color: '#111',
    title: leftBand(
      '#dc2626',
      '28px 20px 20px',
      ornament('✦', 12, 6, 'color:#fff;opacity:0.85'),
      title(18, 900, 1.35, '#fff'),
    ),
    heading: row(
      '20px 16px 12px',
      span('flex-shrink:0;padding:4px 10px;background:#dc2626;color:#fff;font-size:15px;font-weight:900', '{{INDEX}}'),
      pointer('#dc2626', 8, 12, 8),
      beside(heading(14, 800, '#111')),
    ),
    paragraph: text('16px', '16px', 1.9, '#444'),
    strong: bold('#dc2626', 800),
    body,
  },
  {
    id: 1,
    color: '#a1a1aa',
    title: band(
      'transparent',
      '26px 20px 14px',
      ornament('墨', 11, 10, 'color:#a1a1aa'),
      title(20, 900, 1.4, '#09090b'),
      rule(32, 2, '#09090b', 12),
    ),
    heading: baselineRow(
      '24px 22px 12px',
      // It stands on the baseline, but the letters reach below it.
      shape('width:2px;height:16px;margin:0 8px -2px 0;background:#09090b'),
      beside(heading(14, 800, '#09090b')),
    ),
    paragraph: text('22px', '16px', 1.9, '#3f3f46'),
    strong: bold('#09090b', 900),
    body,
  },
  {
    id: 2,
    color: '#64748b',
    title: band('#6366f1', '26px 20px 28px', ornament('浪', 11, 8, white(0.75)), title(18, 800, 1.4, '#fff')),
    heading: drawnElsewhere('#64748b'),
    paragraph: text('16px', '16px', 1.9, '#475569'),
    strong: bold('#6366f1', 700),
    body,
  },
  {
    id: 3,
    color: '#22d3ee',
    title: block(
      'padding:24px 18px 20px;background:#0f172a;border-bottom:2px solid #22d3ee;text-align:left',
      ornament('⌁', 10, 8, 'color:#22d3ee'),
      title(18, 800, 1.35, '#22d3ee'),
    ),
    heading: row(
      '24px 16px 10px',
      span('flex-shrink:0;margin-right:6px;font-size:24px;font-weight:900;line-height:1;color:#22d3ee', '{{INDEX}}'),
      pointer('#22d3ee', 7, 10, 8),
      beside(heading(14, 700, '#22d3ee')),
    ),
    paragraph: text('16px', '16px', 1.9, '#94a3b8'),
    strong: bold('#22d3ee', 700),
    body,
  },
  {
    id: 4,
    color: '#b45309',
    title: band(
      '#fef3c7',
      '24px 20px 20px',
      ornament('✿', 11, 8, 'color:#b45309'),
      title(18, 800, 1.4, '#78350f'),
      rule(50, 2, '#d97706', 10),
    ),
    heading: block(
      'margin:24px 20px 14px;text-align:center',
      block('font-size:12px;color:#d97706', '— · —'),
      block(heading(14, 800, '#44403c'), '{{HEADING}}'),
      block('font-size:12px;color:#d97706', '— · —'),
    ),
    paragraph: text('12px', '16px', 1.9, '#44403c'),
    strong: bold('#b45309', 800),
    body,
  },
  {
    id: 5,
    color: '#1a1a1a',
    title: h1(
      'margin:22px 0 14px;padding-bottom:12px;border-bottom:2px solid #07c160;' +
        'text-align:center;font-size:18px;font-weight:bold;color:#1a1a1a',
      '{{TITLE}}',
    ),
    heading: h2(
      'margin:20px 14px 10px;padding-left:10px;border-left:3px solid #07c160;' +
        'font-size:15px;font-weight:bold;line-height:1.4;color:#1a1a1a',
      '{{HEADING}}',
    ),
    paragraph: text('14px', '18px', 1.9, '#3f3f3f'),
    strong: bold('#07c160', 'bold'),
    body,
  },
  {
    id: 6,
    color: '#c8a048',
    title: band(
      '#fffdf8',
      '36px 28px 28px',
      ornament('◆', 11, 16, 'color:#c8a048'),
      title(22, 900, 1.5, '#c8a048'),
      rule(60, 1, '#c8a048', 18),
      rule(40, 1, '#c8a048', 4),
    ),
    heading: row(
      '22px 18px 12px',
      span(
        // VIII and its like are wider than the square.
        'flex-shrink:0;box-sizing:border-box;min-width:26px;height:26px;margin-right:10px;padding:0 3px;' +
          'border:1px solid #c8a048;' +
          'text-align:center;font-size:13px;font-weight:900;line-height:24px;color:#c8a048',
        '{{ROMAN}}',
      ),
      beside(heading(14, 800, '#c8a048')),
    ),
    paragraph: text('18px', '18px', 2, '#5a5a50'),
    strong: bold('#c8a048', 800),
    body,
  },
  {
    id: 7,
    color: '#5b5b7a',
    title: band(
      '#7c5ce7',
      '32px 24px 38px',
      ornament('✦ D E S I G N ✦', 11, 10, white(0.7)),
      title(22, 800, 1.5, '#fff'),
    ),
    heading: drawnElsewhere('#5b5b7a'),
    paragraph: text('16px', '16px', 1.9, '#4a4a6a'),
    strong: bold('#7c5ce7', 700),
    body,
  },
  {
    id: 8,
    color: '#5a2010',
    title: band(
      '#c75b3a',
      '32px 24px 40px',
      ornament('♦ 观 点 随 笔 ♦', 11, 12, white(0.6)),
      title(22, 900, 1.55, '#fff'),
      rule(60, 2, 'rgba(255,255,255,0.5)', 18),
    ),
    heading: row(
      '20px 18px 12px',
      shape('width:8px;height:8px;margin-right:10px;background:#c75b3a'),
      beside(heading(14, 800, '#5a2010')),
    ),
    paragraph: text('18px', '16px', 2, '#4a3028'),
    strong: bold('#c75b3a', 800),
    body,
  },
  {
    id: 9,
    color: '#4a5a6a',
    title: band(
      '#5bb89a',
      '32px 24px 36px',
      ornament('~ A U R O R A ~', 11, 10, white(0.75)),
      title(22, 800, 1.5, '#fff'),
    ),
    heading: drawnElsewhere('#4a5a6a'),
    paragraph: text('16px', '16px', 1.9, '#3d4a5a'),
    strong: bold('#5bb89a', 700),
    body,
  },
  {
    id: 10,
    color: '#8a9a70',
    title: block(
      'padding:32px 24px 36px;background:#e8eed8;border-bottom:3px solid #6b7c3e;text-align:center',
      ornament('♣ 自 然 随 笔 ♣', 11, 10, 'color:#8a9a70'),
      title(22, 800, 1.5, '#3a4a28'),
      rule(50, 2, '#6b7c3e', 16),
    ),
    heading: row(
      '20px 18px 12px',
      span('flex-shrink:0;margin-right:8px;font-size:14px', '♣'),
      beside(heading(14, 800, '#3a4a28')),
    ),
    paragraph: text('18px', '16px', 1.9, '#4a5440'),
    strong: bold('#6b7c3e', 800),
    body,
  },
  {
    id: 11,
    color: '#c23b2a',
    title: band(
      '#1b3150',
      '34px 24px 36px',
      ornament('✦ 随 笔 ✦', 11, 10, white(0.5)),
      title(22, 900, 1.5, '#fff'),
      block(
        'margin-top:16px;display:flex;justify-content:center;gap:4px',
        ...[28, 16, 8].map(width => shape(`width:${width}px;height:3px;background:#c23b2a`)),
      ),
    ),
    heading: baselineRow(
      '20px 18px 12px',
      span('flex-shrink:0;margin-right:8px;font-size:12px;font-weight:700;color:#c23b2a', '其{{CHINESE}}'),
      beside(heading(14, 800, '#1b3150')),
    ),
    paragraph: text('18px', '16px', 1.9, '#3a4a5a'),
    strong: bold('#c23b2a', 800),
    body,
  },
  {
    id: 12,
    color: '#b89340',
    title: block(
      'padding:36px 26px 28px;background:#fff;border-bottom:1px solid #b89340;text-align:center',
      ornament('★ S T E L L A R ★', 11, 14, 'color:#b89340'),
      title(22, 900, 1.55, '#b89340'),
      block(
        'margin-top:16px;display:flex;justify-content:center;align-items:center;gap:5px;line-height:1;color:#b89340',
        ...[10, 6, 10].map(size => span(`font-size:${size}px`, '★')),
      ),
    ),
    heading: row(
      '20px 18px 12px',
      span('flex-shrink:0;margin-right:8px;font-size:14px;color:#b89340', '★'),
      beside(heading(14, 800, '#b89340')),
    ),
    paragraph: text('18px', '16px', 1.9, '#4a5568'),
    strong: bold('#b89340', 800),
    body,
  },
  {
    id: 13,
    color: '#2d1a10',
    title: band('#fffaf5', '50px 28px 44px', title(26, 900, 1.45, '#2d1a10')),
    heading: drawnElsewhere('#2d1a10'),
    paragraph: text('18px', '16px', 2, '#374151'),
    strong: bold('#e8543e', 800),
    body,
  },
  {
    id: 14,
    color: '#4a5568',
    title: leftBand(
      '#1a365d',
      '40px 28px 36px',
      ornament('实 战 教 程', 11, 12, 'color:#fff;opacity:0.6'),
      title(22, 900, 1.45, '#fff'),
    ),
    heading: drawnElsewhere('#4a5568'),
    paragraph: text('0', '16px', 1.9, '#4a5568'),
    strong: bold('#1a365d', 800),
    body,
  },
  {
    id: 15,
    color: '#374151',
    title: leftBand('#fff', '18px 12px 24px', title(22, 900, 1.45, '#111827')),
    heading: drawnElsewhere('#374151'),
    paragraph: text('0', '16px', 1.9, '#374151'),
    strong: bold('#2adb5c', 'bold'),
    body,
  },
  {
    id: 16,
    color: '#c4a890',
    title: leftBand(
      '#fdf7f3',
      '56px 28px 48px',
      ornament('晚 · 安 · 信', 11, 12, 'color:#5c3d2e;opacity:0.6'),
      title(24, 900, 1.45, '#5c3d2e'),
    ),
    heading: drawnElsewhere('#c4a890'),
    paragraph: text('0', '16px', 2.2, '#6b4d3a'),
    strong: bold('#5c3d2e', 800),
    body,
  },
  {
    id: 17,
    color: '#2adb5c',
    title: block(
      'background:#fff;border:1.5px solid rgba(42,219,92,0.1);border-radius:12px;overflow:hidden',
      block(
        'padding:24px',
        block(
          'margin-bottom:20px;display:flex;align-items:center;gap:6px;line-height:1.5',
          star('#2adb5c'),
          star('#86efac'),
          span(
            'flex-shrink:0;padding:2px 8px;background:#2adb5c;border-radius:2px;' +
              'font-size:13px;font-weight:700;color:#fff',
            '竹韵',
          ),
          star('#86efac'),
          star('#2adb5c'),
          span('flex:1;height:1px;background:#dcfce7'),
          span('flex-shrink:0;font-size:11px;font-weight:700;color:#2adb5c', '竹韵'),
        ),
        p('margin:0 0 12px;font-size:22px;font-weight:900;line-height:1.35;color:#111827', '{{TITLE}}'),
        block('width:48px;height:3px;background:#2adb5c;border-radius:2px'),
        p('margin:0;font-size:13px;color:#6b7280'),
      ),
      block(
        'padding:10px 24px;background:#2adb5c;display:flex;justify-content:space-between;align-items:center;line-height:1.5',
        span('font-size:11px;font-weight:700;color:#fff', '竹韵'),
        span('font-size:10px;color:#b8f5c0', '竹韵'),
      ),
    ),
    heading: drawnElsewhere('#2adb5c'),
    paragraph: text('12px', '16px', 1.9, '#374151'),
    strong: bold('#2adb5c', 800),
    body,
  },
  {
    id: 18,
    color: '#99948C',
    title: band('#FAF8F5', '28px 22px 24px', title(22, 900, 1.45, '#3A3430')),
    heading: drawnElsewhere('#99948C'),
    paragraph: text('18px', '16px', 2.05, '#374151'),
    strong: bold('#5D7A74', 700),
    body,
  },
  // Colours and layout of this one come from the article's design; here they only keep its place.
  {
    id: 19,
    color: '#8b5cf6',
    title: band('#f5f3ff', '24px 18px', title(19, 900, 1.55, '#1e1b4b')),
    heading: drawnElsewhere('#8b5cf6'),
    paragraph: text('12px', '16px', 1.9, '#374151'),
    strong: '',
    body,
  },
  {
    id: 20,
    color: '#111',
    title: h1(
      'margin:0 4px 14px;padding-top:20px;font-size:18px;font-weight:800;line-height:1.5;color:#111',
      '{{TITLE}}',
    ),
    heading: drawnElsewhere('#111'),
    paragraph: 'margin:0 4px 14px;font-size:15px;line-height:1.9;color:#374151',
    strong: '',
    body,
  },
]
