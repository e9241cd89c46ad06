import type { PlainRecord } from '#common/checks.ts'
import type { ScriptedReplies } from '../core/scripted-replies.ts'
import { checkModelRequest } from './check.ts'
import type { Role } from './role.ts'
import { articles } from './roles/articles/index.ts'
import { helper } from './roles/helper/index.ts'
import { media } from './roles/media/index.ts'
import { mentor } from './roles/mentor/index.ts'
import { search } from './roles/search.ts'
import { summary } from './roles/summary.ts'
import { talkOf } from './talk.ts'
import { answerEvents } from './writer.ts'

/** The first that fits answers. */
const roles: readonly Role[] = [search, summary, articles, mentor, media, helper]

/** `pieceMs` is the pause behind every few characters; a test can do without. */
export function answerModel(body: PlainRecord, scripted: ScriptedReplies, pieceMs?: number): AsyncIterable<string> {
  checkModelRequest(body)
  const talk = talkOf(body)
  const next = talk.serverTool ? null : scripted.next()
  if (next) return answerEvents(String(body.model), next.reply, { halted: next.halted, pieceMs })
  const role = roles.find(({ fits }) => fits(talk)) ?? helper
  return answerEvents(String(body.model), role.next(talk, scripted.takeFault), { pieceMs })
}
