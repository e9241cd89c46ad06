import { type CloudErrorEnvelope, isCloudError, type MediaTicket } from '#common/cloud/exchange.ts'
import { type DownloadHosts, downloadURL } from '../policy.ts'

/** Asks the cloud for an asset's media ticket. */
export type MediaSource = (assetId: string) => Promise<MediaTicket | CloudErrorEnvelope>

type TicketRules = {
  media: MediaSource
  allowedHosts: DownloadHosts
  check(): void
  kinds: readonly string[]
  unavailable: string
  mismatch: string
}

/** A fresh ticket, when it names the wanted asset, one of `kinds` and an address that may be fetched. */
export async function requestTicket(assetId: string, rules: TicketRules): Promise<MediaTicket> {
  const ticket = await rules.media(assetId)
  rules.check()
  if (isCloudError(ticket)) throw new Error(ticket.cloudError.message || rules.unavailable)
  const { asset, url } = ticket
  if (asset?.id !== assetId || !rules.kinds.includes(asset.kind)) throw new Error(rules.mismatch)
  return { asset, url: downloadURL(url, rules.allowedHosts) }
}

/** Whether an answer says that it carries one of `types`, or doesn't say what it carries. */
export function carries(response: Response, types: readonly string[]): boolean {
  const type = (response.headers.get('content-type') ?? '').replace(/;.*/, '').trim().toLowerCase()
  return type === 'application/octet-stream' || types.includes(type)
}
