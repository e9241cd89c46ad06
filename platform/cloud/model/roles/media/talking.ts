import type { PlainRecord } from '#common/checks.ts'
import { listOf } from '../../../core/director.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { businessOf } from '../helper/business.ts'
import { call, lastCall, mayCall, skillFor } from '../helper/flow.ts'
import { followFlow } from './flow.ts'
import { answerOf, troubleOf, upload, use, used } from './tools.ts'

/** What only the user can give: each is named, chosen or uploaded, never picked for them. */
const parts = [
  { step: 'voice', kind: 'voice', label: '声音', wish: '上传一段录音', note: '10 秒以上，一个人说话，没有杂音' },
  { step: 'avatar', kind: 'avatar', label: '人物', wish: '上传人物视频', note: '正面对着镜头说话，10 秒以上' },
] as const
type Part = (typeof parts)[number]

const choiceOf = ({ label }: Part, name: unknown) => `${label}：${name}`

/** The words to be spoken: the user's own where they stand in quotes. */
function scriptOf({ words, system }: Talk): string {
  const [, quoted = ''] = /[“"「]([^”"」]{8,})[”"」]/.exec(words) ?? []
  const { trade, products } = businessOf(system)
  return quoted || `大家好，我们是${trade || '街角的一家小店'}。今天的${products || '招牌'}刚刚做好，欢迎过来尝尝。`
}

const stepsOf = (talk: Talk, ids: PlainRecord) => [
  { id: 'voice', type: 'voice', input: { text: scriptOf(talk), ...(ids.voice ? { reference_id: ids.voice } : {}) } },
  {
    id: 'avatar',
    type: 'avatar',
    input: { audio_id: '@voice.artifact', ...(ids.avatar ? { reference_id: ids.avatar } : {}) },
  },
  { id: 'finish', type: 'effects', input: { reference_id: '@avatar.artifact', big_text: true, style: 'mg' } },
  { id: 'cover', type: 'cover', input: { reference_id: '@finish.artifact', text: '今天刚做好', template: 3 } },
]

/** A video in which somebody speaks, from the words to the cover, in one flow. */
export function talking(talk: Talk): Answer {
  const skill = skillFor(talk, /morvia-video-creation/)
  if (skill && mayCall(talk, 'skill')) return call('skill', { name: skill }, '好，我来做这条口播视频。')
  const catalog = used(talk, 'workflow', { action: 'catalog' })
  if (!catalog) return use('workflow', { action: 'catalog', section: 'assets' })
  if (catalog.failed) return { text: `现在还做不了。${troubleOf(catalog)}` }

  const assets = listOf(answerOf(catalog).items)
  const ofKind = ({ kind }: Part) => assets.filter(asset => asset.kind === kind)
  const named = (part: Part, words: string) => ofKind(part).find(({ name }) => words.includes(String(name)))?.id
  const ids: PlainRecord = Object.fromEntries(parts.map(part => [part.step, named(part, talk.words)]))
  const prepare = () => use('workflow', { action: 'prepare', name: '口播视频', steps: stepsOf(talk, ids) })

  const prepared = used(talk, 'workflow', { action: 'prepare' })
  if (!prepared) return prepare()
  if (prepared.failed) return { text: `没能开始制作，也没有花额度。${troubleOf(prepared)}` }
  const { flow_id, questions } = answerOf(prepared)
  if (flow_id) return followFlow(talk, String(flow_id))

  const wanted = listOf(questions).map(({ step_id }) => step_id)
  const missing = parts.filter(({ step }) => wanted.includes(step))
  const question = `做这条视频还缺${missing.map(({ label }) => label).join('和')}，用哪一份？`
  const choices = missing.flatMap(part => [
    ...ofKind(part)
      .slice(0, 3)
      .map(({ name }) => ({ label: choiceOf(part, name) })),
    { label: part.wish, description: part.note },
  ])
  if (mayCall(talk, 'ask_user')) return call('ask_user', { question, choices, multiple: missing.length > 1 })
  const asked = lastCall(talk, 'ask_user')
  const answer = asked && !asked.failed ? asked.result : ''
  const chosenFor = (part: Part) => ofKind(part).find(({ name }) => answer.includes(choiceOf(part, name)))
  if (!missing.some(part => chosenFor(part) || answer.includes(part.wish))) {
    const list = missing.map(({ label, note }) => `- **${label}**：${note}`).join('\n')
    return { text: `还缺这些，备好后再说一声“做口播视频”就行，现在没有花额度：\n\n${list}` }
  }
  for (const part of missing) {
    const chosen = chosenFor(part)
    if (chosen) {
      ids[part.step] = chosen.id
      continue
    }
    // Who has answered for one of them is asked for the other's file at once.
    const picked = upload(talk, part.kind, answer.includes(part.wish) ? undefined : `还缺${part.label}：${part.note}。`)
    if ('ask' in picked) return picked.ask
    if ('none' in picked) return { text: picked.none }
    ids[part.step] = picked.id
  }
  return prepare()
}
