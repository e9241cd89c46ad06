import type { LibraryItem } from '#common/cloud/answers/discovery.ts'

export const UNCOUNTED = '未采集'

const digits = new Intl.NumberFormat('zh-CN')
export const formatCount = (count: number | null | undefined, otherwise: string) =>
  typeof count === 'number' ? digits.format(count) : otherwise

export const likesLabel = (item: Pick<LibraryItem, 'likes_label' | 'metrics'>) =>
  item.likes_label || formatCount(item.metrics?.likes, UNCOUNTED)

/** The likes of a found video. */
export function formatLikes(count: number | null): string {
  if (count === null) return UNCOUNTED
  if (count >= 10_000) return `${(count / 10_000).toFixed(2)}w`
  return count >= 1000 ? `${(count / 1000).toFixed(2)}k` : String(count)
}

/** What a label counts; -1 where it can't be read. */
export function parseLikesLabel(label: string): number {
  const [, count, thousands, tenThousands] = /^(\d+(?:\.\d+)?)(?:([kK千])|([wW万]))?$/.exec(label) ?? []
  if (count === undefined) return -1
  return Number(count) * (thousands ? 1000 : tenThousands ? 10_000 : 1)
}

export type Liked = { likes: string; likesCount?: number | null; publishedAt?: number | null }

/** The most liked first. Equals keep their order, but of those that nobody has liked yet the newest leads. */
export function sortByLikes<Entry extends Liked>(entries: readonly Entry[]): Entry[] {
  const likesOf = ({ likesCount, likes }: Liked) => likesCount ?? parseLikesLabel(likes)
  const timeOf = (entry: Liked) => (likesOf(entry) === 0 ? (entry.publishedAt ?? -1) : 0)
  return entries.toSorted((a, b) => likesOf(b) - likesOf(a) || timeOf(b) - timeOf(a))
}
