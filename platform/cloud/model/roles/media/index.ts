import { type Role, type Talk, withoutFiles } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { card, logo } from './pictures.ts'
import { film, followPlan, photoEdit } from './plan.ts'
import { followPoster, poster } from './poster.ts'
import { copy, followFlow, talking } from './talking.ts'

/** Finds out what the user wants made. A false match would cost money. */

type Work = (talk: Talk) => Answer

/** The first match counts. */
const wishes: readonly [words: RegExp, work: Work][] = [
  [/商品卡/, card],
  [/海报/, poster],
  [/爆款文案/, copy],
  [/口播/, talking],
  [/(衣服|服装|背景(?!音乐)).{0,8}换|换.{0,12}(衣服|服装|旗袍|裙|外套|(?<!包)装(?!修)|服|背景(?!音乐))/, photoEdit],
  [/(生成|做|拍|来|剪).{0,20}视频|探店视频|商品视频/, film],
  [/标志(?!性)|logo/i, logo],
]

/** Questions and requests for texts about media: nothing is to be made. */
const onlyTalks =
  /怎么|如何|什么|哪些|技巧|脚本|提示词|视频号|方案|计划|多少钱|要多久|收费|(能|会|可以)(做|拍|生成).{0,8}吗/
/** Matches "不做海报了" and "先别生成视频", but neither "要不做条视频" nor "别拍到人脸". */
const refuses =
  /取消|(?<![要能好会行是])(别|不)(再|用|想|要|必|急着)*(做|生成|拍|剪|换|画|弄|来|出|要).{0,8}?(了|视频|海报|口播|商品卡|文案|衣服|服装|背景)[吧啊]?$/
const goesOn = /^[那好嗯行请就，, ]*(继续|接着(做|来|弄))[吧呗。！!]*$|再试|重试|(选|备|准备|找|换)好了[。！!]*$/
const asksAfter = /好了(吗|没|么)|怎么样了|(做|弄|画)(好|完)(了)?(吗|没)|还没好/
const wantsAnother = /^[那就请帮我给]*(再|重新?)(来|做|生成|画|拍|写|弄|出)[一两]?[条张篇个份次遍]?(视频|文案)?[吧呗]?$/

const clausesOf = (words: string) =>
  withoutFiles(words)
    .split(/[，。！？；,!?;\n]+/)
    .filter(Boolean)

function workOf(words: string): Work | undefined {
  if (onlyTalks.test(withoutFiles(words))) return undefined
  const wanted = clausesOf(words)
    .filter(clause => !refuses.test(clause))
    .join('，')
  return wishes.find(([pattern]) => pattern.test(wanted))?.[1]
}

type Intent = 'new' | 'another' | 'goes on' | 'asks after it' | 'refused'

/** How the user's words relate to earlier wishes. */
function intentOf(words: string): Intent {
  // After a failed turn its words precede the new ones in the same message.
  const lines = withoutFiles(words).split('\n')
  const without = (pattern: RegExp) => lines.filter(line => !pattern.test(line.trim()))
  const isOnly = (pattern: RegExp) => without(pattern).length < lines.length && !workOf(without(pattern).join('\n'))
  if (isOnly(asksAfter)) return 'asks after it'
  if (isOnly(goesOn)) return 'goes on'
  if (workOf(words)) return 'new'
  if (clausesOf(words).some(clause => refuses.test(clause))) return 'refused'
  return wantsAnother.test(clausesOf(words).at(-1) ?? '') ? 'another' : 'new'
}

/**
 * The last plan, flow or poster of the conversation, by the ids in its tool calls. With `goesOn`, a newer wish that was
 * interrupted before anything was planned takes precedence.
 */
function lastOrder({ before = [], words }: Talk, { goesOn = true } = {}): Work | undefined {
  // "视频好了吗" asks for the video even if a poster is newer.
  const [named] = goesOn ? [] : (/海报|视频|照片/.exec(words) ?? [])
  for (const { name, input, result } of before.toReversed()) {
    if (named && (named === '海报') !== (name === 'morvia_media_poster')) continue
    const idOf = (member: string) =>
      input[member] ?? new RegExp(`"${member}":"([0-9a-f]{32})"`).exec(name.startsWith('morvia_') ? result : '')?.[1]
    const [flow, plan] = [idOf('flow_id'), idOf('plan_id')]
    if (name === 'morvia_media_workflow' && flow) return talk => followFlow(talk, String(flow))
    if (name === 'morvia_media_poster' && input.key) {
      const key = String(input.key)
      return input.action === 'prepare' || input.action === 'plan_status'
        ? talk => poster(talk, key)
        : talk => followPoster(talk, key)
    }
    if (/^morvia_media_(prepare|generate|status|result)$/.test(name) && plan)
      return talk => followPlan(talk, String(plan))
    const begins = name === 'morvia_media_capabilities' || /^(capabilities|catalog|search)$/.test(String(input.action))
    if (goesOn && begins) return undefined
  }
  return undefined
}

/** The last earlier wish, started anew. */
function lastWish({ said }: Talk): Work | undefined {
  const words = said.slice(0, -1).findLast(text => workOf(text))
  const work = words && workOf(words)
  return work ? talk => work({ ...talk, words }) : undefined
}

const stop: Work = () => ({
  text: '好，先不做。没提交的不花额度；已经提交的会照常做完，问我一句“好了吗”就能取回。',
})
const nothingHere: Work = () => ({
  text: '这段对话里没有正在做的作品，我也没有重新做。早先做的，请回到原来的对话问我，或者到“我的作品”里看。',
})

function workFor(talk: Talk): Work | undefined {
  const { words, said } = talk
  const isWish = said.some(text => workOf(text))
  switch (intentOf(words)) {
    case 'asks after it':
      return lastOrder(talk, { goesOn: false }) ?? (isWish ? nothingHere : undefined)
    case 'goes on':
      return lastOrder(talk) ?? lastWish(talk)
    case 'another':
      return lastWish(talk)
    case 'refused':
      return isWish ? stop : undefined
    default:
      // The same message again after an interruption resumes the work.
      return (said.at(-2) === words && workOf(words) && lastOrder(talk)) || workOf(words)
  }
}

/** Makes pictures, videos and posters with the program's tools. All ids come from tool results. */
export const media: Role = {
  fits: talk => talk.tools.includes('morvia_media_capabilities') && workFor(talk) !== undefined,
  next(talk) {
    const last = talk.done.at(-1)
    if (last?.failed && last.result.includes('用户又发来了消息'))
      return { text: '还在制作，不会停。我先回答你刚说的；过一会儿问我一句“好了吗”，我接着查。' }
    return workFor(talk)?.(talk) ?? { text: '好的。' }
  },
}
