import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { describePictures, writeScript } from '../writers/director.ts'
import { writePrompt, writeTitle } from '../writers/texts.ts'
import { generateCopy, isCopyKind, textOf } from './copies.ts'
import { REMIX_SCRIPT } from './remix.ts'
import { SOCIAL_METADATA } from './social.ts'

const PICTURES = 'director_visual'
const SCRIPT = 'director_script'

/** Parses the planned order, which is JSON in the request's text. */
function plannedOrder({ text }: PlainRecord): PlainRecord {
  try {
    const order: unknown = JSON.parse(String(text))
    if (isRecord(order)) return order
  } catch {}
  throw refusal(422, '策划内容无效')
}

/** Wraps a director's answer as a language model would give it. */
const asReply = (value: unknown) => JSON.stringify({ raw: `\`\`\`json\n${JSON.stringify(value)}\n\`\`\`` })

/** The kinds of text jobs of other families. */
const otherTextKinds = [SOCIAL_METADATA, REMIX_SCRIPT]

/** Generated texts. Each is a job, so that it can be held, fail and be looked up; short ones end at once. */
export const textRoutes: Routes = core => {
  const { jobs, assets } = core

  const seenPictures = ({ owner, request }: Job) =>
    describePictures(plannedOrder(request), id => (assets.has(owner, id) ? assets.get(owner, id) : undefined))
  /** Each further plan of the user gets another script. */
  function script({ owner, request, id }: Job) {
    const plans = jobs.list(owner).filter(({ kind }) => kind === SCRIPT)
    return writeScript(
      plannedOrder(request),
      plans.findIndex(plan => plan.id === id),
    )
  }
  /** The kinds of texts, with the milliseconds of their two stages and their writer. */
  const texts = new Map<string, readonly [reading: number, writing: number, write: (job: Job) => string]>([
    ['title', [0, 0, ({ request }) => writeTitle(String(request.text))]],
    ['prompt', [0, 0, ({ request }) => writePrompt(String(request.text))]],
    [PICTURES, [2500, 1000, job => asReply(seenPictures(job))]],
    [SCRIPT, [3000, 3500, job => asReply(script(job))]],
  ])
  for (const [kind, [reading, writing, write]] of texts) {
    const stages = [
      { stage: 'reading', label: '正在查看素材', ms: reading },
      { stage: 'writing', label: '正在撰写', ms: writing },
    ]
    jobs.kind(kind, { stages, finish: job => ({ text: write(job) }) })
  }

  /** Writes a short text at once. A repeat under the same key gets the result of the first request. */
  function answer(owner: string, kind: string, key: string | null, request: PlainRecord) {
    if (!isFilledText(request.text, 20_000)) throw refusal(422, '请先填写内容')
    const known = key === null ? undefined : jobs.byKey(owner, key)
    const { id } = known ?? jobs.create({ owner, kind, key, request, paid: true })
    jobs.settle()
    const job = jobs.get(owner, id)
    if (!job.end) throw refusal(504, '文字仍在生成，请稍后查询')
    if (job.end.status !== 'succeeded') throw refusal(502, '文字生成失败，请重试')
    return textOf(job)
  }

  /** Whether the job has started for the client: a script starts once the pictures have been described. */
  function hasBegun({ owner, kind, key }: Job): boolean {
    const pictures = kind === SCRIPT && jobs.byKey(owner, String(key).replace(/script$/, 'visual'))
    if (!pictures) return true
    const { status, progress } = jobs.view(pictures)
    return status === 'succeeded' || (status === 'running' && progress.stage === 'writing')
  }

  return [
    route({
      method: 'POST',
      path: '/v1/text/generate',
      create: true,
      handle({ user, body, key }) {
        if (body.kind === 'title') return answer(user.id, 'title', key, body)
        if (['copy', 'rewrite', 'review'].includes(String(body.kind))) return generateCopy(core, user.id, key, body)
        if (body.kind !== 'commerce_director') throw refusal(422, '不支持的文字类型')
        if (key === null) throw refusal(422, '请求标识无效')
        plannedOrder(body)
        const order = { owner: user.id, request: body }
        const { id } = jobs.create({ ...order, kind: PICTURES, key: `${key}-visual`, paid: true })
        jobs.create({ ...order, kind: SCRIPT, key: `${key}-script`, paid: false })
        return { id, kind: 'commerce_director', status: 'pending' }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/creation/prompt',
      create: true,
      handle: ({ user, body, key }) => answer(user.id, 'prompt', key, body),
    }),
    route({
      method: 'GET',
      path: '/v1/text/requests/<key>',
      handle({ user, params: { key } }) {
        const job = jobs.byKey(user.id, key)
        if (
          !job ||
          !(texts.has(job.kind) || isCopyKind(job.kind) || otherTextKinds.includes(job.kind)) ||
          !hasBegun(job)
        )
          throw refusal(404, '没有这次文字请求的记录', 'TEXT_REQUEST_NOT_FOUND')
        const { id, kind, end } = job
        if (end?.status === 'succeeded') return { id, key, kind, status: 'succeeded', result: textOf(job) }
        if (end) return { id, key, kind, status: 'failed', error: { message: '文字生成失败，请重试' } }
        return { id, key, kind, status: 'pending' }
      },
    }),
  ]
}
