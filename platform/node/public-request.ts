import { lookup } from 'node:dns/promises'
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { isIP, type LookupFunction } from 'node:net'

/** Fetches from public addresses only, so that a link to a picture or page can't reach into the user's own network. */

const octet = '(25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)'
const fourOctets = new RegExp(`^${octet}\\.${octet}\\.${octet}\\.${octet}$`)

/** Whether a text is an IP address outside private and reserved networks. */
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

/** `text`: no URL; `form`: not plain HTTPS; `private`: an IP address that isn't public. */
type AddressFault = 'text' | 'form' | 'private'

/**
 * Parses a URL that must be HTTPS on the usual port, without credentials or a private IP address; otherwise returns its
 * fault. Host names are resolved and checked when the connection is made.
 */
export function publicUrlOf(value: unknown): URL | AddressFault {
  if (typeof value !== 'string' || !URL.canParse(value)) return 'text'
  const url = new URL(value)
  if (url.protocol !== 'https:' || url.username || url.password || url.port) return 'form'
  return isIpLiteral(url) && !publicAddress(hostOf(url)) ? 'private' : url
}

/** The host without the brackets of an IPv6 address. */
const hostOf = (url: URL) => url.hostname.replace(/^\[|\]$/g, '')

/** Whether the host is an IP address. The URL parser has already normalised odd spellings of IPv4 addresses. */
const isIpLiteral = (url: URL) => url.hostname.startsWith('[') || fourOctets.test(url.hostname)

/** DNS and HTTPS, which tests replace. */
export type PublicNetwork = {
  /** All IP addresses of a host name. */
  resolve(host: string): Promise<string[]>
  request: typeof httpsRequest
}

const systemNetwork: PublicNetwork = {
  resolve: async host => (await lookup(host, { all: true })).map(({ address }) => address),
  request: httpsRequest,
}

/** `redirects`: too many, or one without a location; `silent`: the server sent nothing for too long. */
type PublicRefusal = AddressFault | 'redirects' | 'silent'

type PublicGetOptions = {
  headers?: Record<string, string>
  /** The timeout of an idle connection, from the DNS look-up on. */
  silenceMs: number
  mostRedirects: number
  /** The message for each refusal. */
  refusals: Readonly<Record<PublicRefusal, string>>
  signal?: AbortSignal
}

type PublicAnswer = {
  /** The final URL after all redirects. */
  url: string
  status: number
  headers: IncomingHttpHeaders
  /** Reads the body. Stops and returns null as soon as it has more than `most` bytes. */
  read(most: number): Promise<Buffer | null>
  /** Closes the connection without reading the body. */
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
        // Leaving the loop closes the connection.
        if (size > most) return null
        parts.push(part)
      }
      return Buffer.concat(parts)
    },
    drop: () => void message.destroy(),
  }
}

/** A host's addresses; empty when there are none or any of them isn't public. */
async function publicAddressesOf(host: string, network: PublicNetwork): Promise<string[]> {
  const addresses = await network.resolve(host)
  return addresses.every(publicAddress) ? addresses : []
}

/** Whether a URL may be fetched: HTTPS on the usual port, to a host whose addresses are all public. */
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
 * Fetches a public HTTPS URL, safe from SSRF: every redirect is checked, and the connection goes to the very IP
 * addresses that were checked, so DNS rebinding leads nowhere.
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
      // No agent: it could reuse a connection that was opened without this check.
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
