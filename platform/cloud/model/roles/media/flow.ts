/*
 * Carries a media workflow to its end and starts the one that rewrites a popular text. `copy`
 * searches the library, prepares a flow from a fitting item and then leaves it to `followFlow`.
 * That function reads the newest answer about the flow and runs it, waits, fetches the result or
 * explains why it stopped. Finished outputs go to `handOver`, which presents the video before the
 * closing text.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { listOf } from '../../../core/director.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { call } from '../helper/flow.ts'
import { answerOf, picture, standsStill, troubleOf, use } from './tools.ts'

const labels: Record<string, string> = {
  voice: '配音',
  avatar: '数字人',
  effects: '包装',
  cover: '封面',
  source_copy: '改写',
  library_source: '原文',
}
/**
 * A step type without a label is called "制作", so the user doesn't see internal names.
 */
const namesOf = (steps: PlainRecord[]) => steps.map(({ type }) => labels[String(type)] ?? '制作').join('、')

const hasKind = (kind: string) => (output: PlainRecord) => isRecord(output.asset) && output.asset.kind === kind

/** The finished video as a file, and its cover in the answer. */
function handOver(talk: Talk, outputs: PlainRecord[]): Answer {
  // Only outputs with a local path can be presented or shown; the others are dropped here.
  const saved = outputs.filter(({ local_path }) => typeof local_path === 'string')
  const film = saved.findLast(hasKind('video'))
  if (!film) return { text: '成片已经做好，但没能存到下载文件夹。问我一句“好了吗”，我只重新下载，不会再生成。' }
  // Any earlier present call counts, even a failed one, so the next pass moves on to the closing
  // text.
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

/** Goes on with a flow as its own answers say, to its end. It never prepares another one. */
export function followFlow(talk: Talk, flow_id: string): Answer {
  // The flow's id may stand in the answer or only in the request, as with a failed call, so both
  // are checked.
  const last = talk.done.findLast(done => answerOf(done).flow_id === flow_id || done.input.flow_id === flow_id)
  const wait = use('workflow', { action: 'status', flow_id, wait_seconds: 30 })
  if (!last) return wait
  if (last.failed) {
    const trouble = troubleOf(last)
    return { text: `先停在这里。${trouble}已经做好的都在，问我一句“好了吗”，我从原来的地方接着查。` }
  }
  const { next_action, state, outputs, steps: all } = answerOf(last)
  const steps = listOf(all)
  // Outputs are checked before `next_action`: once they are there, nothing more has to be run or
  // fetched.
  if (Array.isArray(outputs)) return handOver(talk, listOf(outputs))
  if (next_action === 'run') return use('workflow', { action: 'run', flow_id })
  if (next_action === 'result') {
    // A rewritten text is already in its step, so no result call is needed. Each of its lines gets
    // a quote mark, or the quote could break off.
    const text = steps.findLast(({ type }) => type === 'source_copy')?.output
    if (isRecord(text)) return { text: `照着这篇爆款改写好了：\n\n> ${String(text.text).replaceAll('\n', '\n> ')}` }
    return use('workflow', { action: 'result', flow_id })
  }
  if (state === 'blocked') {
    const gone = steps.filter(step => step.state === 'failed' || step.state === 'rejected')
    return { text: `**${namesOf(gone)}**这一步没有成功，后面的没有再做，也没有花额度。要不要换个素材重新做一条？` }
  }
  // Asks for the status again, up to 30 seconds at a time, until `standsStill` reports no
  // progress; then the turn ends with a message.
  if (!standsStill(talk, last)) return wait
  // The first step that hasn't succeeded is the one named as in progress.
  const open = steps.filter(step => step.state !== 'succeeded')
  return {
    text: `还在做**${namesOf(open.slice(0, 1))}**，比平时慢。过一会儿问我一句“好了吗”，我接着往下做，不会重复花额度。`,
  }
}

/** Finds a popular text and writes the user's own after it. It ends with the text. */
export function copy(talk: Talk): Answer {
  const workflow = 'morvia_media_workflow'
  const of = (action: string) => talk.done.findLast(({ name, input }) => name === workflow && input.action === action)
  // Looked up before the search, so that a prepared flow is followed rather than searched for and
  // prepared again.
  const prepared = of('prepare')
  if (prepared && !prepared.failed) return followFlow(talk, String(answerOf(prepared).flow_id))
  if (prepared) return { text: `这篇暂时不能改写。${troubleOf(prepared)}` }

  const found = of('search')
  if (!found) return use('workflow', { action: 'search', query: { limit: 10 } }, '我去行业文案库里找一找。')
  if (found.failed) return { text: `文案库暂时打不开。${troubleOf(found)}` }
  // Who wants another one doesn't want the same again.
  const taken = JSON.stringify(talk.before?.map(({ input }) => input.steps))
  // Only an explicit false rules an item out; a missing `can_reference` passes. Without earlier
  // calls `taken` is undefined and excludes nothing.
  const source = listOf(answerOf(found).items).find(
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
