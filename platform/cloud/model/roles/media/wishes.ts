import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { card } from './card.ts'
import { copy } from './flow.ts'
import { logo } from './logo.ts'
import { film, photoEdit } from './plan.ts'
import { poster } from './poster.ts'
import { talking } from './talking.ts'

/** What the user's words ask for. A wish that is seen where there is none costs money. */

export type Work = (talk: Talk) => Answer

/** The first that fits. */
const wishes: readonly [words: RegExp, work: Work][] = [
  [/商品卡/, card],
  [/海报/, poster],
  [/爆款文案/, copy],
  [/口播/, talking],
  [/(衣服|服装|背景(?!音乐)).{0,8}换|换.{0,12}(衣服|服装|旗袍|裙|外套|(?<!包)装(?!修)|服|背景(?!音乐))/, photoEdit],
  [/(生成|做|拍|来|剪).{0,20}视频|探店视频|商品视频/, film],
  [/标志(?!性)|logo/i, logo],
]

/** Who asks how it's done, or wants words for it, doesn't want it made. */
const onlyTalks =
  /怎么|如何|什么|哪些|技巧|脚本|提示词|视频号|方案|计划|多少钱|要多久|收费|(能|会|可以)(做|拍|生成).{0,8}吗/
/** "不做海报了", "先别生成视频"; not "要不做条视频", and not "别拍到人脸". */
const refuses =
  /取消|(?<![要能好会行是])(别|不)(再|用|想|要|必|急着)*(做|生成|拍|剪|换|画|弄|来|出|要).{0,8}?(了|视频|海报|口播|商品卡|文案|衣服|服装|背景)[吧啊]?$/
const goesOn = /^[那好嗯行请就，, ]*(继续|接着(做|来|弄))[吧呗。！!]*$|再试|重试|(选|备|准备|找|换)好了[。！!]*$/
const asksAfter = /好了(吗|没|么)|怎么样了|(做|弄|画)(好|完)(了)?(吗|没)|还没好/
const wantsAnother = /^[那就请帮我给]*(再|重新?)(来|做|生成|画|拍|写|弄|出)[一两]?[条张篇个份次遍]?(视频|文案)?[吧呗]?$/

/** Names of attached files are no wishes. */
const plain = (words: string) => words.replace(/\[(图片|文件)：[^\]\n]*\]/g, '').trim()
const clausesOf = (words: string) =>
  plain(words)
    .split(/[，。！？；,!?;\n]+/)
    .filter(Boolean)

export function workOf(words: string): Work | undefined {
  if (onlyTalks.test(plain(words))) return undefined
  const wanted = clausesOf(words)
    .filter(clause => !refuses.test(clause))
    .join('，')
  return wishes.find(([pattern]) => pattern.test(wanted))?.[1]
}

type Turn = 'new' | 'another' | 'goes on' | 'asks after it' | 'refused'

/** How the user's words relate to what was asked for before. */
export function turnOf(words: string): Turn {
  // After a turn that failed, its words stand above the new ones.
  const lines = plain(words).split('\n')
  const without = (pattern: RegExp) => lines.filter(line => !pattern.test(line.trim()))
  const isOnly = (pattern: RegExp) => without(pattern).length < lines.length && !workOf(without(pattern).join('\n'))
  if (isOnly(asksAfter)) return 'asks after it'
  if (isOnly(goesOn)) return 'goes on'
  if (workOf(words)) return 'new'
  if (clausesOf(words).some(clause => refuses.test(clause))) return 'refused'
  return wantsAnother.test(clausesOf(words).at(-1) ?? '') ? 'another' : 'new'
}
