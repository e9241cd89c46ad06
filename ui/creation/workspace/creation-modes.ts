/** The ways to make a video; every creation project belongs to one of them. */
export type CreationMode =
  | 'heartfelt'
  | 'digital'
  | 'product_oral'
  | 'product_showcase'
  | 'store_visit'
  | 'creative'
  | 'motion'
  | 'omni'
  | 'live'

/** Whether the mode makes videos of products or of a store. */
export const isCommerceMode = (mode: CreationMode) =>
  mode === 'product_oral' || mode === 'product_showcase' || mode === 'store_visit'
