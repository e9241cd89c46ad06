import type { PlainRecord } from '../../checks.ts'
import { number, recordOf, text } from './shapes.ts'
import { readItems } from './works.ts'

/** A request for a text. The cloud may use what it knows of the business unless `use_my_context` is false. */
export type TextOrder = { kind: string; text: string; context?: string; use_my_context?: boolean }

export type TextResult = { id: string; kind: string; provider?: string; text: string }

/** Texts are returned at once. Video plans are returned as jobs in progress, and reviews as reports. */
export type TextReply = Omit<TextResult, 'text'> & { text?: string; status?: string; review?: unknown }

/** A text request, looked up by its idempotency key. */
export type TextRequest = {
  id?: string
  key?: string
  kind?: string
  status: string
  result?: TextResult
  error?: { message?: string }
}

/** The source of a text: an item of the library or a video's transcript. The cloud adds other members. */
export type CopySource = PlainRecord & { kind: 'library' | 'extraction'; id: string; version: number; title?: string }

/** The source and the method of a text. */
export type SourceGeneration = {
  id: string
  action: 'rewrite' | 'structured'
  source: CopySource
  structure_type?: string | null
  persona_id?: string | null
}

/** A text written from a source. */
export type CopyGeneration = SourceGeneration & { text: string }

/** A request for a text from a source. With `revision_notes` it revises `current_text`. */
export type SourceOrder = {
  source_kind: CopySource['kind']
  source_id: string
  source_version: number
  action: SourceGeneration['action']
  structure_type?: string
  persona_id?: string
  revision_notes?: string
  current_text?: string
}

/** A structure for new texts. */
export type CopyStructure = { value: number; key: string; name: string; description: string; example: string }
export const readStructures = readItems<CopyStructure>(recordOf({ key: text, name: text }))

export type SavedCopy = { id: string; title: string; content: string; created_at: number }
export const readCopyHistory = readItems<SavedCopy>(
  recordOf({ id: text, title: text, content: text, created_at: number }),
)

export type CopyVariant = 1 | 2 | 3

/** The transcript of a video, once it is ready. */
export type Transcription = { id: string; status: string; url?: string; transcript?: string }
