/** Background music: choosing it, listening to it, and the account's library. */
export { BgmCard } from './bgm-card.tsx'
export { BgmIllustration } from './bgm-illustration.tsx'
export { BgmSelector } from './bgm-selector.tsx'
export { MusicLibraryDialog, type MusicLibraryTab } from './library/dialog.tsx'
