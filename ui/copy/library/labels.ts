import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import { outsideHosts } from '#common/product.ts'

const platforms = new Map([
  ['wendor_desktop', 'Wendor桌面文案库'],
  ['wendor_miniprogram', 'Wendor文案库'],
  ['douyin', '抖音'],
  ['xiaohongshu', '小红书'],
  ['kuaishou', '快手'],
  ['wechat_channels', '微信视频号'],
])

const sourcePlatformLabel = (platform: string) => platforms.get(platform) ?? '其他来源'

/** Pages that list many copies: their URL names no single work. */
const collectionPages = [
  { host: outsideHosts.wechatMiniPrograms, ending: '/page-frame.html' },
  { host: outsideHosts.wendor, ending: '/desktop/index.html' },
]

export function sourceLinkLabel(address = ''): { label: string; note?: string } {
  const url = URL.parse(address)
  const isEntrance = collectionPages.some(({ host, ending }) => url?.hostname === host && url.pathname.endsWith(ending))
  return isEntrance ? { label: '采集入口', note: '来源未提供单条原作链接' } : { label: '来源链接' }
}

export function formatUnixTime(seconds: number | null | undefined): string {
  const time = new Date((seconds ?? Number.NaN) * 1000)
  return Number.isNaN(time.getTime()) ? '—' : time.toLocaleString('zh-CN', { hourCycle: 'h23' })
}

export const titleOf = ({ title }: Pick<LibraryItem, 'title'>) => title || '未命名文案'

/** Industry, platform and author on one line. */
export function originOf(item: LibraryItem, industries: readonly LibraryIndustry[]): string {
  const industry = industries.find(({ id }) => id === item.industry_id)?.name ?? item.industry_id
  return [industry, sourcePlatformLabel(item.platform), item.author].filter(Boolean).join(' · ')
}

/** The spoken text of a copy: the edited version where there is one. */
export const scriptOf = ({ clean_script, transcript }: LibraryItem) =>
  clean_script?.trim() ? clean_script : (transcript ?? '')

export const isUsable = (item: LibraryItem) => item.can_reference === true && scriptOf(item).trim() !== ''

/** "01" for the first. */
export const rankOf = (index: number) => String(index + 1).padStart(2, '0')

export const UNCOUNTED = '未采集'

const digits = new Intl.NumberFormat('zh-CN')
export const formatCount = (count: number | null | undefined, otherwise: string) =>
  typeof count === 'number' ? digits.format(count) : otherwise

export const likesLabel = (item: Pick<LibraryItem, 'likes_label' | 'metrics'>) =>
  item.likes_label || formatCount(item.metrics?.likes, UNCOUNTED)

/** Formats the likes of a found video. */
export function formatLikes(count: number | null): string {
  if (count === null) return UNCOUNTED
  if (count >= 10_000) return `${(count / 10_000).toFixed(2)}w`
  return count >= 1000 ? `${(count / 1000).toFixed(2)}k` : String(count)
}

/** Parses a label of likes into a number; -1 when it can't be read. */
function parseLikesLabel(label: string): number {
  const [, count, thousands, tenThousands] = /^(\d+(?:\.\d+)?)(?:([kK千])|([wW万]))?$/.exec(label) ?? []
  if (count === undefined) return -1
  return Number(count) * (thousands ? 1000 : tenThousands ? 10_000 : 1)
}

export type Liked = { likes: string; likesCount?: number | null; publishedAt?: number | null }

/** Sorts by likes, the highest first. Equals keep their order, but among those without likes the newest comes first. */
export function sortByLikes<Entry extends Liked>(entries: readonly Entry[]): Entry[] {
  const likesOf = ({ likesCount, likes }: Liked) => likesCount ?? parseLikesLabel(likes)
  const timeOf = (entry: Liked) => (likesOf(entry) === 0 ? (entry.publishedAt ?? -1) : 0)
  return entries.toSorted((a, b) => likesOf(b) - likesOf(a) || timeOf(b) - timeOf(a))
}
