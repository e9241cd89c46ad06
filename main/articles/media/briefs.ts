import type { PosterBrief } from '#common/posters/orders.ts'

export const COVER_RATIO = '2.35:1'
/** Marks covers made by the current rules; older ones are neither exported nor synced. */
export const COVER_RENDITION = 'native-wide-v3'

const MOST_FEEDBACK = 600

const COVER_RULES = [
  '生成微信公众号头条封面纯画面，用明确的视觉主体和场景表达正文核心观点。',
  '不得出现任何中文、英文、数字、标题、标语、品牌字样、Logo、二维码、水印、文字占位符或似字笔迹。',
  '全幅横向构图，主体完整，有鲜明视觉重心，前后景与光影层次清楚，配色克制协调。',
  '画面自然延伸到四边，不加模糊填充、色条、拼接边框、蒙层或文字背板，不采用正方形母图。',
  '下部简洁，关键主体避开底部标题叠加位置。',
].join('')

const coverStyle =
  'design.text_mode必须为none。全幅横版编辑插画或摄影，主体、场景及视觉隐喻紧扣正文核心观点；构图有主次与留白、配色有层次，禁止文字、模糊填充与拼接边框'
const pictureStyle = 'design.text_mode必须为none。编辑插图，清晰主体，不添加标题、标语或额外营销文字'

export type CoverWish = {
  feedback: string
  /** The asset id of the cover to edit; empty for a new one. */
  referenceId: string
  /** Sent with the picture's order as its revision text. */
  revision: string
}

/** The user's change request for a cover. Without an editable cover it is added to the rules for a new one. */
export function coverWish(coverFeedback: string, reference?: { assetId?: string }): CoverWish {
  const feedback = coverFeedback.trim().slice(0, MOST_FEEDBACK)
  const referenceId = (feedback && reference?.assetId) || ''
  const wish = feedback && !referenceId ? `\n本次修改意见：${feedback}` : ''
  return { feedback, referenceId, revision: COVER_RULES + wish }
}

const one = { count: 1, materials: [] }

export function coverBrief(prompt: string, { feedback, referenceId, revision }: CoverWish): PosterBrief['brief'] {
  const facts = { headline: '', style: coverStyle }
  if (!referenceId)
    return {
      scene: '公众号无字封面',
      mode: 'main',
      ratio: COVER_RATIO,
      ...one,
      facts: { brief: `${prompt}\n${revision}`, ...facts },
    }
  return {
    scene: 'remake',
    mode: 'poster_remake',
    ratio: COVER_RATIO,
    count: 1,
    materials: [{ asset_id: referenceId, role: 'reference' }],
    facts: { brief: `修改现有公众号封面，保留未要求改变的部分。\n${feedback}`, ...facts },
  }
}

export const pictureBrief = (prompt: string, ratio: string): PosterBrief['brief'] => ({
  scene: '公众号配图',
  mode: 'main',
  ratio,
  ...one,
  facts: {
    brief: `${prompt}\n最终生成画幅为${ratio}，按这个比例重新安排主体与留白，不拉伸、不模糊填边。`,
    headline: '',
    style: pictureStyle,
  },
})
