import type { PlainRecord } from '../../checks.ts'
import { number, recordOf, text } from './shapes.ts'
import { readItems } from './works.ts'

/** What a text is written from. Unless `use_my_context` is false, the cloud may add what it knows of the business. */
export type TextOrder = { kind: string; text: string; context?: string; use_my_context?: boolean }

export type TextResult = { id: string; kind: string; provider?: string; text: string }

/** A text comes with its request. A plan for a video is only begun with it, and a review has a report of its own. */
export type TextReply = Omit<TextResult, 'text'> & { text?: string; status?: string; review?: unknown }

/** A text request as its key finds it. */
export type TextRequest = {
  id?: string
  key?: string
  kind?: string
  status: string
  result?: TextResult
  error?: { message?: string }
}

/** A copy of the library, or the transcript of a video. The cloud tells more about it than is named here. */
export type CopySource = PlainRecord & { kind: 'library' | 'extraction'; id: string; version: number; title?: string }

/** What a copy was made from, and in which way. */
export type SourceGeneration = {
  id: string
  action: 'rewrite' | 'structured'
  source: CopySource
  structure_type?: string | null
  persona_id?: string | null
}

/** A copy that was made from a source. */
export type CopyGeneration = SourceGeneration & { text: string }

/** What a copy is made from; with notes, how the one that came of it is changed. */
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

/** One way to build a new copy. */
export type CopyStructure = { value: number; key: string; name: string; description: string; example: string }
export const readStructures = readItems<CopyStructure>(recordOf({ key: text, name: text }))

export type SavedCopy = { id: string; title: string; content: string; created_at: number }
export const readCopyHistory = readItems<SavedCopy>(
  recordOf({ id: text, title: text, content: text, created_at: number }),
)

export type CopyVariant = 1 | 2 | 3

/** What is said in a video, once it has been listened to. */
export type Transcription = { id: string; status: string; url?: string; transcript?: string }
