/** The fonts of poster texts by role, in display order. The files are in `fonts/`. */
export const posterFonts = {
  sans: { label: '思源黑体', family: 'MorviaPosterSans' },
  serif: { label: '思源宋体', family: 'MorviaPosterSerif' },
  rounded: { label: '站酷快乐体', family: 'MorviaPosterRounded' },
  brush: { label: '马善政楷书', family: 'MorviaPosterBrush' },
  display: { label: '得意黑', family: 'MorviaPosterDisplay' },
} as const

export type FontRole = keyof typeof posterFonts
export const fontRoles = Object.keys(posterFonts) as readonly FontRole[]

/** Falls back to `sans` for an unknown role, as models also choose fonts. */
export const fontRole = (role: unknown): FontRole =>
  typeof role === 'string' && Object.hasOwn(posterFonts, role) ? (role as FontRole) : 'sans'
