/** The tags' own colours, made for dots, by the id stored with the tag. */
export const TAG_CHIP_COLORS: Readonly<Record<string, string>> = {
  blue: 'var(--tag-blue)',
  gray: 'var(--tag-gray)',
  green: 'var(--tag-green)',
  yellow: 'var(--tag-yellow)',
  orange: 'var(--tag-orange)',
  cyan: 'var(--tag-cyan)',
  red: 'var(--tag-red)',
  teal: 'var(--tag-teal)',
  purple: 'var(--tag-purple)',
  indigo: 'var(--tag-indigo)',
}

/** The colour that a tag's name is written in, so that it can be read. */
export const tagChipColor = (color: unknown): string =>
  `color-mix(in srgb, ${TAG_CHIP_COLORS[String(color)] ?? TAG_CHIP_COLORS.blue} 60%, var(--ink))`
