import type { Role } from '../../role.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { card } from './card.ts'
import { copy, followFlow } from './flow.ts'
import { logo } from './logo.ts'
import { film, followPlan, photoEdit } from './plan.ts'
import { followPoster, poster } from './poster.ts'
import { talking } from './talking.ts'

/** By the user's words; the first that fits. */
const wishes: readonly [words: RegExp, work: (talk: Talk) => Answer][] = [
  [/商品卡/, card],
  [/海报/, poster],
  [/爆款文案/, copy],
  [/口播/, talking],
  [/(衣服|服装|背景).{0,8}换|换.{0,12}(衣服|服装|装|服|背景)/, photoEdit],
  [/(生成|做|拍|来|剪).{0,20}视频|探店视频|商品视频/, film],
  [/标志(?!性)|logo/i, logo],
]
const goesOn = /^请?(继续|接着做)[。！!]?$|好了(吗|没)|怎么样了|做完了吗/
/** Who asks how it's done, or wants words for it, doesn't want it made. */
const onlyTalks = /怎么|如何|脚本|提示词|视频号/

/** Names of attached files are no wishes. */
const plain = (words: string) => words.replace(/\[(图片|文件)：[^\]\n]*\]/g, '').trim()
const workOf = (words: string) =>
  onlyTalks.test(plain(words)) ? undefined : wishes.find(([pattern]) => pattern.test(plain(words)))?.[1]

/** The last plan, flow or poster of the conversation, by the id that its tools gave or took. */
function lastOrder({ before = [] }: Talk): ((talk: Talk) => Answer) | undefined {
  for (const { name, input, result } of before.toReversed()) {
    const idOf = (member: string) =>
      input[member] ?? new RegExp(`"${member}":"([0-9a-f]{32})"`).exec(name.startsWith('morvia_') ? result : '')?.[1]
    const [flow, plan] = [idOf('flow_id'), idOf('plan_id')]
    if (name === 'morvia_media_workflow' && flow) return talk => followFlow(talk, String(flow))
    if (name === 'morvia_media_poster' && input.action === 'generate')
      return talk => followPoster(talk, String(input.key))
    if (/^morvia_media_(prepare|generate|status|result)$/.test(name) && plan)
      return talk => followPlan(talk, String(plan))
  }
  return undefined
}

function playOf(talk: Talk): ((talk: Talk) => Answer) | undefined {
  if (!goesOn.test(plain(talk.words))) return workOf(talk.words)
  const order = lastOrder(talk)
  if (order) return order
  // Nothing was ordered yet: it begins anew with what was wished for.
  const words = talk.said.findLast(text => workOf(text))
  const work = words && workOf(words)
  return work ? now => work({ ...now, words }) : undefined
}

/** Makes pictures, videos and posters with the program's tools. Every id that it uses comes from a tool's answer. */
export const media: Role = {
  fits: talk => talk.tools.includes('morvia_media_capabilities') && playOf(talk) !== undefined,
  next: talk => playOf(talk)?.(talk) ?? { text: '好的。' },
}
