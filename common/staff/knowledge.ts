/** The knowledge of AI staff besides their own settings: documents in spaces, and notes on the platforms. */

export type SpaceStaffBinding = {
  staff_ids: string[]
  /** Optimistic locking: changes must name the current revision. */
  revision: string
  /** The staff that can be selected. */
  items: { id: string; name: string }[]
}

/** An imported document in its original form. */
export type DocumentDownload = { filename: string; content_base64: string; sha256: string }

export type LearningAccount = {
  id: string
  name: string
  enabled: boolean
  /** The account's authorisation is valid. */
  authorized: boolean
  /** The cloud can read the account's notes. */
  configured: boolean
}
/** The switches for learning from notes automatically. The whole shop shares them. */
export type ReferenceLearning = { version: number; items: LearningAccount[] }
