/*
 * Maps each default setting to the icon component that represents it, so that a screen can look
 * the icon up by the setting's key.
 */
import {
  Captions,
  Image,
  LayoutTemplate,
  type LucideIcon,
  Music,
  Palette,
  PictureInPicture2,
  Sparkles,
  Volume2,
} from 'lucide-react'
import type { DefaultSettingKey } from '#common/creation/default-settings.ts'

/**
 * The Record type demands an icon for every key: a new setting doesn't compile without one.
 */
export const defaultSettingIcons: Readonly<Record<DefaultSettingKey, LucideIcon>> = {
  packaging: LayoutTemplate,
  cover: Image,
  grade: Palette,
  captions: Captions,
  style: Sparkles,
  pip: PictureInPicture2,
  music: Music,
  sound: Volume2,
}
