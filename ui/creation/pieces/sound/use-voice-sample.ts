import { useEffect, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { createVoiceSample } from './voice-sample.ts'

/** A sound that the page can play: its URL, or its bytes where the page may not load the URL (the cloud's). */
export async function readSound(address: string): Promise<Blob | string> {
  if (address.startsWith('blob:')) return cloudApi.localPreviewBlob(address)
  // Local copies are served from the page's own origin.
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
 * Plays samples of a list of voices, one at a time. Starting a sample pauses all other players; it stops when another
 * player starts or on unmount.
 */
export function useVoiceSample(failed?: string) {
  const [sample] = useState(() =>
    createVoiceSample({ media: cloudApi.media, read: readSound, open: openAudio }, failed),
  )
  useEffect(() => sample.stop, [sample])
  return { ...useStore(sample.store), toggle: sample.toggle, stop: sample.stop }
}
