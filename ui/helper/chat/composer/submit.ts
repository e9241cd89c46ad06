import type { ContentPart, InteractionAnswer } from '#common/agent/events.ts'
import type { Draft } from './drafts.ts'

const partsOf = ({ attachments }: Draft) => attachments.flatMap(({ part }) => part ?? [])

/** The message that a draft becomes: its files, then its words with the skill before them. */
export function contentOf(draft: Draft): ContentPart[] {
  const text = [draft.skill && `/${draft.skill}`, draft.text.trim()].filter(Boolean).join(' ')
  return text ? [...partsOf(draft), { type: 'text', text }] : partsOf(draft)
}

/** The same as an answer to a question, which holds words only: files are named by their place. */
export function replyOf(draft: Draft): InteractionAnswer {
  const files = partsOf(draft).map(({ path }) => `附件：${path}`)
  return { kind: 'question', choices: [], text: [draft.text.trim(), ...files].filter(Boolean).join('\n') }
}
