import { isRecord } from '#common/checks.ts'
import { type CloudSettings, isMediaTransport } from '#common/cloud/origins.ts'
import { validAuthorizationResponse } from '#common/cloud/policies/wechat-platform-policy.ts'
import { Failure } from '#common/failure.ts'
import { outsideHosts, product } from '#common/product.ts'

const voicePaths = [
  /^\/assets\/voice-references\/[0-9a-f]{32}\.wav$/,
  /^\/artifacts\/voice-sources\/[0-9a-f]{32}$/,
  /^\/artifacts\/voice-candidates\/[0-9a-f]{32}\.wav$/,
]
const mediaPaths = [
  /^\/assets\/[0-9a-f]{32}(?:\.(?:wav|mp3|flac|mp4|mov|webm|avi|png|jpg|webp))?$/,
  /^\/artifacts\/[0-9a-f]{32}(?:\.(?:wav|mp4|png|jpg|webp))?$/,
  ...voicePaths,
]
const audioPaths = [
  /^\/assets\/[0-9a-f]{32}(?:\.(?:wav|mp3|flac))?$/,
  /^\/artifacts\/[0-9a-f]{32}(?:\.wav)?$/,
  ...voicePaths,
]
const apiMediaPath = /^\/media\/[0-9a-f]{32}$/
const signedMediaPath = /^\/media\/[0-9a-f]{32}\?until=\d+&signature=[0-9a-f]{64}$/

const liesOn = (url: URL, origins: readonly string[], paths: readonly RegExp[]) =>
  origins.includes(url.origin) && paths.some(path => path.test(url.pathname))

function isMediaAddress(value: unknown): boolean {
  if (typeof value !== 'string' || !URL.canParse(value)) return false
  const url = new URL(value)
  return isMediaTransport(url, null) && liesOn(url, product.mediaOrigins, mediaPaths)
}

/** Whether sound may be read from this URL: the API's own media, or a sound on a media origin. */
export function isAudioAddress(value: unknown, { apiOrigin, developmentOrigin }: CloudSettings): value is string {
  if (typeof value !== 'string' || !URL.canParse(value)) return false
  const url = new URL(value)
  return (
    isMediaTransport(url, developmentOrigin) &&
    url.hash === '' &&
    (liesOn(url, [apiOrigin], [apiMediaPath]) || liesOn(url, product.mediaOrigins, audioPaths))
  )
}

const workLinks = [
  { start: `https://www.${outsideHosts.douyinWeb}/video/`, rest: /^\d{10,24}$/ },
  { start: `https://${outsideHosts.douyinShort}/`, rest: /^[\w-]{4,80}\/$/ },
  { start: `https://${outsideHosts.wechatChannels}/sph/`, rest: /^[\w-]{5,120}$/ },
]
const isWorkLink = (value: unknown) =>
  typeof value === 'string' &&
  workLinks.some(({ start, rest }) => value.startsWith(start) && rest.test(value.slice(start.length)))

type AnswerForm = {
  /** The request paths, query included, whose answers have this form. */
  requests: RegExp
  /** The sentence for an answer that doesn't fit, or false. Absent: every answer fits. */
  trouble?(answer: unknown, apiOrigin: string): string | false
}

/** Answers whose `url` isn't a media URL, one row per family of paths. */
const answerForms: readonly AnswerForm[] = [
  {
    requests: /^\/v1\/wechat-platform\/authorizations$/,
    trouble: (answer, apiOrigin) => !validAuthorizationResponse(answer, apiOrigin) && '微信授权地址无效',
  },
  {
    requests: /^\/v1\/copy\/transcriptions(?:\/[0-9a-f]{32})?$/,
    trouble: answer => isRecord(answer) && Boolean(answer.url) && !isWorkLink(answer.url) && '作品链接无效',
  },
  {
    // The link of a shared history is read by people, and the screen checks its form.
    requests: /^\/v1\/private-customer\/customers\/[0-9a-f]{32}\/shares(?:\/requests\/[^/?]+)?$/,
  },
]

/** Rejects answers with unsafe URLs, and completes a signed media path to a whole `url`. */
export function withSafeAddress(answer: unknown, requestPath: string, apiOrigin: string): unknown {
  const form = answerForms.find(({ requests }) => requests.test(requestPath))
  if (form) {
    const trouble = form.trouble?.(answer, apiOrigin)
    if (trouble) throw new Failure(trouble)
    return answer
  }
  if (!isRecord(answer)) return answer
  const { path, url } = answer
  const ownMedia = typeof path === 'string' && path.startsWith('/media/')
  const safe = ownMedia ? signedMediaPath.test(path) : !url || isMediaAddress(url)
  if (!safe) throw new Failure('下载地址无效')
  return ownMedia ? { ...answer, url: apiOrigin + path } : answer
}
