import type { SessionScope } from '#common/account.ts'
import type { GrowthImage } from '#common/articles/tasks.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure, messageOf, statusOf } from '#common/failure.ts'
import { isUnfetched, type PosterJob } from '#common/posters/orders.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import type { PosterService } from '../../posters/index.ts'
import { COVER_RATIO, COVER_RENDITION, type CoverWish, coverBrief, coverWish, pictureBrief } from './briefs.ts'
import { type Codec, closestRatio, normalizeCover, normalizePicture } from './renditions.ts'

/** The progress of one picture, stored by the caller between two steps. */
export type MediaState = {
  ratio?: string
  /** Set once a plan may have been ordered; the next step looks it up first. */
  planSubmitted?: boolean
  planId?: string
  planningModel?: string
  jobId?: string
  assetId?: string
  model?: string
}

export type MediaRequest = {
  /** The idempotency key from which the keys of the plan and the job are derived. */
  key: string
  spec: { prompt: string; alt: string; ratio?: string }
  state: MediaState
  cover?: boolean
  /** What the user wants changed about the present cover. */
  coverFeedback?: string
  /** The present cover; with an id, it can be edited. */
  reference?: { alt: string; assetId?: string }
}

export type MediaStep = { state: MediaState; status: 'pending' | 'succeeded'; image?: GrowthImage }
export type GrowthMedia = (request: MediaRequest, scope: SessionScope) => Promise<MediaStep>

/** Marks a final failure: a retry needs new idempotency keys. */
const asFinal = (error: unknown) => Object.assign(error as Error, { retryFresh: true })

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

type Ask = (args: PlainRecord) => Promise<PlainRecord>

/**
 * Reads about an order that may be paid. A cloud that is asked too often counts as unavailable: the task stays alive and
 * repeats this step.
 */
const reading =
  (ask: Ask): Ask =>
  args =>
    ask(args).catch(error => {
      throw statusOf(error) === 429 ? new Failure(messageOf(error), { status: 503, cause: error }) : error
    })

async function chooseRatio(ask: Ask, { spec, cover }: MediaRequest): Promise<string> {
  const { enabled, ratios } = await ask({ action: 'capabilities' })
  const offersCovers = Array.isArray(ratios) && ratios.includes(COVER_RATIO)
  if (cover && !(enabled && offersCovers)) throw new Failure('横版封面生成服务暂不可用，请稍后重试')
  if (!enabled) throw new Failure('图片生成服务暂不可用，请稍后重试')
  return cover ? COVER_RATIO : closestRatio(spec.ratio ?? '16:9', ratios)
}

/** Looks a plan up by its key: the plan, null while it is being made, undefined where the cloud has none. */
async function findPlan(ask: Ask, key: string): Promise<PlainRecord | null | undefined> {
  try {
    const { status, result } = await reading(ask)({ action: 'plan_status', key })
    if (status === 'failed') throw asFinal(new Failure('图片方案生成失败，请重试'))
    return status === 'succeeded' && isRecord(result) ? result : null
  } catch (error) {
    if (statusOf(error) === 404) return undefined
    throw error
  }
}

async function orderPlan(ask: Ask, key: string, brief: unknown): Promise<PlainRecord | null> {
  try {
    return await ask({ action: 'prepare', key, body: { brief } })
  } catch (error) {
    if (settlementBy(usualSettling, error) === 'refused') throw asFinal(error)
    return null
  }
}

/**
 * Makes the pictures of articles, one step per call: plan, order, polling, download. It is stateless: a repeated step
 * finds its earlier order by the idempotency key.
 */
export function createGrowthMedia({
  poster,
  codec,
}: {
  poster: Pick<PosterService, 'execute'>
  codec: Codec
}): GrowthMedia {
  async function plan(ask: Ask, { key, spec, cover }: MediaRequest, state: MediaState, wish: CoverWish) {
    const planKey = `wg-plan-${key}`
    const found = state.planSubmitted ? await findPlan(ask, planKey) : undefined
    if (found === null) return state
    const ratio = state.ratio ?? COVER_RATIO
    const brief = cover ? coverBrief(spec.prompt, wish) : pictureBrief(spec.prompt, ratio)
    const made = found ?? (await orderPlan(ask, planKey, brief))
    const submitted = { ...state, planSubmitted: true }
    return made ? { ...submitted, planId: textOf(made.id), planningModel: textOf(made.model) } : submitted
  }

  /** Only an order that the cloud doesn't have was refused: what failed may be the look-up of an earlier attempt. */
  async function findRefused(ask: Ask, key: string, refusal: unknown): Promise<PlainRecord> {
    return reading(ask)({ action: 'status', key }).catch(error => {
      throw statusOf(error) === 404 ? refusal : error
    })
  }

  async function order(ask: Ask, { key, cover }: MediaRequest, state: MediaState, { revision }: CoverWish) {
    const withoutText = { approved_copy: { headline: '', body: '' }, revision }
    const body = { plan_id: state.planId, index: 0, ...(cover && withoutText) }
    const jobKey = `wg-image-${key}`
    try {
      const { id } = await ask({ action: 'generate', key: jobKey, body, resend: true }).catch(error => {
        if (statusOf(error) === 429) return findRefused(ask, jobKey, error)
        throw error
      })
      return { ...state, jobId: textOf(id) }
    } catch (error) {
      // The cloud has dropped the plan, and has no order for it.
      throw statusOf(error) === 404 ? asFinal(error) : error
    }
  }

  async function fetchPicture(ask: Ask, { spec, cover }: MediaRequest, assetId: string, model: string) {
    const { dataUrl } = await ask({ action: 'image', asset_id: assetId })
    const rendition = await (cover ? normalizeCover : normalizePicture)(codec, dataUrl)
    const described = { assetId, model, alt: spec.alt || '文章配图' }
    return { ...rendition, ...described, ...(cover && { textPolicy: 'none', rendition: COVER_RENDITION }) }
  }

  return async (request, { ownerId }) => {
    const context = { owner: ownerId, sessionId: request.key }
    const ask: Ask = async args => (await poster.execute(args, context)) as PlainRecord
    const wish = coverWish(request.coverFeedback ?? '', request.reference)
    const { ratio, planSubmitted, planId, jobId } = request.state
    const hasBegun = ratio || planSubmitted || planId
    const state = hasBegun ? request.state : { ratio: await chooseRatio(ask, request) }

    if (!planId) return { status: 'pending', state: await plan(ask, request, state, wish) }
    if (!jobId) return { status: 'pending', state: await order(ask, request, state, wish) }

    const read = reading(ask)
    const job = await read({ action: 'status', job_id: jobId })
    if (isUnfetched(job as PosterJob)) {
      await read({ action: 'recover', job_id: jobId }).catch(error => {
        throw settlementBy(usualSettling, error) === 'refused' ? asFinal(error) : error
      })
      // A temporary failure, like a failed download: the task stays alive and repeats this step.
      throw new Failure('图片已生成，尚未取回', { status: 502 })
    }
    if (job.status === 'failed' || job.status === 'cancelled') throw asFinal(new Failure('图片生成未完成，请重试'))
    const assetId = textOf(job.artifact_id)
    if (job.status !== 'succeeded' || !assetId) return { status: 'pending', state }
    const model = textOf(isRecord(job.receipt) && job.receipt.model) || textOf(job.model)
    const image = await fetchPicture(read, request, assetId, model)
    return { status: 'succeeded', state: { ...state, assetId, model }, image }
  }
}
