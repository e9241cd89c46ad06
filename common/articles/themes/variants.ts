/** What a block of an article may be beyond its tag. Every theme gives each of them a look. */
export const blockVariants = [
  'lead',
  'callout',
  'outro',
  'caption',
  'product',
  'price',
  'comparison',
  'testimonial',
  'cta',
  'formula',
  'metrics',
  'navigation',
] as const

export type BlockVariant = (typeof blockVariants)[number]
