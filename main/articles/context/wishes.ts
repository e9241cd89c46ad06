import type { GrowthConstraints } from '#common/articles/tasks.ts'

const refusal = '(?:不(?:要|用|需要)?|无需|别)[再去]{0,2}'
const noSearch = new RegExp(
  [
    '禁搜',
    '(?:禁止|不允许)(?:联网|搜索|检索)',
    `${refusal}(?:联网|上网|搜索|检索)`,
    `${refusal}查(?:网页|网络|外部资料|资料|信息)`,
  ].join('|'),
)
const limits = [/(?:不超过|最多|上限)[为是]?[\s：:]*(\d{1,5})\s*字/, /(?<!\d)(\d{1,5})\s*字(?:以内|以下)/]
const titleOnly = /[只仅](?:修改|改写|改|优化|调整)标题/
const keepPictures = /(?:保留|(?:不要|不能)[删改]).{0,6}(?:图片|配图)/
const noPictures = /(?:不要|不需|禁止|无需|不)要?(?:配图|插图|图片)|纯文[本字]/

/** What the user's own words say of the constraints. They weigh more than the switches beside them. */
export function withWishes(constraints: GrowthConstraints, instruction: string): GrowthConstraints {
  const wished = { ...constraints }
  if (noSearch.test(instruction)) wished.allowSearch = false
  const limit = Number((limits[0]?.exec(instruction) ?? limits[1]?.exec(instruction))?.[1])
  if (limit > 0) wished.maxVisibleChars = Math.min(limit, wished.maxVisibleChars ?? limit)
  if (titleOnly.test(instruction)) wished.editScope = 'title_only'
  if (keepPictures.test(instruction)) wished.imagePolicy = 'existing_only'
  if (noPictures.test(instruction)) wished.imagePolicy = 'off'
  return wished
}
