/*
 * Small parts shared by the library's views: a notice, the metrics of a copy, its favourite button
 * and a picture for an industry. They hold no state; the favourite button reads and changes that
 * of the browser object passed to it.
 */
import { BookUser, Star } from 'lucide-react'
import { createElement } from 'react'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { type IndustryName, industryScene } from '#ui/kit/drawings/index.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { Button } from '#ui/kit/parts/index.ts'
import './library.css'
import { formatCount, likesLabel } from './labels.ts'
import type { Browser } from './queries.ts'

/** Tells that the saved context about the user's business is used for writing. */
export const ContextNotice = ({ disabled }: { disabled: boolean }) => (
  <p className="context-notice">
    <BookUser className="icon" />
    创作默认参考已保存的上下文
    <Button variant="link" size="sm" disabled={disabled} onClick={() => navigate({ to: '/my-context', search: {} })}>
      编辑上下文
    </Button>
  </p>
)

const counted = [
  ['评论', 'comments'],
  ['分享', 'shares'],
  ['收藏', 'favorites'],
  ['播放', 'views'],
] as const

/**
 * Likes go through `likesLabel`, which prefers a ready-made label and has its own words for a
 * missing count. The other metrics show a dash when there is no number; a 0 is shown as 0.
 */
export const LibraryMetrics = ({ item }: { item: LibraryItem }) => (
  <dl className="library-metrics">
    {[['点赞', likesLabel(item)], ...counted.map(([name, of]) => [name, formatCount(item.metrics?.[of], '—')])].map(
      ([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ),
    )}
  </dl>
)

/**
 * `saving` holds one id for the whole browser, as `toggleFavorite` accepts one change at a time.
 * The button of that copy shows the progress and the others are disabled until it ends.
 */
export function FavoriteButton({ item, browser: { saving, toggleFavorite } }: { item: LibraryItem; browser: Browser }) {
  const isSaving = saving === item.id
  return (
    <Button
      variant="ghost"
      size="sm"
      className="favorite"
      aria-pressed={item.favorite}
      busy={isSaving}
      disabled={saving !== undefined && !isSaving}
      onClick={() => toggleFavorite(item)}
    >
      <Star className="icon" />
      {isSaving ? '保存中...' : item.favorite ? '取消收藏' : '收藏'}
    </Button>
  )
}

/** The cloud names the industries; a word in the name decides on the drawing. */
const scenes: readonly [words: RegExp, scene: IndustryName][] = [
  [/烘焙|茶|咖啡/, '茶饮咖啡烘焙'],
  [/餐|美食/, '餐饮'],
  [/宠物/, '宠物'],
  [/美[业容发甲妆]/, '美业'],
  [/家装|装修|家居/, '家装设计'],
  [/健身|运动/, '健身运动'],
  [/车/, '汽车服务'],
  [/房/, '房产中介'],
  [/零售|生鲜/, '社区零售生鲜'],
  [/酒店|民宿/, '酒店民宿'],
  [/律/, '律师'],
  [/工厂|五金/, '五金工厂'],
  [/保险/, '保险经纪人'],
  [/舞/, '舞蹈培训'],
  [/教育|培训/, '教育培训'],
  [/口腔/, '口腔诊所'],
  [/花/, '花店'],
]

/**
 * The first match wins, so the order of `scenes` matters: 舞蹈培训 meets 舞 before the later rule for
 * 培训. A name without a match gets the general scene.
 */
export const IndustryPicture = ({ name }: { name: string }) =>
  createElement(industryScene(scenes.find(([words]) => words.test(name))?.[1] ?? '十大行业'), {
    className: 'industry-picture',
    whole: true,
  })
