/*
 * Runs keyword searches as cloud jobs: submit, poll until the job ends, and check each answer
 * before it is used. One record for each keyword and continuation holds the idempotency key, the
 * shared submission and later the job's id, so repeated calls join the same job. A record goes
 * when its job ends or is refused; a timeout, an abort or an unclear failure leaves it for the
 * next call to resume.
 */
import { isFilledText, isId, isRecord, isWhole, matches } from '#common/checks.ts'
import { type DiscoverySearch, searchStatuses } from '#common/cloud/answers/discovery.ts'
import { Failure, statusOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'

/** A submitted search, remembered until it has ended. */
type DiscoverySearchRecord = { session: string; key: string; submission?: Promise<DiscoverySearch>; id?: string }

type DiscoveryOptions = {
  /** The path of the searches. */
  base?: '/v1/discovery'
  now?(): number
  wait?(ms: number): Promise<unknown>
  newKey?(): string
  timeoutMs?: number
}

export const MAX_KEYWORD = 100

const failure = (code: string, message: string) => new Failure(message, { code })
const isVideoId = matches(/^\d{5,25}$/)
const isVideo = (item: unknown) =>
  isRecord(item) &&
  isVideoId(item.source_id) &&
  isFilledText(item.title, Number.POSITIVE_INFINITY) &&
  (item.likes === null || isWhole(item.likes))

/** Returns the answer if it belongs to this very search, so that a stale or foreign one is never shown. */
export function checkDiscoverySearch(answer: unknown, keyword: string, id?: string, afterId?: string): DiscoverySearch {
  // Without an `id`, as for a first answer, any valid one is accepted; later answers must repeat
  // it. The keyword must match exactly, so '花 ' doesn't pass for '花'.
  const isOurs = isRecord(answer) && isId(answer.id) && answer.id === (id ?? answer.id) && answer.keyword === keyword
  if (!isOurs || !searchStatuses.some(status => status === answer.status))
    throw failure('INVALID_RESPONSE', '搜索响应与当前请求不匹配')
  if (afterId !== undefined && answer.after_id !== afterId) throw failure('INVALID_RESPONSE', '追加响应与原搜索不匹配')
  // Items are required only of a succeeded search, as a queued or running one may have no result
  // yet.
  const items = isRecord(answer.result) && answer.result.items
  if (answer.status === 'succeeded' && !(Array.isArray(items) && items.every(isVideo)))
    throw failure('INVALID_RESPONSE', '搜索结果格式无效')
  return answer as DiscoverySearch
}

/**
 * Submits a search once for each session and keyword, and polls it. Searching again before it has ended resumes the
 * same request. `sessionKey` is empty while no user is signed in.
 */
export function createDiscoverySearchClient(
  request: CloudCall,
  origin: string,
  sessionKey: () => Promise<string>,
  options: DiscoveryOptions = {},
) {
  const { base = '/v1/discovery', now = Date.now, wait = pause, timeoutMs = 125_000, newKey = countedKey } = options
  const records = new Map<string, DiscoverySearchRecord>()
  let made = 0

  function countedKey() {
    return `search-${now().toString(36)}-${++made}-${Math.random().toString(36).slice(2, 12)}`
  }

  async function search(
    typed: string,
    signal?: AbortSignal,
    onProgress?: (answer: DiscoverySearch) => void,
    { afterId }: { afterId?: string } = {},
  ): Promise<DiscoverySearch> {
    const keyword = typed.trim()
    if (!isFilledText(keyword, MAX_KEYWORD)) throw failure('INVALID_QUERY', '请输入1至100字关键词')
    if (afterId !== undefined && !isId(afterId)) throw failure('INVALID_ID', '原搜索任务标识无效')
    const session = await sessionKey()
    if (!session) throw failure('LOGIN_REQUIRED', '请先登录')

    // A continuation gets its own record, apart from the plain search for the same keyword.
    const name = `${keyword}\0${afterId ?? ''}`
    const known = records.get(name)
    // A record from another session is replaced, so an account never resumes a search submitted
    // under a different one.
    const record = known?.session === session ? known : { session, key: newKey() }
    records.set(name, record)
    // The comparison keeps a caller that ends late from deleting a newer record under the same
    // name.
    const forget = () => records.get(name) === record && records.delete(name)

    // Runs before and after requests, since the session can change during any wait. An abort ends
    // only this caller's waiting: the request doesn't get the signal, and the record stays.
    async function guard() {
      if (signal?.aborted) throw failure('ABORTED', '已停止等待搜索结果')
      if ((await sessionKey()) !== session) throw failure('SESSION_CHANGED', '登录账号已变化，请重新搜索')
    }

    async function lookUp() {
      await guard()
      const answer = await request('GET', `${base}/searches/${record.id ?? `by-key/${record.key}`}`).catch(error => {
        // The submission never arrived: the next call sends it again, with the same idempotency key.
        if (!record.id && statusOf(error) === 404) record.submission = undefined
        throw error
      })
      await guard()
      return checkDiscoverySearch(answer, keyword, record.id, afterId)
    }

    async function firstAnswer() {
      if (record.id) return lookUp()
      const body = { keyword, origin, sort: 'default', refresh: false, ...(afterId && { after_id: afterId }) }
      // Concurrent callers await one promise, so there is a single POST. A rejected promise stays
      // here, too, which sends the next call to the lookup unless a 404 has cleared it.
      record.submission ??= request('POST', `${base}/searches`, body, record.key).then(answer =>
        checkDiscoverySearch(answer, keyword, undefined, afterId),
      )
      try {
        return await record.submission
      } catch (error) {
        await guard()
        // Only a status listed as 'refused' proves that no search exists. After anything else it
        // may be running, so it is looked up by key.
        if (settling.discovery[statusOf(error)] !== 'refused') return lookUp()
        forget()
        throw error
      }
    }

    await guard()
    let answer = await firstAnswer()
    // Counted from the first answer and anew for each call, so resuming a search gives it the full
    // time again.
    const deadline = now() + timeoutMs
    for (let pauses = 0; ; pauses++) {
      await guard()
      record.id = answer.id
      onProgress?.(answer)
      if (answer.status !== 'queued' && answer.status !== 'running') break
      if (now() >= deadline) throw failure('SEARCH_PENDING', '搜索仍在排队，重新点击搜索可继续查询')
      // By default the waits add up to 10 × 500 ms + 120 × 1000 ms = 125,000 ms, just the timeout.
      await wait(pauses < 10 ? 500 : 1000)
      answer = await lookUp()
    }
    // Failed and cancelled searches are forgotten as well, so the next call submits under a new
    // key.
    forget()
    if (answer.status === 'succeeded') return answer
    throw failure(answer.error?.code || 'SEARCH_FAILED', answer.error?.message || '搜索已停止')
  }

  return {
    search,
    // Leaves the records alone; a search that is still polling drops its own once it sees an ended
    // status.
    async cancel(id: string): Promise<unknown> {
      if (!isId(id)) throw failure('INVALID_ID', '任务标识无效')
      return request('POST', `${base}/searches/${id}/cancel`)
    },
  }
}
