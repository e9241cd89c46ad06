/** A colour that a name can be read in: the tags' own are made for dots. */
const written = (dot: string) => `color-mix(in srgb, ${dot} 60%, var(--ink))`

/** The colours that a tag's name is written in, by the id stored with the tag. */
export const TAG_CHIP_COLORS: Readonly<Record<string, string>> = {
  blue: written('var(--tag-blue)'),
  gray: written('var(--tag-gray)'),
  green: written('var(--tag-green)'),
  yellow: written('var(--tag-yellow)'),
  orange: written('var(--tag-orange)'),
  cyan: written('var(--tag-cyan)'),
  red: written('var(--tag-red)'),
  teal: written('var(--tag-teal)'),
  purple: written('var(--tag-purple)'),
  indigo: written('var(--tag-indigo)'),
}

export const tagChipColor = (color: unknown): string | undefined =>
  TAG_CHIP_COLORS[String(color)] ?? TAG_CHIP_COLORS.blue
