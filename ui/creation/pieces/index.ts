/** What the screens of the creation steps share. */

export { useWorkScope } from '../workspace/use-work-scope.ts'
export * from './artifact/artifact-preview-player.tsx'
export { AssetDeleteDialog } from './assets/asset-delete-dialog.tsx'
export { AvatarCard } from './assets/avatar-card.tsx'
export { AvatarPreviewDialog } from './assets/avatar-preview-dialog.tsx'
export { removeAssetReferences, switchAvatar } from './assets/avatar-state.ts'
export { AvatarThumbnail } from './assets/avatar-thumbnail.tsx'
export { AvatarVideoPicker } from './assets/avatar-video-picker.tsx'
export { PhotoAvatarDialog } from './assets/photo-avatar-dialog.tsx'
export { shownAsset } from './assets/shown-asset.ts'
export { VideoAvatarDialog } from './assets/video-avatar-dialog.tsx'
export * from './layout/controls.tsx'
export { FinishWithOriginalDialog } from './layout/finish-with-original-dialog.tsx'
export { CreationHeading, WorkflowPage, WorkflowPageHeader } from './layout/page.tsx'
export { DropPlace } from './pictures/drop-place.tsx'
export { normalizeAvatarPhoto } from './pictures/normalize-photo.ts'
export { PhotoAvatarImage } from './pictures/photo-avatar-image.tsx'
export { photoMaxBytes } from './pictures/photo-limits.ts'
export { PicturePicker } from './pictures/picture-picker.tsx'
export {
  parseShareLink,
  probeVideoPreview,
  ReferenceVideoInput,
  ReferenceVideoPlayer,
} from './reference-video/index.ts'
export { SourceAudioPreview, VoiceReferencePlayer } from './sound/previews.tsx'
export { useVoiceSample } from './sound/use-voice-sample.ts'
export { WaveformPlayer } from './sound/waveform-player.tsx'
