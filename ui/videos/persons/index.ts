/** The people who appear in the videos: chosen, described, or authorised by a code to scan. */

export type {
  PlatformPortrait,
  PlatformPortraitLook,
  PortraitCatalog,
  PortraitPreset,
  PortraitStatus,
} from '#common/creation/persons.ts'
export { CommerceAvatarField, type CommerceAvatarFieldProps } from './avatar/commerce-avatar-field.tsx'
export { faceWarning } from './face-warning.ts'
export { PortraitLibraryDialog, type PortraitLibraryDialogProps } from './library/portrait-library-dialog.tsx'
export {
  PlatformPortraitDialog,
  type PlatformPortraitDialogProps,
} from './platform-people/platform-portrait-dialog.tsx'
export {
  PlatformPortraitPicker,
  type PlatformPortraitPickerProps,
} from './platform-people/platform-portrait-picker.tsx'
export {
  PortraitAuthorizationBanner,
  type PortraitAuthorizationBannerProps,
} from './portrait-authorization-banner.tsx'
export type { ChosenPreset, PersonDescription, PortraitPhoto } from './records.ts'
