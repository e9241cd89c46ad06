import { deepEqual } from '../deep-equal.ts'
import type { ContentPart } from './events.ts'

export type FileOrImage = Extract<ContentPart, { path: string }>

/** What stands in a composer. The chosen skill goes before the text as `/<name>`. */
export type DraftContent = { text: string; skill: string; parts: readonly FileOrImage[] }

/** Serialises a draft for the host, which stores one string for each conversation: plain text, or JSON if needed. */
export const writeDraft = ({ text, skill, parts }: DraftContent): string =>
  skill || parts.length ? JSON.stringify({ text, skill, parts }) : text

export function readDraft(stored: string): DraftContent {
  if (stored.startsWith('{"text":')) {
    try {
      const { text, skill, parts } = JSON.parse(stored) as Partial<DraftContent>
      if (typeof text === 'string' && typeof skill === 'string' && Array.isArray(parts)) return { text, skill, parts }
    } catch {
      // Not JSON: the user has typed a text that begins like it.
    }
  }
  return { text: stored, skill: '', parts: [] }
}

/** Converts a draft to a message: files first, then the text with the skill as prefix. */
export function contentOf({ text, skill, parts }: DraftContent): ContentPart[] {
  const words = [skill && `/${skill}`, text.trim()].filter(Boolean).join(' ')
  return words ? [...parts, { type: 'text', text: words }] : [...parts]
}

/** Whether a stored draft is the text of this message, with its files. */
export const isDraftOf = (stored: string, content: readonly ContentPart[]): boolean =>
  deepEqual(contentOf(readDraft(stored)), content)
