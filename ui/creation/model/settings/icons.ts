import type * as icons from 'lucide-react'
import type { DefaultSettingKey } from '#common/creation/default-settings.ts'

/** The drawing of each default setting, by its name in the icon set. */
export const defaultSettingIcons = {
  packaging: 'LayoutTemplate',
  cover: 'Image',
  grade: 'Palette',
  captions: 'Captions',
  style: 'Sparkles',
  pip: 'PictureInPicture2',
  music: 'Music',
  sound: 'Volume2',
} as const satisfies Record<DefaultSettingKey, keyof typeof icons>
