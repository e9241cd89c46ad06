/** The product's one video player. Not among the other parts, so that it loads with the screens that show it. */
export { clockText } from './clock-text.ts'
export { createPlaybackMemory } from './playback.ts'
export { releaseVideoElement, releaseWhenGone } from './release-video.ts'
export { takeTurn } from './turns.ts'
export { MediaStage, VideoPlayer, type VideoPlayerProps } from './video-player.tsx'
