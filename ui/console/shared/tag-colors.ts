/** The colours that a tag's name is written in, by the id stored with the tag. */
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

export const tagChipColor = (color: unknown): string | undefined =>
  TAG_CHIP_COLORS[String(color)] ?? TAG_CHIP_COLORS.blue
