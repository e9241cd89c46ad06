/** Pictures and files of the console. Their bytes cross as text. */

export type StoredPicture = { name?: string; content_base64: string; data?: { mime?: string } }
export type ConversationAttachment = {
  id: string
  name: string
  content_base64: string
  data: { bytes: number; sha256: string }
}
