import type { MyContextDocument } from '#common/bridge/records.ts'
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import type { BriefField } from './rules.ts'

/** The facts about a store in "我的资料"; one that wasn't found is empty. */
type BusinessProfile = Record<BriefField, string>

const names = [
  ...['门店名称', '店铺名称', '店名', '商家名称', '品牌名称'],
  ...['公司名称', '企业名称', '工厂名称', '楼盘名称', '项目名称'],
]
const addresses = ['门店地址', '店铺地址', '公司地址', '工厂地址', '楼盘地址', '项目地址', '详细地址', '地址']
const business = /门店|店铺|商家|公司|企业|工厂|楼盘|项目|产品|服务|业务/

/** The text behind one of the labels, up to a character of `end`. */
function labelled(text: string, labels: readonly string[], end: string): string {
  const space = '[^\\S\\n]*'
  const found = new RegExp(`(?:^|[\\n；;。，,])${space}(?:${labels.join('|')})${space}[:：]${space}([^${end}]*)`).exec(
    text,
  )
  return found?.[1]?.trim() ?? ''
}

/** Finds a store's name, address and services in what the user has written about the business. */
export function businessProfileFromContext({ categories }: MyContextDocument): BusinessProfile {
  const entries = categories.flatMap(category =>
    Object.entries(category.values)
      .map(([field, value]) => ({ category, field, value: value.trim() }))
      .filter(({ value }) => value !== ''),
  )
  const text = entries.map(({ value }) => value).join('\n')
  const titled = (titles: readonly string[]) => entries.find(({ category }) => titles.includes(category.title))?.value
  const told = entries.filter(
    ({ category: { id, preset, title } }) => id === 'products' || (!preset && business.test(title)),
  )
  const rest = entries.filter(
    ({ category: { id }, field }) => id !== 'audience' && id !== 'pains' && !(id === 'ip' && field === 'name'),
  )
  return {
    businessName: titled(names) ?? labelled(text, names, '\\n；;。，,'),
    // Another fact with a label of its own may follow behind a comma: it is cut off.
    address:
      titled(addresses) ??
      labelled(text, addresses, '\\n；;。')
        .replace(/[,，]\s*[^,，:：]{1,12}[:：].*$/, '')
        .trim(),
    description: (told.length > 0 ? told : rest).map(({ value }) => value).join('\n\n'),
  }
}

/** The details that may be prefilled: those for which the user has never typed anything. */
export function detailsToFill(profile: BusinessProfile, brief: CommerceBrief, touched: readonly string[]) {
  const fields = Object.entries(profile).filter(
    ([field, value]) => value && !touched.includes(field) && !brief[field as BriefField]?.trim(),
  )
  return Object.fromEntries(fields) as Partial<BusinessProfile>
}
