/*
 * Holds the default block styles and each theme's departures from them. `basics` turns a palette
 * and a side margin into default declarations, and the functions in `looks` take that result and
 * return only what differs. A look either writes a style anew or adapts a default with `over`,
 * which merges declarations by name. Role styles that a look omits stay as `basics` made them once
 * the caller merges both.
 */
import { contrast } from '../design.ts'
import type { BlockVariant, Palette, ThemeComponents } from './records.ts'

/**
 * Splits at each semicolon, so no value may contain one. Names are not trimmed: a space after a
 * semicolon would make a name differ from its namesake.
 */
const pairs = (style: string) =>
  style
    .split(';')
    .filter(Boolean)
    .map(declaration => {
      // Only the first colon separates name and value; later ones stay in the value.
      const colon = declaration.indexOf(':')
      return [declaration.slice(0, colon), declaration.slice(colon + 1)] as const
    })

/** Overrides declarations of a style by name. `border` also removes `border-left` and the like, whatever the order. */
export function over(style: string, changes: string) {
  // A map keeps a replaced name in its old place and puts new names at the end. A `border-left`
  // laid over a `border` therefore follows it and takes effect.
  const merged = new Map(pairs(style))
  for (const [name, value] of pairs(changes)) {
    // Only the four edge shorthands go; `border-radius` stays. An edge that comes after `border`
    // in `changes` is added again by a later pass of the loop.
    if (name === 'border') for (const edge of ['top', 'right', 'bottom', 'left']) merged.delete(`border-${edge}`)
    merged.set(name, value)
  }
  return [...merged].map(([name, value]) => `${name}:${value}`).join(';')
}

/** Paragraphs are justified everywhere, so centring must also set their last line. */
const centred = 'text-align:center;text-align-last:center'

type Roles = Record<BlockVariant, string>

/** The theme's colours, and the default styles that the looks build on. */
export type Basics = Palette & { inset: number; box: string; shared: string; roles: Roles; quote: string }

/**
 * Every part is optional, and so is each role, so a look can change a single callout.
 */
export type Look = Partial<
  Pick<ThemeComponents, 'quote' | 'quoteMark' | 'separator' | 'list' | 'headingKind'> & { roles: Partial<Roles> }
>

/**
 * The background of white cards. The light text of dark themes would be unreadable on white, so these use their own
 * colour.
 */
export const cardFill = ({ text, pale }: Pick<Palette, 'text' | 'pale'>, usual = '#fff') =>
  contrast(text, '#ffffff') < 4.5 ? pale : usual

export function basics(palette: Palette, inset: number): Basics {
  const { accent, text, pale, border } = palette
  // Neither `box` nor `shared` ends in a semicolon; the templates that use them add it.
  const box = `margin:22px ${inset}px`
  const shared = `font-size:14px;line-height:1.9;color:${text}`
  // Theme 3 has light text, #cbd5e1, so its cards use the pale colour #17243b instead of white.
  // The metrics block repeats the test with its own usual grey.
  const fill = cardFill(palette)
  const card = `${box};padding:16px;background:${fill};border:1px solid ${border};${shared}`
  return {
    ...palette,
    inset,
    box,
    shared,
    roles: {
      lead: `${box};padding:18px 20px;background:${pale};border-left:3px solid ${accent};${shared}`,
      callout: `${box};padding:18px 22px;background:${pale};border:1px solid ${accent};${shared}`,
      outro:
        `${box};padding:20px;background:${pale};border-top:1px solid ${border};border-bottom:1px solid ${border};` +
        `${centred};font-style:italic;${shared}`,
      caption: `margin:8px ${inset}px 24px;font-size:12px;line-height:1.7;${centred};color:#9ca3af`,
      product: card,
      comparison: card,
      price: `margin:12px 0 6px;font-size:28px;font-weight:900;line-height:1.3;color:${accent}`,
      testimonial: `${box};padding:18px;background:${fill};border:1px solid ${border};${shared}`,
      cta:
        `${box};padding:16px 20px;background:${accent};color:#fff;${centred};` +
        'font-size:15px;font-weight:700;line-height:1.7',
      formula:
        `${box};padding:20px 18px;background:${pale};border:1px solid ${border};${centred};` +
        `font-size:18px;font-weight:800;line-height:1.8;color:${text}`,
      metrics:
        `${box};padding:16px;background:${cardFill(palette, '#f9fafb')};border:1px solid ${border};border-radius:8px;` +
        `display:flex;gap:6px;text-align-last:center;${shared}`,
      navigation: `${box};padding:0 0 12px;display:flex;gap:12px;overflow-x:auto;flex-wrap:nowrap;white-space:nowrap;${shared}`,
    },
    quote:
      `${box};padding:18px 20px;background:${pale};border-left:3px solid ${accent};` +
      `font-size:13px;line-height:1.85;color:${text}`,
  }
}

/**
 * The line colour is a parameter because theme 1 passes its border colour and theme 6 its accent.
 */
const betweenLines = ({ box, text }: Basics, line: string) =>
  `${box};padding:18px 16px;border-top:1px solid ${line};border-bottom:1px solid ${line};${centred};` +
  `font-size:13px;line-height:1.9;color:${text}`

/** A white card that overlaps the block above it. */
const overlappingLead = ({ accent, border, shared }: Basics) =>
  `margin:-12px 16px 22px;padding:18px 20px;background:#fff;border:1px solid ${border};` +
  `border-left:4px solid ${accent};${shared}`

/**
 * Has its own ink because the theme's text colour is meant for light boxes. It replaces the
 * default callout completely, so the accent border disappears too.
 */
