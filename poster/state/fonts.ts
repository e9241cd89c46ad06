/** The typefaces of a poster's text, by role, in the order in which they are offered. The files lie in `fonts/`. */
export const posterFonts = {
  sans: { label: '思源黑体', family: 'MorviaPosterSans' },
  serif: { label: '思源宋体', family: 'MorviaPosterSerif' },
  rounded: { label: '站酷快乐体', family: 'MorviaPosterRounded' },
  brush: { label: '马善政楷书', family: 'MorviaPosterBrush' },
  display: { label: '得意黑', family: 'MorviaPosterDisplay' },
} as const

export type FontRole = keyof typeof posterFonts
export const fontRoles = Object.keys(posterFonts) as readonly FontRole[]

/** The role itself, or `sans` for one that the table lacks: models name fonts, too. */
export const fontRole = (role: unknown): FontRole =>
  typeof role === 'string' && Object.hasOwn(posterFonts, role) ? (role as FontRole) : 'sans'
