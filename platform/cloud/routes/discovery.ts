/*
 * Runs searches for videos, extractions of their spoken text and downloads by share link, all as
 * unpaid jobs. The jobs themselves are the only store: the search history, the reuse of
 * transcriptions and the source for copies are all read from the owner's job list. A transcription
 * depends on earlier searches, since it first looks for its link among the videos that the owner's
 * keywords lead to. Each view function turns a job into the shape that its routes answer with.
 */
import { isFilledText } from '#common/checks.ts'
import type { DiscoverySearch } from '#common/cloud/answers/discovery.ts'
import { outsideHosts } from '#common/product.ts'
import { workLinkOf } from '#common/work-link.ts'
import { libraryCopies, oneOf, workPage } from '../catalog/library/copies.ts'
import { videosAbout } from '../catalog/library/videos.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'

const SEARCH = 'discovery'
const TRANSCRIPTION = 'transcription'
/**
 * A first search gives this many videos, and a follow-up gives all the others.
 */
const BATCH = 12
/** Seconds until an extracted text expires. */
const EXTRACTION_LIFE = 7 * 24 * 3600

/** The canonical URL of a work. */
function canonical(link: string): string {
  // Only the origin and the path are used, so links that differ just in their query or fragment
  // become the same URL.
  const { origin, hostname, pathname } = new URL(link)
  // One closing slash is dropped, so '/video/123/' and '/video/123' both lead to the page of work
  // 123. Short links get theirs back below.
  const path = pathname.replace(/\/$/, '')
  if (path.startsWith('/video/')) return workPage(path.slice('/video/'.length))
  return origin + path + (hostname === outsideHosts.douyinShort ? '/' : '')
}

