import { useEffect, useState } from 'react'
import { useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { readSound } from './read-sound.ts'
import { createVoiceSample } from './voice-sample.ts'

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
