import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useFreshUrl } from '../../media/use-fresh-url.ts'
import type { ReferenceVideo } from '../../model/form/form.ts'

/** Plays a reference video, of which the form holds an address. */
export function ReferenceVideoPlayer({ video, label }: { video: ReferenceVideo; label: string }) {
  const { url, renew } = useFreshUrl(video)
  return <VideoPlayer key={video.id} label={label} src={url} poster={video.poster} recover={renew} />
}
