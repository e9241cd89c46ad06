/** What the poster service offers at the moment. */
export type PosterCapabilities = {
  enabled: boolean
  /** Scenes in the user's own words. */
  open_scene?: boolean
  /** The image model draws the text itself. */
  native_typography?: boolean
  /** A picture's confirmed description is sent with its order. */
  modular_references?: boolean
  ratios?: string[]
  /** Why the service isn't available, as a code and as a sentence. */
  reason?: string
  user_note?: string
  retry_automatically?: boolean
}
