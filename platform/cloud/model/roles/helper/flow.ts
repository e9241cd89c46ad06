import type { PlainRecord } from '#common/checks.ts'
import type { Done, Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'

/** One kind of work from its first call to the closing words; each request goes on where the calls so far have led. */
export type Flow = (talk: Talk) => Answer

export const call = (name: string, input: PlainRecord, text?: string): Answer => ({ text, calls: [{ name, input }] })

export const lastCall = ({ done }: Talk, name: string): Done | undefined => done.findLast(entry => entry.name === name)

/** A step that is skipped where its tool isn't offered, and taken once. */
export const mayCall = (talk: Talk, name: string) => talk.tools.includes(name) && !lastCall(talk, name)

/** The id of an offered skill whose id or description fits. */
export const skillFor = ({ system, tools }: Talk, subject: RegExp): string | undefined =>
  tools.includes('skill')
    ? [...system.matchAll(/^- ([\w-]+)：(.+)$/gm)].find(([line]) => subject.test(line))?.[1]
    : undefined

/** Why a call failed, in words for the user: the rest of a result is meant for the model. */
export function reasonOf({ result }: Done): string {
  if (result.includes('用户没有同意')) return '你没有允许，这一步就没有做。'
  return `${result.trim().split(/[。\n]/)[0]}。`
}
