/*
 * Builds names such as 茶_封面_20261014_090503.png from a title, a kind and a creation time, which is
 * written in local time.
 */
import type { ArtifactKind, WorkflowArtifact } from '../workflow/state.ts'

const UNNAMED = 'Morvia作品'

const endings: Record<ArtifactKind, string> = {
  audio: '配音.wav',
  avatar: '视频原片.mp4',
  source: '视频原片.mp4',
  video: '剪辑成片.mp4',
  cover: '封面.png',
  outfit: '人物图片.png',
}

const two = (value: number) => String(value).padStart(2, '0')
const dateText = (time: Date) => `${time.getFullYear()}${two(time.getMonth() + 1)}${two(time.getDate())}`
const clockText = (time: Date) => `${two(time.getHours())}${two(time.getMinutes())}${two(time.getSeconds())}`

/** A title that every file system takes. */
function fileTitle(title: string): string {
  const safe = title
    .normalize('NFC')
    .replace(/[<>:"/\\|?*\0-\x1f\x7f]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/^[ .-]+|[ .-]+$/g, '')
  // Cuts by code points, so an emoji in the 60th place stays whole; a title like "..-" is trimmed
  // to nothing and gets the fallback.
  return Array.from(safe).slice(0, 60).join('') || UNNAMED
}

/** How a downloaded result is called: its work, what it is, and when it was made. */
export function downloadFileName(
  { kind, createdAt }: Pick<WorkflowArtifact, 'kind' | 'createdAt'>,
  title: string,
  now = new Date(),
): string {
  const made = new Date(createdAt)
  // Without this, an unparsable `createdAt` would put NaN into the name.
  const time = Number.isNaN(made.getTime()) ? now : made
  const [label, extension] = endings[kind].split('.')
  return `${fileTitle(title)}_${label}_${dateText(time)}_${clockText(time)}.${extension}`
}
