/*
 * Turns the cloud's answers about copy steps into changes of those steps. Immediate texts and
 * saved records go through `recordOutput`, while searches and extractions return receipts that are
 * first compared with the request the step has sent. For a step with an open outcome, `lookUpCopy`
 * chooses the way to ask: by content for saved records, by job or key for receipts, by key for
 * texts. If nothing is found the state becomes 'unknown', not 'failed'.
 */
import { isFilledText, isId, isRecord, isWhole, matches, type PlainRecord } from '#common/checks.ts'
import { outsideHosts } from '#common/product.ts'
import { type MediaCall, membersOf, readByKey, recordOf, ToolFailure } from '../media/frame/index.ts'
import { type FlowStep, rules, type StepChange } from './flow.ts'

const invalid = (sentence: string) => new ToolFailure(sentence, 'RECEIPT_INVALID')

/**
 * Passes an infinite limit, so the length of a text is no reason to refuse it.
 */
const isWritten = (value: unknown): value is string => isFilledText(value, Number.POSITIVE_INFINITY)

const aboutText = ['kind', 'provider', 'model', 'source', 'structure_type', 'persona_id']
const provenance = ['platform', 'source_id', 'source_url', 'captured_at', 'metrics', 'metrics_captured_at']
/**
 * Digits only, 5 to 25 of them, so an accepted id can stand in the page's address without
 * encoding.
 */
const isVideoId = matches(/^\d{5,25}$/)
const videoPage = (id: string) => `https://www.${outsideHosts.douyinWeb}/video/${id}`

const writtenText = (answer: PlainRecord) => {
  if (!isWritten(answer.text)) throw invalid('文字回执尚未确认')
  return { text: answer.text, ...membersOf(answer, aboutText) }
}

function librarySource(body: PlainRecord, answer: PlainRecord) {
  const { id, version, title, clean_script, transcript } = answer
  // The step was made for one version of the source. If either value differs, the text may no
  // longer be the one that was chosen.
  if (id !== body.source_id || version !== body.source_version)
    throw new ToolFailure('来源文案已更新，请重新选择', 'SOURCE_VERSION_CHANGED')
  // An empty `clean_script` also falls back to the transcript, which `??` would not do.
  const text = clean_script || transcript
  if (!isWritten(text)) throw new ToolFailure('该作品尚无正文，请选择有原文的参考', 'SOURCE_TEXT_MISSING')
  return { source: id, version, text, title, provenance: membersOf(answer, provenance) }
}

/** The output of an immediate text or record, for later steps. */
function recordOutput({ type, body = {}, route = '' }: FlowStep, value: unknown): PlainRecord {
  const answer = recordOf(value)
  switch (type) {
    case 'library_source':
      return librarySource(body, answer)
    case 'source_copy':
      return {
        ...writtenText(answer),
        reference: membersOf(body, ['source_kind', 'source_id', 'source_version', 'persona_id']),
      }
    case 'copy_fission':
      // The record is the part before the last in the route: "/a/7/b" gives "7". Without a route
      // it is undefined.
      return { ...writtenText(answer), record: route.split('/').at(-2), variant: body.variant }
    case 'persona_save':
      return { persona: rules.id(answer.id), description: answer.description }
    default:
      return { record: rules.id(answer.id), text: answer.content, title: answer.title }
  }
}

function foundVideos({ id, keyword, cache_hit, expires_at }: PlainRecord, result: PlainRecord) {
  const { items, fetched_at, has_more = null } = result
  const isVideo = (item: unknown): item is PlainRecord & { source_id: string } =>
    isRecord(item) &&
    isVideoId(item.source_id) &&
    typeof item.title === 'string' &&
    ((item.likes ?? null) === null || isWhole(item.likes))
  // One invalid row refuses the whole receipt, so later steps don't get a shortened list that
  // looks complete. An empty list is accepted.
  if (!Array.isArray(items) || !items.every(isVideo)) throw invalid('搜索结果回执无效')
  return {
    search: id,
    keyword,
    cache_hit,
    expires_at,
    fetched_at,
    has_more,
    items: items.map(item => ({
      ...membersOf(item, ['source_id', 'title', 'author', 'likes', 'published_at']),
      url: videoPage(item.source_id),
    })),
    content_kind: 'metadata_only',
  }
}

function extractedText({ id, expires_at }: PlainRecord, { transcript }: PlainRecord, url: unknown) {
  if (!isWritten(transcript)) throw invalid('原文提取回执缺正文')
  // The job's id serves as the source and its version is always 1, which gives the output the same
  // `source`, `version` and `text` members as a library source.
  return { source: id, version: 1, text: transcript, provenance: { url, expires_at }, content_kind: 'transcript' }
}

