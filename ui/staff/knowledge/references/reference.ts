import { useQuery } from '@tanstack/react-query'
import type { ConsoleRecord } from '#common/console/records.ts'
import type { LearningAccount, ReferenceLearning } from '#common/staff/knowledge.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, onceMore } from '#ui/console/shared/requests/request.ts'

/** The description of a Xiaohongshu note. AI staff read it when a customer sends one of its cards. */
export type ReferenceKnowledge = ConsoleRecord<{
  content_type?: 'note_card'
  channel_id?: string
  card_ids?: string[]
  description?: string
  /** The selected cards with their current names. */
  cards?: { id: string; name: string; active: boolean }[]
  /** Written by automatic learning. */
  is_summarized?: boolean
}>

export type ReferenceDraft = { name: string; channel_id: string; card_ids: string[]; description: string }

export function referenceDraftOf(record?: ReferenceKnowledge | null): ReferenceDraft {
  const { channel_id = '', card_ids = [], description = '' } = record?.data ?? {}
  return { name: record?.name || '未命名', channel_id, card_ids, description }
}

export const isWholeReference = ({ name, channel_id, card_ids, description }: ReferenceDraft): boolean =>
  Boolean(name.trim() && channel_id && card_ids.length && description.trim())

/** The id makes it a record, as `useRecordDraft` requires. */
export type EditedLearning = ReferenceLearning & { id: string }

export const canLearn = ({ authorized, configured }: LearningAccount): boolean => authorized && configured

/** The shop's Xiaohongshu accounts with their switches for automatic learning. */
export const useReferenceLearning = () =>
  useQuery({
    queryKey: consoleKey('reference-learning'),
    queryFn: async (): Promise<EditedLearning> => ({
      ...(await customerRequest('GET', '/reference-learning')),
      id: 'learning',
    }),
    retry: onceMore,
  })
