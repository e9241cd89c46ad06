/** The people who appear in the videos: chosen, described, or authorised by a QR code. */

export { CommerceAvatarField } from './avatar/commerce-avatar-field.tsx'
export { PortraitLibraryDialog } from './library/portrait-library-dialog.tsx'
export { PlatformPortraitDialog, PlatformPortraitPicker, usePresetLook } from './platform-people/platform-portraits.tsx'
export { PortraitAuthorizationBanner } from './portrait-authorization-banner.tsx'
export type { PersonDescription, PortraitPhoto } from './rules.ts'
export { faceWarning } from './rules.ts'