const nightCard = ({ box }: Basics, fill: string, ink: string) =>
  `${box};padding:18px 22px;background:${fill};font-size:14px;line-height:1.75;color:${ink}`

/**
 * Shared by themes 2 and 7, which differ only in the dark fill of the callout and in their
 * palettes.
 */
const violetCards = (basics: Basics, night: string): Look => ({
  roles: { lead: overlappingLead(basics), callout: nightCard(basics, night, '#c8b8f8') },
  quote: over(basics.quote, 'font-style:italic'),
  list: 'cards',
  headingKind: 'label',
})

/** Each theme's differences from the default styles. Themes without an entry use the defaults. */
export const looks: Readonly<Record<number, (basics: Basics) => Look>> = {
  1: basics => ({ quote: betweenLines(basics, basics.border), quoteMark: '“' }),
  2: basics => violetCards(basics, '#312e81'),
  6: basics => ({ quote: betweenLines(basics, basics.accent), quoteMark: '“' }),
  7: basics => violetCards(basics, '#2d1b6e'),
  // The two colours swap places: the outro has the accent above and #2d7b8a below, the quote the
  // reverse.
  8: ({ box, pale, accent, roles }) => ({
    roles: {
      lead: over(roles.lead, 'border-left:3px solid #2d7b8a'),
      outro: over(roles.outro, `border-top:2px solid ${accent};border-bottom:2px solid #2d7b8a`),
    },
    quote:
      `${box};padding:18px 22px;background:${pale};border-top:2px solid #2d7b8a;border-bottom:2px solid ${accent};` +
      `${centred};font-style:italic;font-size:13px;line-height:1.85;color:#6b5040`,
    separator: 'diamonds',
  }),
  9: basics => ({
    roles: { lead: overlappingLead(basics), callout: nightCard(basics, '#1a2a38', '#b8d8d0') },
    quote:
      `${basics.box};padding:18px 22px;background:${basics.pale};border:1px solid ${basics.border};` +
      'font-style:italic;font-size:13px;line-height:1.8;color:#5a6a7a',
    separator: 'dots',
    list: 'cards',
    headingKind: 'pill',
  }),
  // Changes the background alone; the accent border and the spacing of the default callout remain.
  10: ({ roles }) => ({
    roles: { callout: over(roles.callout, 'background:#e8eed8') },
    separator: 'dots',
    list: 'circles',
  }),
  // `border:0` takes the place of the callout's accent border. In the quote, `border` removes the
  // 3px accent bar on the left, which leaves an even frame.
  11: ({ border, roles, quote }) => ({
    roles: { callout: over(roles.callout, 'background:#1b3150;border:0;color:#fff') },
    quote: over(quote, `border:1px solid ${border}`),
    separator: 'diamonds',
    list: 'large-number',
  }),
  // Laying `border` over the two lines deletes both, so the quote keeps its centred text but gets
  // a frame on all four sides.
  12: basics => ({
    quote: over(betweenLines(basics, basics.border), `background:${basics.pale};border:1px solid ${basics.border}`),
    quoteMark: '“',
    separator: 'stars',
    list: 'outline',
  }),
  13: () => ({ headingKind: 'bar', list: 'tiles' }),
  14: ({ box, roles }) => ({
    roles: {
      callout:
        `${box};padding:12px 14px;background:#fffbeb;border:1px solid #fbd38d;` +
        'font-size:13px;line-height:1.8;color:#744210',
      formula: over(roles.formula, 'color:#1a365d'),
    },
    headingKind: 'step',
  }),
  15: () => ({ separator: 'dots', list: 'dark-circles', headingKind: 'qingfeng' }),
  16: ({ box, pale, border }) => ({
    roles: {
      outro: `${box};padding:28px 22px;background:#5c3d2e;${centred};font-size:18px;line-height:1.9;color:#fff`,
      callout: `${box};padding:24px 0;${centred};font-size:16px;font-weight:800;line-height:2;color:#5c3d2e`,
    },
    quote:
      `${box};padding:24px 20px;background:${pale};border:1px solid ${border};` +
      'font-size:14px;line-height:2;color:#7a5a45',
    quoteMark: '“',
    list: 'reminders',
    headingKind: 'gentle',
  }),
  // The dashed frame removes the lead's left bar and the outro's two lines. The lead needs
  // `centred` added, while the outro has it by default and only drops its italics.
  17: ({ border, roles }) => ({
    roles: {
      lead: over(roles.lead, `border:1px dashed ${border};border-radius:6px;${centred}`),
      outro: over(roles.outro, `border:1.5px dashed ${border};border-radius:8px;font-style:normal`),
    },
    list: 'circles',
    headingKind: 'bamboo',
  }),
  18: basics => ({
    roles: {
      callout:
        `${basics.box};padding:18px 22px;background:#2D3530;border-left:4px solid ${basics.accent};` +
        'font-size:14px;line-height:1.9;color:#D8DCD0',
    },
    quote: betweenLines(basics, basics.border),
    quoteMark: '“',
    separator: 'history',
    list: 'outline',
    headingKind: 'history',
  }),
  // These blocks are set like paragraphs, with a 4px side margin and no box. Roles not named here,
  // such as product, still use the theme's inset of 12.
  20: ({ text, accent }) => {
    const plain = `margin:0 4px 14px;font-size:15px;line-height:1.9;color:${text}`
    const loud = `margin:0 4px 14px;font-size:16px;font-weight:700;line-height:1.8;color:${accent}`
    return { roles: { lead: plain, callout: loud, outro: plain }, quote: loud, list: 'plain', headingKind: 'plain' }
  },
}
