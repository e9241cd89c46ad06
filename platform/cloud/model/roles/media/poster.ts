import { isRecord } from '#common/checks.ts'
import { newId } from '../../../core/secrets.ts'
import { type Talk, withoutFiles } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { answerOf, errorOf, isUnchanged, picture, use, used } from './tools.ts'

/** The headline: the words before "海报" ("周末买一送一的海报"), or else those after it ("做个海报，中秋礼盒预订"). */
function headlineOf(words: string): string {
  const [before = '', after = ''] = words.split('海报')
  const told = before
    .replace(/^[请麻烦帮忙给我想要你]*(做|画|设计|来|出|弄|生成)?[一几]?[张个份幅]?/, '')
    .replace(/的$/, '')
  return (told || (after.replace(/^[吧呗，,：:。\s]+/, '').split(/[，。！,!\n]/)[0] ?? '')).slice(0, 24)
}

/**
 * Plans and orders a poster. Each request has its own idempotency key and is afterwards only looked up by it.
 * `planKey` is the key of a plan that was requested earlier.
 */
export function poster(talk: Talk, planKey?: string): Answer {
  const found = planKey ? planByKey(talk, planKey) : plan(talk)
  if (typeof found !== 'string') return found
  const ordered = used(talk, 'poster', { action: 'generate' })
  if (!ordered) return use('poster', { action: 'generate', key: newId(), body: { plan_id: found, index: 0 } })
  return followPoster(talk, String(ordered.input.key))
}

/** The plan's id, or the next tool call on the way to it. */
function plan(talk: Talk): string | Answer {
  const offered = used(talk, 'poster', { action: 'capabilities' })
  if (!offered) return use('poster', { action: 'capabilities' }, '好，我来设计这张海报。')
  const { enabled, user_note } = answerOf(offered)
  if (enabled !== true) return { text: String(user_note ?? '海报现在做不了，请稍后再试。') }

  const prepared = used(talk, 'poster', { action: 'prepare' })
  if (!prepared) {
    const words = withoutFiles(talk.words)
    const facts = { brief: words.slice(0, 500), headline: headlineOf(words) }
    const brief = { scene: 'activity', mode: 'main', ratio: '3:4', facts, materials: [], count: 1 }
    const body = { kind: 'poster_plan', provider: 'qwen', brief }
    return use('poster', { action: 'prepare', key: newId(), body })
  }
  return prepared.failed ? planByKey(talk, String(prepared.input.key)) : String(answerOf(prepared).id)
}

/** Looks up a plan whose answer was lost: its id, or the next tool call on the way to it. */
function planByKey(talk: Talk, key: string): string | Answer {
  const look = used(talk, 'poster', { action: 'plan_status', key })
  const { status, result } = answerOf(look)
  if (isRecord(result)) return String(result.id)
  if (!look || (status === 'running' && !isUnchanged(talk, look))) return use('poster', { action: 'plan_status', key })
  return { text: '海报的画面方案没有做出来，没有花额度。换个说法再试一次？' }
}

/** Polls a poster by its key until it can be shown. */
export function followPoster(talk: Talk, key: string): Answer {
  const look = used(talk, 'poster', { action: 'status', key })
  if (!look) return use('poster', { action: 'status', key })
  if (look.failed && isUnchanged(talk, look))
    return { text: `暂时查不到这张海报。${errorOf(look)}我没有再提交，不会重复花额度。` }
  const { status, artifact_id, error } = answerOf(look)
  if (status === 'failed') return { text: `海报没有画成。${error ?? ''}要不要换个画面再做一张？` }
  if (status !== 'succeeded') {
    if (!isUnchanged(talk, look)) return use('poster', { action: 'status', key })
    return { text: '海报还在画，比平时慢一些。过一会儿问我一句“好了吗”，我接着查，不会重新生成。' }
  }
  const saved = used(talk, 'poster', { action: 'result' })
  if (!saved) return use('poster', { action: 'result', asset_id: artifact_id })
  if (saved.failed) return { text: `海报画好了，但没能存下来。${errorOf(saved)}` }
  return {
    text: `${picture('海报', answerOf(saved).path)}\n\n海报做好了，也存到了下载文件夹。想换内容，把要求再说一遍，我另做一张。`,
  }
}
