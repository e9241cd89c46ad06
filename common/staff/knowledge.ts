/** What staff answer from beside their own texts: documents in spaces, and what is learnt from notes. */

export type SpaceStaffBinding = {
  staff_ids: string[]
  /** Names the state of the binding; a change goes out with the one that was read. */
  revision: string
  /** The staff that can be chosen. */
  items: { id: string; name: string }[]
}

/** A document as it was once imported. */
export type DocumentDownload = { filename: string; content_base64: string; sha256: string }

export type LearningAccount = {
  id: string
  name: string
  enabled: boolean
  /** The account still lets the shop in. */
  authorized: boolean
  /** Its notes can be learnt. */
  configured: boolean
}
/** The switches of automatic learning; there is one set for the whole shop. */
export type ReferenceLearning = { version: number; items: LearningAccount[] }
