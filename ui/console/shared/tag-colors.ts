/** The colours of tags by the id that is stored with the tag. They are made for dots. */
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

/** A darker shade of a tag's colour, in which its name is readable. */
export const tagChipColor = (color: unknown): string =>
  `color-mix(in srgb, ${TAG_CHIP_COLORS[String(color)] ?? TAG_CHIP_COLORS.blue} 60%, var(--ink))`
