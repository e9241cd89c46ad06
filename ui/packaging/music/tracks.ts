import { type BuiltinMusic, builtinMusic } from '#common/creation/music.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { byFileName } from '#ui/kit/shipped-files.ts'

export type BuiltinMusicTrack = BuiltinMusic & { src: string }

/** Includes the licence note, so that it is shipped with the files. */
const addresses = byFileName(
  import.meta.glob('../../../common/assets/music/*.{mp3,txt}', { eager: true, query: '?url', import: 'default' }),
)

export const BUILTIN_MUSIC_TRACKS: readonly BuiltinMusicTrack[] = builtinMusic.map(track => ({
  ...track,
  src: addresses[`${track.id}.mp3`] ?? '',
}))

/** The bytes of a track's shipped file. */
export async function loadTrack({ src }: BuiltinMusicTrack): Promise<ArrayBuffer> {
  const bytes = await fetch(src)
    .then(answer => (answer.ok ? answer.arrayBuffer() : null))
    .catch(() => null)
  if (!bytes) throw new Error('内置音乐加载失败，请重试')
  return bytes
}

const chinese = onFirstUse(() => new Intl.Collator('zh-CN'))

/** Sorts music: numbered names first, by their number, then the others alphabetically in Chinese. */
export function musicOrder(one: { name: string }, other: { name: string }): number {
  const first = Number.parseInt(one.name, 10)
  const second = Number.parseInt(other.name, 10)
  if (Number.isNaN(first)) return Number.isNaN(second) ? chinese().compare(one.name, other.name) : 1
  return Number.isNaN(second) ? -1 : first - second
}
