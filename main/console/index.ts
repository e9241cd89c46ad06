/*
 * Opens platform pages and saves files for the console, starting from ids that the page sends. For
 * a link, the input is checked, the record is fetched from the cloud with askFor, and the address
 * found in it must pass a list of rules before openExternal gets it. Downloads are passed on to
 * the saving module with the same services. Failures reach the page as sentences for the user.
 */
import type { SaveOutcome } from '#common/bridge/index.ts'
import { hasOnly, isId, isKey, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { authorizationHosts, partnerPage, profileHosts } from '#common/product.ts'
import { askFor, type ConsoleServices, download, downloadExport, downloadReport, requestIn } from './saving.ts'

export type CustomerConsole = ReturnType<typeof createCustomerConsole>

/** The desktop side of the customer-service console. The page passes ids only, never URLs, paths or bytes. */
export function createCustomerConsole(services: ConsoleServices) {
  return {
    openHomepage: async (input: unknown): Promise<void> => openHomepage(input, services),
    openChannelEntry: async (input: unknown): Promise<void> => openChannelEntry(input, services),
    download: async (input: unknown): Promise<SaveOutcome> => download(input, services),
    downloadExport: async (input: unknown): Promise<SaveOutcome> => downloadExport(input, services),
    async downloadReport(input: unknown): Promise<SaveOutcome> {
      // The workbook code is loaded when a report is first requested, so the other actions do not
      // wait for it.
      const { createReportWorkbook } = await import('./workbook.ts')
      return downloadReport(input, { ...services, workbook: createReportWorkbook })
    },
  }
}

/**
 * URL leaves port empty for the default 443, so an explicit :443 passes and :8443 does not.
 */
const isPlain = ({ protocol, port, username, password }: URL) =>
  protocol === 'https:' && !port && !username && !password

/** The URL of the customer's profile page on the platform, from the cloud's record. */
export function homepageUrl(answer: unknown, customerId: string): string {
  const { id, data } = isRecord(answer) ? answer : {}
  const source = isRecord(data) && isRecord(data.visit_source_extra) ? data.visit_source_extra.redbook_info : null
  const link = isRecord(source) ? source.home_link : null
  // The record must be that of the customer who was asked for, so an answer for someone else opens
  // nothing.
  if (id !== customerId || typeof link !== 'string' || link.length > 500) throw new Failure('顾客主页暂时不可用')
  // URL.parse gives null for a bad address where the constructor would throw, so the user gets the
  // sentence below.
  const url = URL.parse(link)
  const parameters = [...(url?.searchParams ?? [])]
  // The fragment is looked for in the raw text, because URL reports an empty hash for a lone '#'.
  // Parameter names may not repeat: with two xsec_token entries the set has size 1 and the list
  // length 2.
  const isAllowed =
    url !== null &&
    isPlain(url) &&
    !link.includes('#') &&
    profileHosts.some(host => host === url.hostname) &&
    /^\/user\/profile\/[A-Za-z0-9]{8,64}\/?$/.test(url.pathname) &&
    new Set(parameters.map(([name]) => name)).size === parameters.length &&
    parameters.every(([name, value]) => ['xsec_token', 'xsec_source'].includes(name) && value.length <= 300)
  if (!isAllowed) throw new Failure('顾客主页地址无效')
  return url.href
}

async function openHomepage(input: unknown, services: ConsoleServices): Promise<void> {
  const { workspaceId, customerId } = isRecord(input) ? input : {}
  // The customer id becomes part of the request path, so its form is checked before the path is
  // built.
  if (!hasOnly(input, ['workspaceId', 'customerId']) || !isId(workspaceId) || !isId(customerId)) {
    throw new Failure('顾客主页参数无效')
  }
  const answer = await askFor(services, requestIn(workspaceId, 'GET', `/records/customer/${customerId}`), {
    changed: '登录账号已变化，请重新打开顾客主页',
    otherwise: '顾客资料暂时无法读取',
  })
  await services.openExternal(homepageUrl(answer, customerId))
}

type Entry = { platform?: unknown }

/**
 * The platform's page on which the user authorises the console for an account. The cloud's status says whether it is still
 * open: this computer's clock may be wrong.
 */
export function artifact(answer: unknown, { platform: wanted }: Entry): string {
  // wanted is what the page asked for, and platform is what the cloud's record says. The second
  // decides which hosts are allowed.
  const { contracts, status, mode, platform, authorization_url } = isRecord(answer) ? answer : {}
  if (wanted === 'bilibili') {
    // The guide page must be listed exactly once and match the known address. The constant is
    // returned, not the cloud's text.
    const rows = Array.isArray(contracts) ? contracts.filter(row => isRecord(row) && row.id === 'bilibili') : []
    if (rows.length !== 1 || rows[0].entry_url !== partnerPage) throw new Failure('平台接入页面暂不可用')
    return partnerPage
  }
  const isOpen =
    (status === 'pending' || status === 'querying') &&
    mode === 'oauth' &&
    typeof authorization_url === 'string' &&
    authorization_url.length <= 4096
  if (!isOpen) throw new Failure('授权页面已失效，请查询授权结果')
  const url = URL.parse(authorization_url)
  // Searching the entries finds own names only. A platform such as 'constructor' gets an empty
  // list, and every address is then refused.
  const hosts = Object.entries(authorizationHosts).find(([name]) => name === platform)?.[1] ?? []
  if (!url || !isPlain(url) || !hosts.some(host => host === url.hostname)) throw new Failure('授权页面地址无效')
  return url.href
}

async function openChannelEntry(input: unknown, services: ConsoleServices): Promise<void> {
  const { workspaceId, key, platform } = isRecord(input) ? input : {}
  // Either the guide is asked for by platform, or a running authorisation by key. A request with
  // both, or with neither, fails the check below.
  const isGuide = platform === 'bilibili' && key === undefined
  const isValid =
    hasOnly(input, ['workspaceId', 'key', 'platform']) &&
    isId(workspaceId) &&
    (isGuide || (platform === undefined && isKey(key)))
  if (!isValid) throw new Failure('渠道授权参数无效')
  const answer = await askFor(
    services,
    requestIn(workspaceId, 'GET', isGuide ? '/channels' : `/channel-authorizations/${key}`),
    { changed: '登录账号已变化，请重新发起授权', otherwise: '暂时无法读取授权页面' },
  )
  // The address is checked outside the catch below, so its own sentence about a closed or invalid
  // page is kept.
  const url = artifact(answer, { platform })
  // An error from the system would mean little to the user, so a sentence that suggests another
  // try replaces it.
  await services.openExternal(url).catch(() => {
    throw new Failure('暂时无法打开平台授权页面，请重试')
  })
}
