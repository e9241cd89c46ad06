import { lookup } from 'node:dns/promises'
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { isIP, type LookupFunction } from 'node:net'

/**
 * Which addresses on the network count as public. Pictures and pages of strangers are fetched from these only, so that
 * a link can't reach into the user's own network.
 */

const octet = '(25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)'
const fourOctets = new RegExp(`^${octet}\\.${octet}\\.${octet}\\.${octet}$`)

/** Whether an IP address lies outside private and reserved networks. Anything else, names included, does not. */
export function publicAddress(ip: string): boolean {
  const octets = fourOctets.exec(ip)
  if (!octets) return /^2[0-9a-f]{3}:/i.test(ip) && URL.canParse(`https://[${ip}]/`)
  const [first = 0, second = 0] = octets.slice(1).map(Number)
  if (first === 0 || first === 10 || first === 127 || first >= 224) return false
  if (first === 169) return second !== 254
  if (first === 172) return second < 16 || second > 31
  if (first === 192) return second !== 168
  return first !== 100 || second < 64 || second > 127
}

/** `text`: not an address at all; `form`: not plain HTTPS; `private`: an IP address that isn't public. */
export type AddressFault = 'text' | 'form' | 'private'

/**
 * The parsed address when it is HTTPS on its usual port, without credentials, and names no private IP address; else
 * what is wrong with it. What a host's name resolves to is checked where the connection is made.
 */
export function publicUrlOf(value: unknown): URL | AddressFault {
  if (typeof value !== 'string' || !URL.canParse(value)) return 'text'
  const url = new URL(value)
  if (url.protocol !== 'https:' || url.username || url.password || url.port) return 'form'
  return isIpLiteral(url) && !publicAddress(hostOf(url)) ? 'private' : url
}

/** The host as resolvers and `publicAddress` want it: an IPv6 address without its brackets. */
export const hostOf = (url: URL) => url.hostname.replace(/^\[|\]$/g, '')

/** An address's parser has already turned every odd spelling of an IPv4 address into four octets. */
export const isIpLiteral = (url: URL) => url.hostname.startsWith('[') || fourOctets.test(url.hostname)

/** What a test replaces: how names are resolved, and how a request is sent. */
export type PublicNetwork = {
  /** Every IP address of a name. */
  resolve(host: string): Promise<string[]>
  request: typeof httpsRequest
}

const systemNetwork: PublicNetwork = {
  resolve: async host => (await lookup(host, { all: true })).map(({ address }) => address),
  request: httpsRequest,
}

/** `redirects`: too many, or one that leads nowhere; `silent`: the other side sent nothing for too long. */
type PublicRefusal = AddressFault | 'redirects' | 'silent'

type PublicGetOptions = {
  headers?: Record<string, string>
  /** How long the connection may be silent, from the look-up of its name on. */
  silenceMs: number
  mostRedirects: number
  /** The sentence of each refusal. */
  refusals: Readonly<Record<PublicRefusal, string>>
  signal?: AbortSignal
}

type PublicAnswer = {
  /** Where the answer came from, after all redirects. */
  url: string
  status: number
  headers: IncomingHttpHeaders
  /** The whole body, or null as soon as more than `most` bytes have come: the rest isn't fetched. */
  read(most: number): Promise<Buffer | null>
  /** Ends the request without its body. */
  drop(): void
}

const REDIRECTS = new Set([301, 302, 303, 307, 308])

function answerOf(url: URL, message: IncomingMessage): PublicAnswer {
  return {
    url: url.href,
    status: message.statusCode ?? 0,
    headers: message.headers,
    async read(most) {
      const parts: Buffer[] = []
      let size = 0
      for await (const part of message) {
        size += part.length
        // Leaving the loop ends the connection.
        if (size > most) return null
        parts.push(part)
      }
      return Buffer.concat(parts)
    },
    drop: () => void message.destroy(),
  }
}

/** The checked addresses of a name; empty when there are none or any of them isn't public. */
async function publicAddressesOf(host: string, network: PublicNetwork): Promise<string[]> {
  const addresses = await network.resolve(host)
  return addresses.every(publicAddress) ? addresses : []
}

/** Whether a page may be asked for this address at all: plain HTTPS to a host whose every address is public. */
export async function isPublicUrl(value: unknown, network: PublicNetwork = systemNetwork): Promise<boolean> {
  const url = publicUrlOf(value)
  if (typeof url === 'string') return false
  if (isIpLiteral(url)) return true
  return publicAddressesOf(hostOf(url), network).then(
    addresses => addresses.length > 0,
    () => false,
  )
}

/**
 * Fetches what lies at a public HTTPS address. Each hop is checked anew, and the connection goes to the very addresses
 * that were checked: a name that answers differently a moment later leads nowhere.
 */
export async function publicGet(
  address: string,
  options: PublicGetOptions,
  network: PublicNetwork = systemNetwork,
): Promise<PublicAnswer> {
  const { headers, silenceMs, mostRedirects, refusals, signal } = options
  const refusal = (cause: PublicRefusal) => new Error(refusals[cause])

  const onlyPublic: LookupFunction = (host, { all }, callback) => {
    publicAddressesOf(host, network)
      .then(addresses => {
        const found = addresses.map(address => ({ address, family: isIP(address) }))
        const [first] = found
        if (!first) throw refusal('private')
        if (all) callback(null, found)
        else callback(null, first.address, first.family)
      })
      .catch(error => callback(error, ''))
  }

  const ask = (url: URL) =>
    new Promise<IncomingMessage>((resolve, reject) => {
      // An agent would lend a connection that somebody else opened without this check.
      const sent = network.request(url, { agent: false, headers, timeout: silenceMs, lookup: onlyPublic, signal })
      let answer: IncomingMessage | undefined
      sent.on('timeout', () => (answer ?? sent).destroy(refusal('silent')))
      sent.on('response', message => {
        answer = message
        resolve(message)
      })
      sent.on('error', reject)
      sent.end()
    })

  let next: string = address
  for (let followed = 0; ; followed++) {
    const url = publicUrlOf(next)
    if (typeof url === 'string') throw refusal(url)
    const message = await ask(url)
    if (!REDIRECTS.has(message.statusCode ?? 0)) return answerOf(url, message)
    message.destroy()
    const { location } = message.headers
    if (followed === mostRedirects || !location) throw refusal('redirects')
    next = URL.canParse(location, url.href) ? new URL(location, url).href : location
  }
}
