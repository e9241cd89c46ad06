/*
 * Shows the value of a default setting as a picture, and falls back to the icon of its category
 * when there is no picture address. The icon comes from a table keyed by category, and the
 * caller's children are drawn beside it.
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
import type { ReactNode } from 'react'
import type { DefaultSettingKey } from '#common/creation/default-settings.ts'
import { LazyPicture } from '#ui/kit/parts/index.ts'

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

type Props = { category: DefaultSettingKey; src?: string; alt: string; children?: ReactNode }

/** The picture of a value, or the setting's icon and the children as a placeholder. */
export function SettingPicture({ category, src, alt, children }: Props) {
  const Icon = defaultSettingIcons[category]
  // An empty src counts as none, so '' leads to the placeholder just as undefined does.
  if (src) return <LazyPicture src={src} alt={alt} />
  return (
    <span className="picture instead">
      <Icon className="icon" aria-hidden="true" />
      {children}
    </span>
  )
}
