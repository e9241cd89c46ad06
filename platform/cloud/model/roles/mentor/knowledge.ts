import { listOf } from '../../../core/director.ts'
import { recordIn, type Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { call, lastCall } from '../helper/flow.ts'

export type Piece = { title: string; content: string }

export type Findings = { pieces: Piece[]; reached: boolean }

export const search = (queries: readonly string[]): Answer => call('search_ip_knowledge', { queries })

/** What the mentor has found in this turn, or null before she has looked. */
export function findings(talk: Talk): Findings | null {
  const done = lastCall(talk, 'search_ip_knowledge')
  if (!done) return null
  const { status, items } = recordIn(done.result)
  const pieces = listOf(items).map(({ title, content }) => ({ title: String(title), content: String(content) }))
  return { pieces, reached: !done.failed && status !== 'unavailable' }
}

/** A piece's own advice in one sentence. */
export const adviceOf = ({ content }: Piece) => `${content.split('。')[0]}。`