/** Searches for videos, and transcriptions of them. Both are jobs. */
export const discoveryRoutes: Routes = ({ jobs, clock, copySources }) => {
  const all = (owner: string, kind: string) => jobs.list(owner).filter(job => job.kind === kind)
  // A Set keeps the first place of each value, so reversing beforehand puts a repeated keyword
  // where it was last listed: a, b, a becomes a, b.
  const keywordsOf = (owner: string) => [
    ...new Set(
      all(owner, SEARCH)
        .map(job => String(job.request.keyword))
        .reverse(),
    ),
  ]

  function own(kind: string, job: Job | undefined): Job {
    // A job of another kind gets the same answer as a missing one, so an id can't be used on the
    // routes of a different kind.
    if (job?.kind !== kind) throw refusal(404, '任务不存在')
    return job
  }

  jobs.kind(SEARCH, {
    stages: [
      { stage: 'queued', label: '正在排队', ms: 500 },
      { stage: 'searching', label: '正在搜索', ms: 2500 },
    ],
    finish({ request: { keyword, after_id } }) {
      // The clock counts milliseconds, but the answer is in seconds, as is the age that is
      // subtracted from it below.
      const fetched_at = Math.floor(clock() / 1000)
      // With 30 videos, the first search returns 12 and the follow-up the remaining 18. The
      // transcript is taken out, so a search doesn't reveal the text that an extraction provides.
      const items = videosAbout(String(keyword))
        .slice(...(after_id ? [BATCH] : [0, BATCH]))
        .map(({ age, transcript: _, ...video }) => ({ ...video, published_at: fetched_at - age }))
      return { items, has_more: !after_id, fetched_at }
    },
  })

  jobs.kind(TRANSCRIPTION, {
    stages: [{ stage: 'listening', label: '正在提取', ms: 3000 }],
    finish({ owner, request }) {
      const url = String(request.url)
      // Search results don't contain transcripts, so the videos are looked up again by the owner's
      // keywords and compared by the URL of their page.
      const found = keywordsOf(owner)
        .flatMap(videosAbout)
        .find(video => workPage(video.source_id) === url)
      if (found) return { title: found.title, transcript: found.transcript }
      // Copies without a script are dropped first, so neither the match by link nor the choice by
      // oneOf can end in an empty text.
      const spoken = libraryCopies.filter(({ texts }) => texts.clean_script)
      const { summary, texts } = spoken.find(copy => copy.summary.source_url === url) ?? oneOf(spoken, url)
      return { title: summary.title, transcript: texts.clean_script }
    },
  })

  // Other code can use an extraction as the source of a copy through this entry. It gives
  // undefined for a job that isn't the owner's, hasn't ended or has no result.
  copySources.set('extraction', (owner, id) => {
    const result = all(owner, TRANSCRIPTION).find(job => job.id === id)?.end?.result
    return result && { title: String(result.title), text: String(result.transcript), version: 1 }
  })

  function searchOf(job: Job): DiscoverySearch {
    const { id, request, end } = job
    const { keyword, after_id } = request as Pick<DiscoverySearch, 'keyword' | 'after_id'>
    // This is false unless the job has failed, and the spread below then adds no error field.
    const error = end?.status === 'failed' && {
      code: end.error ?? 'SEARCH_FAILED',
      message: '搜索没有完成，请稍后重试',
    }
    const result = end?.result as DiscoverySearch['result']
    return { id, keyword, after_id, status: jobs.view(job).status, result, ...(error && { error }) }
  }

  // The transcript is an empty string until the job has a result, so the status is needed to tell
  // a running job from a failed one.
  const transcriptionOf = (job: Job) => ({
    id: job.id,
    status: jobs.view(job).status,
    url: String(job.request.url),
    transcript: String(job.end?.result?.transcript ?? ''),
  })

  /** The view of a transcription that was ordered under an idempotency key and keeps the original link. */
  function extractionOf(job: Job) {
    const { id, at, request, end } = job
    const { input_url, language } = request
    // The job's time is in milliseconds and the expiry in seconds, so it is divided before the
    // seven days are added.
    const expires_at = Math.floor(at / 1000) + EXTRACTION_LIFE
    const answer = { id, kind: 'extract', status: jobs.view(job).status, snapshot: { input_url, language }, expires_at }
    // A failed job is answered with an error in place of the result. While a job is running, the
    // result below is undefined.
    if (end?.status === 'failed')
      return { ...answer, error: { code: end.error ?? 'EXTRACTION_FAILED', message: '原文提取没有完成，请稍后重试' } }
    return { ...answer, result: end?.result }
  }

  return [
    route({
      method: 'POST',
      path: '/v1/discovery/searches',
      create: true,
      handle({ user, key, body: { keyword, after_id } }) {
        if (!isFilledText(keyword, 100)) throw refusal(422, '请输入1至100字关键词')
        // The earlier search must have ended with more to give. One that is still running has no
        // result and is refused too, and so is a follow-up, whose has_more is false.
        if (after_id && !own(SEARCH, jobs.get(user.id, String(after_id))).end?.result?.has_more)
          throw refusal(409, '没有更多结果了')
        return searchOf(jobs.create({ owner: user.id, kind: SEARCH, key, request: { keyword, after_id }, paid: false }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/discovery/searches/history',
      handle({ user, query }) {
        // Without a keyword the filter is an empty string, which every text includes, so the
        // answer is simply the first ten.
        const typed = query.get('keyword')?.toLowerCase() ?? ''
        return {
          items: keywordsOf(user.id)
            .filter(keyword => keyword.toLowerCase().includes(typed))
            .slice(0, 10),
        }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/discovery/searches/by-key/<key>',
      handle: ({ user, params }) => searchOf(own(SEARCH, jobs.byKey(user.id, params.key))),
    }),
    route({
      method: 'GET',
      path: '/v1/discovery/searches/<id>',
      handle: ({ user, params }) => searchOf(own(SEARCH, jobs.get(user.id, params.id))),
    }),
    route({
      method: 'POST',
      path: '/v1/discovery/searches/<id>/cancel',
      // The kind is checked before cancelling, so this route can't stop a job that isn't a search.
      handle: ({ user, params }) => searchOf(jobs.cancel(own(SEARCH, jobs.get(user.id, params.id)))),
    }),

    route({
      method: 'POST',
      path: '/v1/extractions',
      create: true,
      handle({ user, key, body: { url: input_url, language } }) {
        // The link is tested before canonical is called, because the URL constructor throws on
        // text that it can't parse.
        if (typeof input_url !== 'string' || !workLinkOf(input_url)) throw refusal(422, '暂不支持提取这个链接')
        // The canonical URL is for comparing; the link as typed is kept for the answer.
        const request = { url: canonical(input_url), input_url, language }
        return extractionOf(jobs.create({ owner: user.id, kind: TRANSCRIPTION, key, request, paid: false }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/extractions/by-key/<key>',
      handle: ({ user, params }) => extractionOf(own(TRANSCRIPTION, jobs.byKey(user.id, params.key))),
    }),
    route({
      method: 'GET',
      path: '/v1/extractions/<id>',
      handle: ({ user, params }) => extractionOf(own(TRANSCRIPTION, jobs.get(user.id, params.id))),
    }),

    route({
      method: 'POST',
      path: '/v1/copy/transcriptions',
      handle({ user, body }) {
        const url = canonical(String(body.url))
        // These requests have no idempotency key, so they are deduplicated by their link.
        const begun = all(user.id, TRANSCRIPTION).find(
          ({ request, end }) => request.url === url && (!end || end.result),
        )
        // A running or successful job for the link is used again. A failed one doesn't count, so
        // asking again after a failure starts a new job.
        return transcriptionOf(
          begun ?? jobs.create({ owner: user.id, kind: TRANSCRIPTION, key: null, request: { url }, paid: false }),
        )
      },
    }),
    route({
      method: 'GET',
      path: '/v1/copy/transcriptions/<id>',
      handle: ({ user, params }) => transcriptionOf(own(TRANSCRIPTION, jobs.get(user.id, params.id))),
    }),
  ]
}

const FETCHED = 'reference_video'

/** Videos fetched by a share link. Each is a job, so that orders can hold or fail it. */
export const referenceVideoRoutes: Routes = ({ jobs, assets }) => {
  jobs.kind(FETCHED, {
    stages: [{ stage: 'fetching', label: '正在获取视频', ms: 2000 }],
    finish({ owner, request }) {
      // The host decides only the file's name: any host other than the one compared here gets the
      // second name.
      const { hostname } = new URL(String(request.url))
      const name = hostname === outsideHosts.wechatChannels ? '视频号作品.mp4' : '抖音作品.mp4'
      const asset = assets.fromSample('talk.mp4', { owner, listed: true, kind: 'reference_video', name })
      return { artifact_id: asset.id }
    },
  })

  return [
    route({
      method: 'POST',
      path: '/v1/reference-video/from-link',
      async handle({ user, body: { url } }) {
        const begun = jobs.create({ owner: user.id, kind: FETCHED, key: null, request: { url }, paid: false })
        // The request stays open until the job has ended, so the client gets the finished asset
        // and needn't ask for a status. A job that ends without a result becomes a 502.
        const { end } = await jobs.whenEnded(begun)
        if (!end?.result) throw refusal(502, '视频暂时无法获取，请稍后重试')
        return assets.get(user.id, String(end.result.artifact_id))
      },
    }),
  ]
}
