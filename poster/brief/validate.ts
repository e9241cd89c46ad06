import { angleLabels, limits } from '../state/scenes.ts'
import { draft, planState, replacementAssets, state } from '../state/state.ts'

type Fault = { message: string; field?: string }

const isBlank = (text: string | undefined) => !text?.trim()

function remakeFault(): Fault | null {
  const { reference } = state.assets
  const replacements = replacementAssets()
  const { brief } = draft()
  if (!reference) return { field: 'asset-reference', message: '请上传参考图。' }
  if (replacements.length > limits.replacements) return { message: '参考图和替换图片合计最多3张。' }
  if (new Set([reference, ...replacements].map(({ id }) => id)).size <= replacements.length)
    return { message: '同一张图片不能重复添加。' }
  if (isBlank(brief)) return { field: 'brief', message: '请填写复刻要求。' }
  if (brief.includes('[已移除素材]')) return { field: 'brief', message: '复刻要求中有已移除的图片，请更新后再生成。' }
  const numbers = [...brief.matchAll(/@(?:图片|图像|图)\s*(\d+)/g)].map(([, digits = '']) => digits)
  const missing = numbers.find(digits => Number(digits) < 1 || Number(digits) > replacements.length + 1)
  return missing === undefined ? null : { field: 'brief', message: `图片${missing}不存在，请更新复刻要求。` }
}

function productFault(): Fault | null {
  const { assets, mode } = state
  const { angles = [] } = draft()
  if (!assets.product && !assets.front) return { field: 'asset-product', message: '请上传商品图。' }
  if (mode !== 'angles' && mode !== 'bundle') return null
  const bare = (['side', 'back', 'top'] as const).find(angle => angles.includes(angle) && !assets[angle])
  return bare ? { field: `asset-${bare}`, message: `请上传商品${angleLabels[bare]}图。` } : null
}

function factsFault(): Fault | null {
  const { route, mode } = state
  const { name, angles, modules, start, end } = draft()
  if (isBlank(name)) return { field: 'name', message: '请填写名称。' }
  if (route === 'product' && mode === 'angles' && !angles?.length) return { message: '请至少选择一个角度。' }
  if (route === 'product' && (mode === 'detail' || mode === 'bundle') && !modules?.length)
    return { message: '请至少添加一屏详情。' }
  if (route === 'activity' && start && end && end < start)
    return { field: 'end', message: '结束日期不能早于开始日期。' }
  return null
}

/** What is said while pictures of the shown scene are being read, or "". */
export const readingNotice = (): string =>
  [...state.uploads].some(mark => mark.startsWith(`${state.route}:`)) ? '图片正在读取，请稍候。' : ''

/** The first thing that keeps the form from being planned, or "". The plan scope learns which field it belongs to. */
export function validate(): string {
  const reading = readingNotice()
  const fault: Fault | null = reading
    ? { message: reading }
    : state.route === 'remake'
      ? remakeFault()
      : ((state.route === 'product' ? productFault() : null) ?? factsFault())
  planState().errorField = fault?.field
  return fault?.message ?? ''
}
