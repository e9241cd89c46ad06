import type { PlainRecord } from '#common/checks.ts'
import type { Role } from './role.ts'
import { helper } from './roles/helper.ts'
import { talkOf } from './talk.ts'
import { answerEvents } from './writer.ts'

/** The first that fits answers. */
const roles: readonly Role[] = [helper]

export function answerModel(body: PlainRecord): AsyncIterable<string> {
  const talk = talkOf(body)
  const role = roles.find(({ fits }) => fits(talk)) ?? helper
  return answerEvents(String(body.model ?? 'local'), role.next(talk))
}
