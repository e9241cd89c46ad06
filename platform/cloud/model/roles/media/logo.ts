/*
 * Steers a short dialogue in which each pass reads the tool calls recorded so far and returns the
 * one next step: list the brand images, ask which logo is meant, open it, then answer. No progress
 * is stored here, so the order of the checks is what moves the dialogue forward.
 */
import { listOf } from '../../../core/director.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { call, lastCall, mayCall } from '../helper/flow.ts'
import { answerOf, picture, troubleOf, use, used } from './tools.ts'

/** Finds the logo among the brand images and looks at it; where several fit, the user says which. */
export function logo(talk: Talk): Answer {
  const listed = used(talk, 'assets', { action: 'list' })
  if (!listed) return use('assets', { action: 'list' }, '我去图片资料里找一下。')
  if (listed.failed) return { text: `图片资料暂时打不开。${troubleOf(listed)}` }
  const logos = listOf(answerOf(listed).brand_assets).filter(({ category }) => category === 'logo')
  if (!logos.length) return { text: '图片资料里还没有标志。请到“我的资料”里的“图片资料”添加，之后海报和视频都能用上。' }

  const names = logos.map(({ name }) => ({ label: String(name) }))
  if (logos.length > 1 && mayCall(talk, 'ask_user'))
    return call('ask_user', { question: '有几个标志，你说的是哪一个？', choices: names.slice(0, 8) })
  const answer = lastCall(talk, 'ask_user')?.result ?? ''
  // A sole logo needs no answer. Among several, the first whose name occurs in the answer wins; if
  // no name occurs, `one` stays undefined and the dialogue ends.
  const one = logos.length > 1 ? logos.find(({ name }) => answer.includes(String(name))) : logos[0]
  if (!one) return { text: '好，想好用哪一个再告诉我。' }
  const seen = used(talk, 'assets', { action: 'get' })
  if (!seen) return use('assets', { action: 'get', brand_id: one.id })
  if (seen.failed) return { text: `找到了“${one.name}”，但没能打开来看。${troubleOf(seen)}` }
  const [, path] = /\[图片：[^\n]+?，路径 ([^\]，]+)/.exec(seen.result) ?? []
  return {
    text: [
      ...(path ? [picture(String(one.name), path)] : []),
      `找到了“${one.name}”。做海报和视频时我直接用这份原图，不会重画。`,
    ].join('\n\n'),
  }
}
