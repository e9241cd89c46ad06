import { deepEqual } from '../deep-equal.ts'
import type { ContentPart } from './events.ts'

export type FileOrImage = Extract<ContentPart, { path: string }>

/**
 * What stands in a composer. The chosen skill goes before the text as `/<name>`. The id is the same on all devices that
 * offer the draft; older pages store none.
 */
export type DraftContent = { text: string; skill: string; parts: readonly FileOrImage[]; id?: string }

/** Serialises a draft for the host, which stores one string for each conversation: plain text, or JSON if needed. */
export const writeDraft = ({ text, skill, parts, id }: DraftContent): string =>
  skill || parts.length || (text && id) ? JSON.stringify({ text, skill, parts, id }) : text

export function readDraft(stored: string): DraftContent {
  if (stored.startsWith('{"text":')) {
    try {
      const { text, skill, parts, id } = JSON.parse(stored) as Partial<DraftContent>
      if (typeof text === 'string' && typeof skill === 'string' && Array.isArray(parts))
        return { text, skill, parts, id }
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

/** Separates a message's words from the skill before them. */
export function splitSkill(text: string): { skill: string; words: string } {
  const [, skill = '', words = ''] = /^\/([\w-]+)(?:\s+([\s\S]*))?$/.exec(text) ?? []
  return skill ? { skill, words } : { skill, words: text }
}

/** Whether a stored draft is the text of this message, with its files; by its id, if given, also this very draft. */
export function isDraftOf(stored: string, content: readonly ContentPart[], requestId = ''): boolean {
  const draft = readDraft(stored)
  return mayBeDraft(draft.id, requestId) && deepEqual(contentOf(draft), content)
}

/** A short hash (FNV-1a) that tells the versions of one draft apart. */
function hashOf(content: readonly ContentPart[]): string {
  const text = JSON.stringify(content.map(part => [part.type, part.type === 'text' ? part.text : part.path]))
  let hash = 0x811c9dc5
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193)
  return (hash >>> 0).toString(36)
}

/** The request id of a sent draft. All devices that send the same draft unchanged use the same one. */
export const draftRequestId = (draftId: string, content: readonly ContentPart[]) =>
  `draft:${draftId}:${hashOf(content)}`

/** Whether one of these requests has sent exactly this stored draft. */
export function isDraftSent(stored: string, requestIds: ReadonlySet<string>): boolean {
  const draft = readDraft(stored)
  return draft.id !== undefined && requestIds.has(draftRequestId(draft.id, contentOf(draft)))
}

/** The id of the draft that was sent with this request id; undefined for messages of older pages and other callers. */
export const draftIdOf = (requestId: string): string | undefined => /^draft:([^:]+):/.exec(requestId)?.[1]

/** Whether a message may have been this draft. Only two different ids exclude it. */
export function mayBeDraft(draftId: string | undefined, requestId: string): boolean {
  const sent = draftIdOf(requestId)
  return !draftId || !sent || sent === draftId
}

/** Whether one of the `known` requests was another version of the same draft. */
export function isOtherVersionKnown(requestId: string, known: Iterable<string>): boolean {
  const draftId = draftIdOf(requestId)
  return draftId !== undefined && [...known].some(id => id !== requestId && draftIdOf(id) === draftId)
}

/** The code with which the host refuses a draft of which it has accepted another version. */
export const otherVersionSent = 'session/draft-sent'
