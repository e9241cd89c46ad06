export { ReferenceVideoInput } from './reference-video-input.tsx'
export { ReferenceVideoPlayer } from './reference-video-player.tsx'
