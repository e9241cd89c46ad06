/** Text colours by family: light, plain and dark, then greys. */
export const RICH_TEXT_PALETTE = [
  ['浅绿色', '#BFEDD2'],
  ['浅黄色', '#FBEEB8'],
  ['浅红色', '#F8CAC6'],
  ['浅紫色', '#ECCAFA'],
  ['浅蓝色', '#C2E0F4'],
  ['绿色', '#2DC26B'],
  ['黄色', '#F1C40F'],
  ['红色', '#E03E2D'],
  ['紫色', '#B96AD9'],
  ['蓝色', '#3598DB'],
  ['深蓝绿色', '#169179'],
  ['橙色', '#E67E23'],
  ['深红色', '#BA372A'],
  ['深紫色', '#843FA1'],
  ['深蓝色', '#236FA1'],
  ['浅灰色', '#ECF0F1'],
  ['中灰色', '#CED4D9'],
  ['灰色', '#95A5A6'],
  ['深灰色', '#7E8C8D'],
  ['海军蓝', '#34495E'],
  ['黑色', '#000000'],
  ['白色', '#FFFFFF'],
].map(([label = '', color = '']) => ({ label, color }))

/**
 * The palette is written in upper case but hexOf yields lower case, so a strict comparison would
 * miss equal colours.
 */
export const isSameColor = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/**
 * Needs the leading # to match: #2dc26b gives 绿色, while a colour outside the palette comes back as
 * it was passed.
 */
export const colorName = (color: string): string =>
  RICH_TEXT_PALETTE.find(entry => isSameColor(entry.color, color))?.label ?? color