/** Whether the receipt belongs to the request that the step has sent. */
function checkReceipt({ type, body = {}, job }: FlowStep, receipt: PlainRecord) {
  const { id, status, keyword, after_id = null, kind } = receipt
  if (!isId(id)) throw new ToolFailure('素材或任务编号无效')
  // Once a job is known, a receipt with another id is refused. Before that, the comparisons below
  // tie the receipt to the request.
  if (job?.job_id && job.job_id !== id) throw invalid('服务回执与原请求不匹配')
  if (!['queued', 'running', 'succeeded', 'failed', 'cancelled'].includes(String(status)))
    throw invalid('服务回执状态无效')
  if (type === 'discovery_search') {
    // A missing `after_id` equals null on both sides, so a first page matches whether or not the
    // service names the member.
    if (keyword !== body.keyword || after_id !== (body.after_id ?? null)) throw invalid('搜索回执与原关键词不匹配')
    return
  }
  // An extraction is compared through the snapshot of its request, which must show the step's link
  // and the language 'auto'.
  const { input_url, language } = recordOf(receipt.snapshot)
  if (kind !== 'extract' || input_url !== body.url || language !== 'auto') throw invalid('提取回执与原链接不匹配')
}

/** Applies the receipt of a search or extraction to its step. */
export function readReceipt(step: FlowStep, value: unknown): StepChange {
  const receipt = recordOf(value)
  // Comes before any use of the receipt, so a foreign one changes nothing in the step.
  checkReceipt(step, receipt)
  const status = String(receipt.status)
  const job = { job_id: rules.id(receipt.id), status, kind: step.type }
  if (status === 'succeeded') {
    const result = recordOf(receipt.result)
    const output =
      step.type === 'extract' ? extractedText(receipt, result, step.body?.url) : foundVideos(receipt, result)
    return { job, state: 'succeeded', output, error: undefined }
  }
  // 'queued' and 'running' both become 'submitted', and a cancelled job counts as failed.
  const state = status === 'failed' || status === 'cancelled' ? 'failed' : 'submitted'
  if (!isRecord(receipt.error)) return { job, state, error: undefined }
  const { code, message } = receipt.error
  // Gives the message itself if it has 1 to 240 characters. Otherwise the value is falsy and the
  // fixed sentence below is used.
  const told = typeof message === 'string' && message.length <= 240 && message
  return {
    job,
    state,
    error: { code: String(code || 'COPY_SERVICE_FAILED'), message: told || '文案服务未成功，请查询原流程' },
  }
}

/** Applies an immediate text or a saved record to its step. */
export const succeededWith = (step: FlowStep, answer: unknown): StepChange => ({
  state: 'succeeded',
  output: recordOutput(step, answer),
  error: undefined,
})

async function lookUpText(call: MediaCall, step: FlowStep): Promise<StepChange> {
  // Without an answer for the key both values are undefined, and the function ends at 'unknown'.
  // So does 'succeeded' without a result.
  const { status, result } = (await readByKey(call, `/v1/text/requests/${step.key}`)) ?? {}
  if (status === 'succeeded' && result) return succeededWith(step, result)
  if (status === 'failed') return { state: 'failed', error: undefined }
  return status === 'pending' ? { state: 'submitted', error: undefined } : { state: 'unknown' }
}

/**
 * Makes texts comparable that differ only in white space: " a \n b " becomes "a b".
 */
const oneLine = (text: unknown) => (typeof text === 'string' ? text.trim().replace(/\s+/g, ' ') : undefined)

/** Finds the record that the step has saved, by its content: these requests have no idempotency key in the cloud. */
async function findSaved(call: MediaCall, { type, body = {} }: FlowStep): Promise<unknown> {
  const isPersona = type === 'persona_save'
  const answer = await call.request('GET', isPersona ? '/v1/personas' : '/v1/copy/history')
  const items = isRecord(answer) && Array.isArray(answer.items) ? answer.items.filter(isRecord) : []
  // The first match is taken. Personas are compared with their white space evened out, copies
  // character by character.
  return items.find(({ description, content }) =>
    isPersona ? oneLine(description) === oneLine(body.description) : content === body.content,
  )
}

export const isSaving = ({ type }: FlowStep) => type === 'persona_save' || type === 'copy_save'

/** The change for a step whose record exists already; null without one. */
export async function alreadySaved(call: MediaCall, step: FlowStep): Promise<StepChange | null> {
  // An earlier attempt may have saved the record although its answer was lost. Finding it gives
  // the same change as a direct answer.
  const found = await findSaved(call, step)
  return found ? succeededWith(step, found) : null
}

async function lookUpReceipt(call: MediaCall, step: FlowStep): Promise<StepChange> {
  const place = step.type === 'extract' ? '/v1/extractions' : '/v1/discovery/searches'
  // The job's id is the direct way. A step without one has not kept a receipt, so its own key is
  // used to find the job.
  if (step.job?.job_id) return readReceipt(step, await call.request('GET', `${place}/${step.job.job_id}`))
  const receipt = await readByKey(call, `${place}/by-key/${step.key}`)
  return receipt ? readReceipt(step, receipt) : { state: 'unknown' }
}

/** Looks up the outcome of a pending copy step. */
export async function lookUpCopy(call: MediaCall, step: FlowStep): Promise<StepChange> {
  // Saving steps must be sorted out first, because the other two ways depend on a job or a key.
  if (isSaving(step)) return (await alreadySaved(call, step)) ?? { state: 'unknown' }
  return step.type === 'extract' || step.type === 'discovery_search'
    ? lookUpReceipt(call, step)
    : lookUpText(call, step)
}
