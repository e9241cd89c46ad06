import type { Role } from '../../role.ts'
import type { Talk } from '../../talk.ts'
import { followFlow } from './flow.ts'
import { followPlan } from './plan.ts'
import { followPoster, poster } from './poster.ts'
import { turnOf, type Work, workOf } from './wishes.ts'

/**
 * The last plan, flow or poster of the conversation, by the id that its tools gave or took. Who goes on means a newer
 * wish, if one was begun and broke off before anything was planned.
 */
function lastOrder({ before = [], words }: Talk, { goesOn = true } = {}): Work | undefined {
  // "视频好了吗" doesn't ask after the poster that was made since.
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

/** What was wished for before these words, from its beginning. */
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

function playOf(talk: Talk): Work | undefined {
  const { words, said } = talk
  const isWish = said.some(text => workOf(text))
  switch (turnOf(words)) {
    case 'asks after it':
      return lastOrder(talk, { goesOn: false }) ?? (isWish ? nothingHere : undefined)
    case 'goes on':
      return lastOrder(talk) ?? lastWish(talk)
    case 'another':
      return lastWish(talk)
    case 'refused':
      return isWish ? stop : undefined
    default:
      // Who sends the same again after an interruption doesn't want it twice.
      return (said.at(-2) === words && workOf(words) && lastOrder(talk)) || workOf(words)
  }
}

/** Makes pictures, videos and posters with the program's tools. Every id that it uses comes from a tool's answer. */
export const media: Role = {
  fits: talk => talk.tools.includes('morvia_media_capabilities') && playOf(talk) !== undefined,
  next(talk) {
    const last = talk.done.at(-1)
    if (last?.failed && last.result.includes('用户又发来了消息'))
      return { text: '还在制作，不会停。我先回答你刚说的；过一会儿问我一句“好了吗”，我接着查。' }
    return playOf(talk)?.(talk) ?? { text: '好的。' }
  },
}
