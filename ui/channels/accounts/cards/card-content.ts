import type { ChannelCardContent, ChannelCardType, LeadField } from '#common/channels/accounts.ts'

export const MOST_QUESTIONS = 5
export const GUIDE_LENGTH = 100
export const QUESTION_LENGTH = 14

/** A card in its form: what only the other type has stays empty. */
export type CardDraft = {
  type: ChannelCardType
  guide: string
  questions: readonly string[]
  asset_id: string
  fields: readonly LeadField[]
}

/** A card as the platform knows it, with what it is recognised by. */
export type StoredCard = ChannelCardContent & { id: string; version: number }

const emptyOf = (type: ChannelCardType, guide: string): CardDraft => ({
  type,
  guide,
  asset_id: '',
  fields: [],
  questions: type === 'question_card' ? [''] : [],
})

export const draftOf = (card: StoredCard | null): CardDraft =>
  card ? { ...emptyOf(card.type, ''), ...card.definition } : emptyOf('question_card', '')

/** Another type keeps only what both have. */
export const withType = ({ guide }: CardDraft, type: ChannelCardType): CardDraft => emptyOf(type, guide)

export const contentOf = ({ type, guide, questions, asset_id, fields }: CardDraft): ChannelCardContent =>
  type === 'question_card'
    ? { type, definition: { guide, questions } }
    : { type, definition: { guide, asset_id, fields } }

export function isComplete({ type, guide, questions, asset_id, fields }: CardDraft): boolean {
  if (!guide.trim()) return false
  return type === 'question_card'
    ? questions.length > 0 && questions.every(question => question.trim())
    : asset_id !== '' && fields.length > 0
}
