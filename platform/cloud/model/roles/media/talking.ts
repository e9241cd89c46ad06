/*
 * Runs multi-step workflows for two wishes: rewriting a popular text and making a talking video.
 * `copy` and `talking` prepare a flow, the latter after settling which voice and person to use,
 * and hand its id to `followFlow`, which obeys the flow's `next_action` until there is something
 * to show. State lives in the turn's recorded calls, so each pass returns one tool call or a final
 * text. A flow that has an id is only followed, which keeps it from being prepared twice.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordsIn } from '../../../core/route.ts'
import { businessOf, call, lastCall, mayCall, skillFor, type Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { answerOf, errorOf, isUnchanged, picture, upload, use, used } from './tools.ts'

const labels: Record<string, string> = {
  voice: '配音',
  avatar: '数字人',
  effects: '包装',
  cover: '封面',
  source_copy: '改写',
  library_source: '原文',
}
/**
 * A step type without a label reads as "制作", so a new type still gives a readable sentence.
 */
const namesOf = (steps: PlainRecord[]) => steps.map(({ type }) => labels[String(type)] ?? '制作').join('、')

const hasKind = (kind: string) => (output: PlainRecord) => isRecord(output.asset) && output.asset.kind === kind

/** Presents the finished video, then answers with its cover. */
function handOver(talk: Talk, outputs: PlainRecord[]): Answer {
  const saved = outputs.filter(({ local_path }) => typeof local_path === 'string')
  // Takes the last video among the saved outputs, so a later step's version is preferred to an
  // earlier one.
  const film = saved.findLast(hasKind('video'))
  if (!film) return { text: '成片已经做好，但没能存到下载文件夹。问我一句“好了吗”，我只重新下载，不会再生成。' }
  // The video has to be presented first; the pass after that finds the `present` call and answers
  // with the cover.
  if (!talk.done.some(({ name }) => name === 'present'))
    return call('present', { path: film.local_path, title: '口播视频.mp4' })
  const cover = saved.findLast(hasKind('cover'))
  return {
    text: [
      '口播视频做好了，点一下就能播放。',
      ...(cover ? [picture('封面', cover.local_path)] : []),
      '成片和封面都存到了下载文件夹。',
    ].join('\n\n'),
  }
}

/** Runs a flow to its end, following its `next_action`. Never prepares another one. */
export function followFlow(talk: Talk, flow_id: string): Answer {
  // A call belongs to the flow if its result or its input names the id. A failed call can match
  // only by its input, since `answerOf` gives an empty record for it.
  const last = talk.done.findLast(done => answerOf(done).flow_id === flow_id || done.input.flow_id === flow_id)
  const wait = use('workflow', { action: 'status', flow_id, wait_seconds: 30 })
  if (!last) return wait
  if (last.failed) {
    const trouble = errorOf(last)
    return { text: `先停在这里。${trouble}已经做好的都在，问我一句“好了吗”，我从原来的地方接着查。` }
  }
  const { next_action, state, outputs, steps: all } = answerOf(last)
  const steps = recordsIn(all)
  // Outputs are checked before `next_action`, because once they are there, nothing is left to run
  // or fetch.
  if (Array.isArray(outputs)) return handOver(talk, recordsIn(outputs))
  if (next_action === 'run') return use('workflow', { action: 'run', flow_id })
  if (next_action === 'result') {
    // A rewritten text already stands in its step's output and is quoted at once. Other flows have
    // no such step and fetch their result with a further call.
    const text = steps.findLast(({ type }) => type === 'source_copy')?.output
    if (isRecord(text)) return { text: `照着这篇爆款改写好了：\n\n> ${String(text.text).replaceAll('\n', '\n> ')}` }
    return use('workflow', { action: 'result', flow_id })
  }
  if (state === 'blocked') {
    const gone = steps.filter(step => step.state === 'failed' || step.state === 'rejected')
    return { text: `**${namesOf(gone)}**这一步没有成功，后面的没有再做，也没有花额度。要不要换个素材重新做一条？` }
  }
  // Polls again while the last four workflow calls aren't all alike; after that the user is told
  // which step is open.
  if (!isUnchanged(talk, last)) return wait
  const open = steps.filter(step => step.state !== 'succeeded')
  return {
    text: `还在做**${namesOf(open.slice(0, 1))}**，比平时慢。过一会儿问我一句“好了吗”，我接着往下做，不会重复花额度。`,
  }
}

/** Finds a popular text in the library and has it rewritten. */
export function copy(talk: Talk): Answer {
  const workflow = 'morvia_media_workflow'
  const of = (action: string) => talk.done.findLast(({ name, input }) => name === workflow && input.action === action)
  const prepared = of('prepare')
  // A prepared flow comes before any search, so later passes go straight on with it instead of
  // choosing another text.
  if (prepared && !prepared.failed) return followFlow(talk, String(answerOf(prepared).flow_id))
  if (prepared) return { text: `这篇暂时不能改写。${errorOf(prepared)}` }

  const found = of('search')
  if (!found) return use('workflow', { action: 'search', query: { limit: 10 } }, '我去行业文案库里找一找。')
  if (found.failed) return { text: `文案库暂时打不开。${errorOf(found)}` }
  // "Another one" must not use the same source again.
  const taken = JSON.stringify(talk.before?.map(({ input }) => input.steps))
  // A source without `can_reference` counts as usable; only an explicit false excludes it. Ids are
  // looked for in the serialized steps of earlier turns, which hold the `source_id` once used.
  const source = recordsIn(answerOf(found).items).find(
    ({ id, can_reference }) => can_reference !== false && !taken?.includes(String(id)),
  )
  if (!source) return { text: '文案库里没有找到合适的，换个行业或关键词再试试。' }
  const steps = [
    { id: 'source', type: 'library_source', input: { source_id: source.id, source_version: source.version } },
    {
      id: 'copy',
      type: 'source_copy',
      input: {
        source_kind: 'library',
        source_id: '@source.source',
        source_version: '@source.version',
        action: 'rewrite',
      },
    },
  ]
  return use('workflow', { action: 'prepare', name: '爆款改写', steps }, `找到一篇合适的：“${source.title}”。`)
}

