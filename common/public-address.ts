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
