import { type CloudErrorEnvelope, isCloudError, type MediaTicket } from '#common/cloud/exchange.ts'
import { checkedBy, refusal } from '../cloud/account-caller.ts'
import { type DownloadHosts, downloadURL } from '../program/policy.ts'

/** Asks the cloud where an asset's bytes can be fetched. */
export type MediaSource = (assetId: string) => Promise<MediaTicket | CloudErrorEnvelope>

type TicketRules = {
  media: MediaSource
  allowedHosts: DownloadHosts
  /** Fails when the account has changed. */
  check(): void
  /** The kinds that the asset may be of; any, when absent. */
  kinds?: readonly string[]
  /** The sentence for a refusal that brings none. */
  unavailable: string
  /** The sentence for a ticket of another asset. */
  mismatch: string
}

/** Requests a fresh ticket and validates its asset and URL. */
export async function requestTicket(assetId: string, rules: TicketRules): Promise<MediaTicket> {
  const { media, allowedHosts, check, kinds, unavailable, mismatch } = rules
  const ticket = await checkedBy(check)(() => media(assetId))
  if (isCloudError(ticket)) throw refusal(unavailable)(ticket.cloudError)
  const { asset, url } = ticket
  if (asset?.id !== assetId || (kinds && !kinds.includes(asset.kind))) throw new Error(mismatch)
  return { asset, url: downloadURL(url, allowedHosts) }
}
