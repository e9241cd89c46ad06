/*
 * Fetches the contacts from the cloud and hands them out only after their number, roles and links
 * have been checked. The link check that `entries` uses is also offered by itself as
 * `officialUrl`.
 */
import type { SupportEntries } from '#common/bridge/records.ts'
import { isRecord } from '#common/checks.ts'
import type { TokenPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import { checkWecomServiceLink } from '#common/support-link.ts'

const ENTRIES: TokenPath = '/v1/support/entries'

/** The two human contacts. Only links that pass here may be opened. */
export function createSupport({ origin, fetcher = fetch }: { origin: string; fetcher?: typeof fetch }) {
  return {
    officialUrl: checkWecomServiceLink,

    /** Fetches the current contacts; works without a signed-in user. */
    async entries(): Promise<SupportEntries> {
      // A redirect fails the request instead of being followed, and the time limit also covers
      // reading the answer.
      const response = await fetcher(`${origin}${ENTRIES}?source=desktop`, {
        redirect: 'error',
        credentials: 'omit',
        headers: { 'Cache-Control': 'no-cache' },
        signal: AbortSignal.timeout(12_000),
      })
      if (!response.ok) throw new Failure('暂时无法获取客服入口，请稍后重试')
      const answer: unknown = await response.json()
      const items = isRecord(answer) ? answer.items : undefined
      // Two items here and one for each role below leave no room for an unknown role.
      if (!Array.isArray(items) || items.length !== 2) throw new Failure('客服入口响应无效')
      for (const role of ['presales', 'aftersales']) {
        const [entry, ...more] = items.filter(item => isRecord(item) && item.role === role)
        // Two presales entries pass the count above but fail here, as `more` holds the second.
        if (!entry || more.length > 0) throw new Failure('客服账号配置无效')
        // An unavailable contact may lack a link, so its `url` isn't checked.
        if (entry.available) checkWecomServiceLink(entry.url)
      }
      return answer as SupportEntries
    },
  }
}
