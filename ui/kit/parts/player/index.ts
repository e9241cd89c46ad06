/** The product's one video player. Not among the other parts, so that it loads with the screens that show it. */
export { clockText, createPlaybackMemory, releaseVideoElement, releaseWhenGone, takeTurn } from './playback.ts'
export { MediaStage, VideoPlayer, type VideoPlayerProps } from './video-player.tsx'
