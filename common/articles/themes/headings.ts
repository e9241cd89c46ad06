/*
 * Chooses the CSS for one section heading from the theme's `headingKind` and the heading's
 * position. Small helpers build the shared margin, font and flex declarations, and `plain` or
 * `numbered` packs them into a presentation without or with a number. The position decides the
 * number shown and, for labels, the fill colour.
 */
import type { HeadingPresentation, ThemeComponents } from './records.ts'

/** Themes in which every second heading has another label colour. */
const EVEN_LABEL_COLOURS: Record<number, string> = { 7: '#9068f0', 9: '#8b6cc0' }

/**
 * Indexed by position minus one, so heading 3 gets 叁. From the eleventh on, the lookup is
 * undefined and ordinary digits are used.
 */
const CAPITALS = '壹贰叁肆伍陆柒捌玖拾'

/**
 * The ring of rays as a CSS background. It lies exactly below the SVG and replaces it on the platform, which removes
 * SVG.
 */
const RAYS =
  'background:radial-gradient(circle,#fff 22px,transparent 22.5px 29.5px,#fff 30px),' +
  'repeating-conic-gradient(from -1.6deg,#2adb5c 0 3.2deg,transparent 3.2deg 15deg);border-radius:50%'

/**
 * Pads but never cuts: 3 becomes 03, 12 stays 12 and 100 stays 100.
 */
const twoDigits = (index: number) => String(index).padStart(2, '0')

/** The style of the `index`-th section heading, counted from 1; null if the theme draws headings with a template. */
export function headingPresentation(components: ThemeComponents, index: number): HeadingPresentation | null {
  const { id, accent, secondary, text, inset, headingKind } = components
  const margin = `margin:28px ${inset}px 16px`
  const common = (ink = text, size = 16) => `${margin};font-size:${size}px;font-weight:800;line-height:1.4;color:${ink}`
  // Starts with a semicolon because it is appended to a style that has none at its end.
  const row = (gap: number) => `;display:flex;align-items:center;gap:${gap}px`
  const plain = (outer: string, inner = ''): HeadingPresentation => ({ outer, inner, mark: '', rays: false })
  const numbered = (outer: string, mark: string, badge: string, inner = '', rays = false): HeadingPresentation => ({
    outer,
    inner,
    mark,
    badge,
    rays,
  })
  const label = (padding: string, more = '') => {
    // Odd headings take the accent. Even ones take the design's second colour in theme 19, or the
    // table's colour: in theme 7, heading 1 is #7c5ce7 and heading 2 is #9068f0. Other themes
    // repeat the accent.
    const fill = index % 2 ? accent : id === 19 ? secondary : (EVEN_LABEL_COLOURS[id] ?? accent)
    return plain(
      margin,
      `display:inline-block;padding:${padding};background:${fill};color:#fff;` +
        `font-size:14px;font-weight:700;line-height:1.4${more}`,
    )
  }

  switch (headingKind) {
    case 'existing':
      return null
    case 'label':
      return label('6px 18px')
    case 'pill':
      return label('4px 14px', ';border-radius:99px')
    case 'bar':
      return plain(`${common()};padding-left:10px;border-left:3px solid ${accent}`)
    case 'step':
      return numbered(
        common('#1a365d') + row(10),
        String(index),
        'flex-shrink:0;width:30px;height:30px;background:#1a365d;color:#fff;' +
          'font-size:14px;font-weight:900;line-height:30px;text-align:center',
      )
    // Number and text carry the same shadow, and baseline alignment keeps the 46px digits and the
    // 15px text on one line.
    case 'qingfeng': {
      const shadow = 'box-shadow:0 6px 0 #cef5d9'
      return numbered(
        `${margin};display:flex;align-items:baseline;gap:6px`,
        twoDigits(index),
        'flex-shrink:0;font-size:46px;font-weight:900;font-style:italic;letter-spacing:-2px;line-height:1.1;' +
          `color:#111827;${shadow}`,
        `font-size:15px;font-style:italic;font-weight:800;color:#2adb5c;${shadow}`,
      )
    }
    // The box must stay 64px square to match the SVG of `bambooRays`, and the equal line height
    // centres the number in it. `rays` is true only for this kind.
    case 'bamboo':
      return numbered(
        common('#111827', 22) + row(16),
        twoDigits(index),
        `flex-shrink:0;width:64px;height:64px;${RAYS};color:#2adb5c;` +
          'font-size:20px;font-weight:900;line-height:64px;text-align:center',
        '',
        true,
      )
    // The left padding of 42px holds the 32px line drawn by the gradient and leaves 10px before
    // the numeral.
    case 'history':
      return numbered(
        common('#2D2822', 17) + row(6),
        CAPITALS[index - 1] ?? String(index),
        'flex-shrink:0;padding-left:42px;background:linear-gradient(#9BB5B0,#9BB5B0) left center/32px 1px no-repeat;' +
          'font-size:12px;line-height:1;color:#5D7A74',
      )
    case 'gentle':
      return plain(
        `${margin}${row(12)};justify-content:center;text-align:center;font-size:13px;font-weight:600;color:#c8a890`,
        'flex:1;padding-top:10px;border-top:1px solid #f0d8c0',
      )
    // Sets its own side margin of 4px and ignores `inset`.
    case 'plain':
      return plain('margin:22px 4px 14px;font-size:18px;font-weight:800;line-height:1.5;color:#111')
  }
}
