/*
 * Gathers the preview markup of every theme into one numbered catalogue and looks themes up by
 * number. The list is mapped once, when the module loads: a row's position becomes its id, and its
 * markup is wrapped into a complete page. The dialogs draw their cards from the catalogue and use
 * the lookup to name a theme.
 */
import { themeId } from '#common/articles/themes/palettes.ts'
import { previewPage } from './page.ts'
import { gilded, mural, starry, woodblock } from './pages/festive.ts'
import { aurora, glass, wave } from './pages/glass.ts'
import { bamboo, blade, forest, standard } from './pages/green.ts'
import { history, ink, plain } from './pages/paper.ts'
import { cyber, edge } from './pages/sharp.ts'
import { glow, goodnight, goods } from './pages/warm.ts'
import { smart, tutorial } from './pages/working.ts'

export type ThemeCatalogueEntry = {
  /** The theme's number, equal to its index in the list. */
  id: number
  name: string
  description: string
  mark: string
  color: string
  /** A complete HTML page that shows the theme's character, not a rendered article. */
  preview: string
}

/**
 * The order is the numbering: 锋芒 is 0, 默认绿 is 5 and 极简排版 is 20. Articles refer to a theme by this
 * number, so a row inserted in the middle would give articles with a later number another theme;
 * new rows belong at the end. All five parts are strings, so the compiler doesn't notice two that
 * are swapped.
 */
const entries: [name: string, mark: string, color: string, description: string, preview: string][] = [
  ['锋芒', '✦', '#111', '红色冲击 + 五重三角裁切 + 粗边框，视觉张力强', edge],
  ['墨韵', '墨', '#a1a1aa', '中式极简留白，大字标题，墨线分割', ink],
  ['浪潮', '浪', '#64748b', '紫色卡片 + 边框层次，现代科技感', wave],
  ['赛博', '⌁', '#22d3ee', '暗色背景 + 荧光青色边框，极客科技风', cyber],
  ['暖光', '✿', '#b45309', '奶油暖色 + 圆点装饰，温馨文艺感', glow],
  ['默认绿', '●', '#1a1a1a', '微信绿主题，简洁干净少装饰', standard],
  ['鎏金', '◆', '#c8a048', '米白金奢华，金色边框与装饰，高端品牌感', gilded],
  ['琉璃', '◇', '#5b5b7a', '毛玻璃卡片 + 紫色渐变边框，现代果味设计', glass],
  ['敦煌', '◇', '#5a2010', '国潮壁画风，土红+石青配色，菱形几何装饰', mural],
  ['极光', '~', '#4a5a6a', '绿紫渐变梦幻风，弥散柔光，梦幻感', aurora],
  ['森系', '♧', '#8a9a70', '大地自然色 + 叶片装饰，清新治愈感', forest],
  ['浮世绘', '〓', '#c23b2a', '藏蓝+朱红日式版画风，海浪纹装饰', woodblock],
  ['星辰', '★', '#b89340', '白底星轨 + 铜金点缀，星空星座感', starry],
  ['种草', '♦', '#2d1a10', '暖橙+金棕配色，产品卡+价格+评价，适合电商带货', goods],
  ['干货', '⊞', '#4a5568', '深蓝+青灰配色，Step方块+代码块，适合教程/清单类', tutorial],
  ['Morvia青锋', '⚔', '#374151', '翠绿主色+浅绿重叠条+暖橙细线，精致锋利，适合产品故事/创业/个人IP', blade],
  ['温言', '♡', '#c4a890', '暖杏+浅棕配色，引号情绪框+竖线转折+晚安卡，适合情感/鸡汤', goodnight],
  ['Morvia竹韵', '♣', '#2adb5c', '竹韵青锋绿 + 光束SVG编号 + 横向导航卡，清新科技感', bamboo],
  ['史鉴', '史', '#99948C', '青铜绿 + 陈纸色，古籍卷轴气质，适合历史/人文/深度内容', history],
  ['智能排版', '✨', '#8b5cf6', 'AI根据选题自动生成配色与排版风格，始终兼容微信', smart],
  ['极简排版', '▢', '#111', '纯内容写作+系统排版，模型专注内容质量', plain],
]

/** The 21 themes of the gallery. */
export const themeCatalogue: readonly ThemeCatalogueEntry[] = entries.map(
  ([name, mark, color, description, body], id) => ({
    id,
    name,
    mark,
    color,
    description,
    preview: previewPage(body),
  }),
)

/** The theme with this number; an unknown number falls back to the default theme. */
export const themeEntry = (theme: number | undefined): ThemeCatalogueEntry => {
  const entry = themeCatalogue[themeId(theme)]
  // Reached when themeId gives a number without a row, such as 21 with the present list. The
  // message names the number that was asked for, not the one themeId returned.
  if (!entry) throw new Error(`No theme ${theme}`)
  return entry
}
