import type { SupportEntries } from '#common/bridge/records.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { outsideHosts } from '#common/product.ts'

const linkStart = `https://${outsideHosts.customerService}`
const linkRest = /^(?::443)?\/kfid\/[\w-]+(?:\?[^\s#]*)?$/

/** The two human contacts. Only links that pass here may be opened. */
export function createSupport({ origin, fetcher = fetch }: { origin: string; fetcher?: typeof fetch }) {
  function officialUrl(value: unknown): string {
    const fits =
      typeof value === 'string' &&
      value.length <= 500 &&
      value.startsWith(linkStart) &&
      linkRest.test(value.slice(linkStart.length))
    if (!fits) throw new Failure('微信客服入口地址无效')
    return value
  }

  return {
    officialUrl,

    /** Today's contacts, as the cloud gives them; nobody needs to be signed in. */
    async entries(): Promise<SupportEntries> {
      const response = await fetcher(`${origin}/v1/support/entries?source=desktop`, {
        redirect: 'error',
        credentials: 'omit',
        headers: { 'Cache-Control': 'no-cache' },
        signal: AbortSignal.timeout(12_000),
      })
      if (!response.ok) throw new Failure('暂时无法获取客服入口，请稍后重试')
      const answer: unknown = await response.json()
      const items = isRecord(answer) ? answer.items : undefined
      if (!Array.isArray(items) || items.length !== 2) throw new Failure('客服入口响应无效')
      for (const role of ['presales', 'aftersales']) {
        const [entry, ...more] = items.filter(item => isRecord(item) && item.role === role)
        if (!entry || more.length > 0) throw new Failure('客服账号配置无效')
        if (entry.available) officialUrl(entry.url)
      }
      return answer as SupportEntries
    },
  }
}
