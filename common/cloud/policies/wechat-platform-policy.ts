import type { AuthorizationRecord, GrowthAccount, SyncReceipt } from '../../articles/records.ts'
import { isId, isNumberWithin, isRecord } from '../../checks.ts'
import { outsideHosts, productionApiOrigin } from '../../product.ts'
import { trusted } from '../answers/shapes.ts'
import { anything, exactly, like, oneOf, recordOf, searchText, text } from '../request-checks.ts'
import { bare, type Family, parametersOf, rowFinder, rowsOf } from '../request-rows.ts'

/** The state of sending a draft. Some states have no message. */
const draft = trusted<Omit<SyncReceipt, 'message'> & { message?: string }>()

/** The user's official accounts, and sending article drafts to them. */
export const wechatPlatform = {
  rows: {
    'GET /v1/wechat-platform/accounts': { ...bare, answer: trusted<{ accounts: readonly GrowthAccount[] }>() },
    'DELETE /v1/wechat-platform/accounts/<official-account>': { ...bare, answer: trusted<{ detached: boolean }>() },
    'POST /v1/wechat-platform/authorizations': { ...bare, answer: trusted<AuthorizationRecord & { url: string }>() },
    'GET /v1/wechat-platform/authorizations/<id>': { ...bare, answer: trusted<AuthorizationRecord>() },
    'POST /v1/wechat-platform/drafts': {
      key: 'none',
      body: exactly({
        accountId: text(),
        articleId: text(),
        revisionId: text(),
        requestKey: text(),
        title: text(),
        html: text(),
        cover: text(),
        intent: text(),
        images: recordOf(anything, 32),
      }),
      answer: draft,
    },
    'GET /v1/wechat-platform/drafts/<sha>': { ...bare, answer: draft },
    'POST /v1/wechat-platform/drafts/<sha>/retry': { ...bare, answer: draft },
  },
  limits: {
    '/v1/wechat-platform/drafts': { size: 40 * 1024 * 1024 },
  },
} as const satisfies Family

const findRow = rowFinder(rowsOf(wechatPlatform))

/**
 * `findRow` doesn't look at `workspaceId`, so it is tested here: any value but undefined, even
 * null, refuses the request.
 */
export const validRequest = (input: unknown): boolean =>
  isRecord(input) && input.workspaceId === undefined && findRow(input) !== undefined

/** The parsed URL if it is this page on one of the origins: HTTPS, no credentials, no fragment. Null otherwise. */
function pageOf(value: unknown, origins: readonly string[], path: string): URL | null {
  // `new URL` throws on text that it can't parse, so `canParse` has to come first.
  if (typeof value !== 'string' || !URL.canParse(value)) return null
  const url = new URL(value)
  // The protocol is tested separately because the caller's origins may include a plain HTTP one.
  const fits = url.protocol === 'https:' && origins.includes(url.origin) && url.pathname === path
  // Neither `origin` nor `pathname` contains credentials or the fragment, so the comparisons above
  // would let them through.
  return fits && !url.username && !url.password && !url.hash ? url : null
}

/**
 * `state` must be the only parameter: a further `next=1` fails, and so does `short`, with 5
 * characters instead of at least 20.
 */
const returnQuery = exactly({ state: like(/^[A-Za-z0-9_-]{20,200}$/) })

const picture = like(/^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/)

/** Whether the login URL in an authorisation answer is safe to open. */
export function validAuthorizationResponse(value: unknown, apiOrigin: string): boolean {
  if (!isRecord(value) || !isId(value.id) || value.status !== 'pending') return false
  // `Number.MIN_VALUE` is the smallest positive number, not the most negative one, so an expiry of
  // 0 is refused. The URL's length is bounded before it is parsed.
  if (!isNumberWithin(value.expiresAt, Number.MIN_VALUE, Number.MAX_VALUE) || !text(0, 8192)(value.url)) return false
  // The picture may be missing. Its length, which includes the prefix, is tested before the
  // pattern has to scan it.
  if (value.qrImage !== undefined && !(text(0, 524_288)(value.qrImage) && picture(value.qrImage))) return false

  const login = pageOf(value.url, [`https://${outsideHosts.wechatPlatform}`], '/cgi-bin/componentloginpage')
  // The first five parameters are required, and unknown ones are refused. The optional category
  // list takes 1 to 32 numbers from 1 to 9999 without leading zeros: `1|9999` passes, `01`
  // doesn't.
  const loginQuery = exactly(
    {
      component_appid: like(/^wx[A-Za-z0-9]{16}$/),
      // `searchText` accepts empty text, so that case is excluded first.
      pre_auth_code: code => code !== '' && searchText(2048)(code),
      // The value arrives decoded, so it is parsed as a URL of its own and its query is checked
      // apart from the login page's.
      redirect_uri: address => {
        const page = pageOf(address, [productionApiOrigin, apiOrigin], '/v1/wechat-platform/callback')
        return page !== null && returnQuery(parametersOf(page.searchParams))
      },
      auth_type: oneOf('1'),
    },
    { category_id_list: like(/^[1-9][0-9]{0,3}(?:\|[1-9][0-9]{0,3}){0,31}$/) },
  )
  // A repeated parameter makes `parametersOf` return null instead of silently keeping the last
  // value, and null is no record for `loginQuery`.
  return login !== null && loginQuery(parametersOf(login.searchParams))
}
