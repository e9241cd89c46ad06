/** The people who appear in the videos: chosen, described, or authorised by a code to scan. */

export { CommerceAvatarField } from './avatar/commerce-avatar-field.tsx'
export { faceWarning } from './face-warning.ts'
export { PortraitLibraryDialog } from './library/portrait-library-dialog.tsx'
export { PlatformPortraitDialog } from './platform-people/platform-portrait-dialog.tsx'
export { PlatformPortraitPicker } from './platform-people/platform-portrait-picker.tsx'
export { PortraitAuthorizationBanner } from './portrait-authorization-banner.tsx'
export type { PersonDescription, PortraitPhoto } from './records.ts'
export { usePresetLook } from './use-preset-look.ts'
