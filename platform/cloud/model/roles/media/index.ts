import type { Role } from '../../role.ts'
import type { Talk } from '../../talk.ts'
import { followFlow } from './flow.ts'
import { followPlan } from './plan.ts'
import { followPoster, poster } from './poster.ts'
import { turnOf, type Work, workOf } from './wishes.ts'

/** The last plan, flow or poster of the conversation, by the id that its tools gave or took. */
function lastOrder({ before = [] }: Talk): Work | undefined {
  for (const { name, input, result } of before.toReversed()) {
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
    // A newer wish was begun, and broke off before anything was planned.
    if (name === 'morvia_media_capabilities' || /^(capabilities|catalog|search)$/.test(String(input.action)))
      return undefined
  }
  return undefined
}

/** What was wished for last, from its beginning. */
function lastWish({ said }: Talk): Work | undefined {
  const words = said.findLast(text => workOf(text))
  const work = words && workOf(words)
  return work ? talk => work({ ...talk, words }) : undefined
}

const stop: Work = () => ({
  text: '好，先不做。没提交的不花额度；已经提交的会照常做完，问我一句“好了吗”就能取回。',
})

function playOf(talk: Talk): Work | undefined {
  const turn = turnOf(talk.words)
  if (turn === 'new') return workOf(talk.words)
  if (turn === 'another') return lastWish(talk)
  const last = lastOrder(talk) ?? lastWish(talk)
  return turn === 'refused' && last ? stop : last
}

/** Makes pictures, videos and posters with the program's tools. Every id that it uses comes from a tool's answer. */
export const media: Role = {
  fits: talk => talk.tools.includes('morvia_media_capabilities') && playOf(talk) !== undefined,
  next: talk => playOf(talk)?.(talk) ?? { text: '好的。' },
}
