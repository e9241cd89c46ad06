import { useEffect, useState } from 'react'
import { isSound } from '#common/creation/media.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { takeTurn } from '#ui/kit/parts/player/playback.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { WaveformPlayer } from './waveform-player.tsx'

/** Plays a sound of the user's library. */
export function VoiceReferencePlayer({ id }: { id: string }) {
  const [found, setFound] = useState<{ id: string; url?: string }>()
  useEffect(() => {
    let current = true
    cloudApi.media(id).then(
      ({ url }) => current && setFound({ id, url }),
      () => current && setFound({ id }),
    )
    return () => {
      current = false
    }
  }, [id])
  return found?.id === id ? (
    <WaveformPlayer source={found.url} />
  ) : (
    <WaveformPlayer source={undefined} missing="loading" />
  )
}

/** What a creation takes its sound from: a sound itself, or the sound of a video. Its address may still be on its way. */
export function SourceAudioPreview({ source, kind }: { source: string | undefined; kind: string }) {
  if (isSound(kind)) return <WaveformPlayer source={source} missing="loading" />
  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for the user's own sounds
    <audio
      controls
      preload="metadata"
      src={source}
      aria-label="声音来源试听"
      onPlay={({ currentTarget }) => takeTurn(currentTarget)}
      onError={() => source && toast.error('声音来源暂时无法播放，请重新打开预览')}
    />
  )
}
