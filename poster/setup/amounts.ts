/*
 * Turns the scene, the product mode and the draft into a label that states how many pictures would
 * be made and whether they are called pictures or posters.
 */
import type { ProductMode } from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type { Draft } from '../state/scenes.ts'

/** How many pictures the form would order. */
function countItems(scene: PosterScene, mode: ProductMode, { count, angles, modules }: Draft): number {
  // A missing list counts as 0, so a bundle without angles and screens still gives 1.
  const [views, screens] = [angles?.length ?? 0, modules?.length ?? 0]
  if (scene === 'product' && mode === 'angles') return views
  if (scene === 'product' && mode === 'detail') return screens
  if (scene === 'product' && mode === 'bundle') return 1 + views + screens
  return Number(count || 1)
}

export const generateLabel = (scene: PosterScene, mode: ProductMode, draft: Draft): string =>
  `生成 ${countItems(scene, mode, draft)} 张${scene === 'product' ? '图片' : '海报'}`