/** The recordings that a talking video needs. The user names, chooses or uploads them; they are never guessed. */
const parts = [
  { step: 'voice', kind: 'voice', label: '声音', wish: '上传一段录音', note: '10 秒以上，一个人说话，没有杂音' },
  { step: 'avatar', kind: 'avatar', label: '人物', wish: '上传人物视频', note: '正面对着镜头说话，10 秒以上' },
] as const
type Part = (typeof parts)[number]

/**
 * Builds the choice shown to the user and also the text searched for in the answer, so the two
 * can't drift apart. The label tells a voice from a person of the same name.
 */
const choiceOf = ({ label }: Part, name: unknown) => `${label}：${name}`

/** The text to speak: the user's own if it is quoted. */
function scriptOf({ words, system }: Talk): string {
  // Quoted words count as the script from eight characters on; a shorter quotation, such as a
  // name, falls through to the default greeting.
  const [, quoted = ''] = /[“"「]([^”"」]{8,})[”"」]/.exec(words) ?? []
  const { trade, products } = businessOf(system)
  return quoted || `大家好，我们是${trade || '街角的一家小店'}。今天的${products || '招牌'}刚刚做好，欢迎过来尝尝。`
}

/**
 * An id that is missing leaves `reference_id` out altogether, and the prepare call may then answer
 * with questions instead of a flow id.
 */
const stepsOf = (talk: Talk, ids: PlainRecord) => [
  { id: 'voice', type: 'voice', input: { text: scriptOf(talk), ...(ids.voice ? { reference_id: ids.voice } : {}) } },
  {
    id: 'avatar',
    type: 'avatar',
    input: { audio_id: '@voice.artifact', ...(ids.avatar ? { reference_id: ids.avatar } : {}) },
  },
  { id: 'finish', type: 'effects', input: { reference_id: '@avatar.artifact', big_text: true, style: 'mg' } },
  { id: 'cover', type: 'cover', input: { reference_id: '@avatar.artifact', text: '今天刚做好', template: 3 } },
]

/** Makes a talking video in one flow, from the text to the cover. */
export function talking(talk: Talk): Answer {
  const skill = skillFor(talk, /morvia-video-creation/)
  if (skill && mayCall(talk, 'skill')) return call('skill', { name: skill }, '好，我来做这条口播视频。')
  const catalog = used(talk, 'workflow', { action: 'catalog' })
  if (!catalog) return use('workflow', { action: 'catalog', section: 'assets' })
  if (catalog.failed) return { text: `现在还做不了。${errorOf(catalog)}` }

  const assets = recordsIn(answerOf(catalog).items)
  const ofKind = ({ kind }: Part) => assets.filter(asset => asset.kind === kind)
  // Finds a recording whose name occurs in the user's words; without one the id stays undefined
  // and nothing is picked in its place.
  const named = (part: Part, words: string) => ofKind(part).find(({ name }) => words.includes(String(name)))?.id
  const ids: PlainRecord = Object.fromEntries(parts.map(part => [part.step, named(part, talk.words)]))
  const prepare = () => use('workflow', { action: 'prepare', name: '口播视频', steps: stepsOf(talk, ids) })

  const prepared = used(talk, 'workflow', { action: 'prepare' })
  if (!prepared) return prepare()
  if (prepared.failed) return { text: `没能开始制作，也没有花额度。${errorOf(prepared)}` }
  const { flow_id, questions } = answerOf(prepared)
  // This has to come before the questions: after the second prepare call, the newest answer
  // carries the flow id, and the flow is followed instead of asking again.
  if (flow_id) return followFlow(talk, String(flow_id))

  const wanted = recordsIn(questions).map(({ step_id }) => step_id)
  // Goes through `parts` rather than the questions, so voice comes before person whatever order
  // the tool asks in, and other step ids are ignored.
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
  // Goes on if at least one part was chosen or is to be uploaded; a declined or unrelated answer
  // ends with the list of what is needed.
  if (!missing.some(part => chosenFor(part) || answer.includes(part.wish))) {
    const list = missing.map(({ label, note }) => `- **${label}**：${note}`).join('\n')
    return { text: `还缺这些，备好后再说一声“做口播视频”就行，现在没有花额度：\n\n${list}` }
  }
  for (const part of missing) {
    const chosen = chosenFor(part)
    if (chosen) {
      // Changes the record that `prepare` reads when it is called, so every missing part must be
      // filled in before the last line.
      ids[part.step] = chosen.id
      continue
    }
    // If the user has chosen only one of the two, the other's file is asked for at once.
    const picked = upload(talk, part.kind, answer.includes(part.wish) ? undefined : `还缺${part.label}：${part.note}。`)
    // Leaves the loop for one upload at a time. On the next pass the finished upload yields its
    // id, and the loop reaches the other part.
    if ('ask' in picked) return picked.ask
    if ('none' in picked) return { text: picked.none }
    ids[part.step] = picked.id
  }
  return prepare()
}
