import { useEffect, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { createVoiceSample } from './voice-sample.ts'

/** A sound as its bytes, or as an address that the page may load by itself: the cloud's it may not. */
export async function readSound(address: string): Promise<Blob | string> {
  if (address.startsWith('blob:')) return cloudApi.localPreviewBlob(address)
  // Copies on this machine come from the page's own origin.
  const isOutside = /^https?:/.test(address) && new URL(address).origin !== location.origin
  if (!isOutside || !isDesktopShell()) return address
  const { bytes, mime } = await getDesktopBridge().readAudio({ url: address })
  return new Blob([new Uint8Array(bytes)], { type: mime })
}

function openAudio(sound: Blob | string) {
  const address = typeof sound === 'string' ? sound : URL.createObjectURL(sound)
  const player = new Audio(address)
  return {
    player,
    release() {
      player.pause()
      player.removeAttribute('src')
      player.load()
      if (typeof sound !== 'string') URL.revokeObjectURL(address)
    },
  }
}

/**
 * The samples of a list of voices. Only the last one asked for plays, and it pauses whatever else is heard; it ends
 * when another player starts or the list goes away.
 */
export function useVoiceSample(failed?: string) {
  const [sample] = useState(() =>
    createVoiceSample({ media: cloudApi.media, read: readSound, open: openAudio }, failed),
  )
  useEffect(() => sample.stop, [sample])
  return { ...useStore(sample.store), toggle: sample.toggle, stop: sample.stop }
}
