import { isRecord, type PlainRecord } from '#common/checks.ts'

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** A title with topics for a copy. */
export function writeTitle(copy: string): string {
  const [opening = ''] = copy.trim().split(/[，。！？,.!?\n]/)
  const headline = Array.from(opening.trim()).slice(0, 20).join('')
  return `${headline || '今日新鲜'} #同城好店 #门店日常 #真实分享`
}

export const writePrompt = (wish: string) =>
  `${wish.trim().replace(/[。.]$/, '')}。镜头平稳推进，主体清晰居中，自然柔光，动作连贯，画面干净。`

/** The pictures that a product or store video is about. */
const subjectsOf = ({ mode, materials }: PlainRecord) =>
  listOf(materials).filter(({ role }) => role === (mode === 'store_visit' ? 'background' : 'product'))

/** What is to be seen in the pictures of a planned video. */
export const describePictures = (order: PlainRecord) => ({
  images: subjectsOf(order).map(({ asset_id }, index) => ({
    ...{ asset_id, scene: `第${index + 1}张图片`, observations: ['主体完整清晰', '光线自然'] },
    ...{ readable_text: [], unknowns: [] },
  })),
})

const shots = [
  { visual: '近景推进，先看到主体的细节', voice: 'on_camera', dialogue: '今天带你看看我们的招牌。' },
  { visual: '镜头横移，展示使用或店内的场景', voice: 'voiceover', dialogue: '每一份都是当天现做。' },
  { visual: '全景收尾，主体停在画面中央', voice: 'on_camera', dialogue: '喜欢就来店里坐坐。' },
]

/** A script that fills the planned video from beginning to end. */
export function writeScript({ mode, params, ...order }: PlainRecord) {
  const length = isRecord(params) && Number(params.duration) > 0 ? Number(params.duration) : 15
  const ids = subjectsOf({ mode, ...order }).map(({ asset_id }) => asset_id)
  const isSilent = mode === 'product_showcase'
  const at = (index: number) => Math.round((length * index * 100) / shots.length) / 100
  return {
    ...{ theme: '新鲜看得见', perspective: '老板', music: '轻快的吉他，保留现场声', questions: [] },
    shots: shots.map((shot, index) => ({
      ...shot,
      ...(isSilent && { voice: 'silent', dialogue: '' }),
      ...{ start: at(index), end: at(index + 1), asset_ids: ids.slice(index % ids.length, (index % ids.length) + 1) },
    })),
  }
}
