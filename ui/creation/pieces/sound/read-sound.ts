import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'

/** A sound as its bytes, or as an address that the page may load by itself: the cloud's it may not. */
export async function readSound(address: string): Promise<Blob | string> {
  if (address.startsWith('blob:')) return cloudApi.localPreviewBlob(address)
  // Copies on this machine come from the page's own origin.
  const isOutside = /^https?:/.test(address) && new URL(address).origin !== location.origin
  if (!isOutside || !isDesktopShell()) return address
  const { bytes, mime } = await getDesktopBridge().readAudio({ url: address })
  return new Blob([new Uint8Array(bytes)], { type: mime })
}
