/** The product's video player. It isn't exported with the other parts, so that only screens with videos load it. */
export { clockText, createPlaybackMemory, releaseVideoElement, releaseWhenGone, takeTurn } from './playback.ts'
export { MediaStage, VideoPlayer, type VideoPlayerProps } from './video-player.tsx'
