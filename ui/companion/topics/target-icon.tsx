/*
 * Draws the icon of a creation target at a given pixel size; known targets must have an entry, and
 * other strings fall back to the pencil.
 */
import { Clapperboard, Columns2, type LucideIcon, NotebookText, Pencil, Store, User } from 'lucide-react'
import type { CreationTargetId } from '#common/companion/targets.ts'

const icons: Partial<Record<string, LucideIcon>> & Record<CreationTargetId, LucideIcon> = {
  wechat: NotebookText,
  xiaohongshu: Columns2,
  digital: User,
  creative: Clapperboard,
  store: Store,
  copy: Pencil,
}

export function TargetIcon({ type, size = 20 }: { type: string; size?: number }) {
  const Icon = icons[type] ?? Pencil
  return <Icon className="icon" style={{ width: size, height: size }} aria-hidden="true" />
}
