export { ReferenceVideoInput, type ReferenceVideoInputProps } from './reference-video-input.tsx'
export { ReferenceVideoPlayer } from './reference-video-player.tsx'
export { parseShareLink } from './share-link.ts'
export { probeVideoPreview } from './video-files.ts'
