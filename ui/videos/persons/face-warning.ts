import type { ModelCapabilities } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'

/** The models that refuse clear faces of real people in pictures of something else. */
const faceless: readonly (string | undefined)[] = ['seed20', 'seed20fast', 'seed20mini', 'seed25']

const warnings: Partial<Record<CreationMode, string>> = {
  store_visit: '门店图请使用不含清晰真人人脸的门头、空间或环境照片。人物出镜请另选已授权数字人或自定义人物。',
  product_oral: '商品图请避免包含清晰真人人脸。人物出镜请另选已授权数字人或自定义人物。',
  product_showcase: '商品图请避免包含清晰真人人脸。人物出镜请另选已授权数字人或自定义人物。',
}

/** What to say below the pictures of a product or store before the model refuses them; nothing for most models. */
export const faceWarning = (mode: CreationMode | null | undefined, capabilities?: Pick<ModelCapabilities, 'id'>) =>
  (mode && faceless.includes(capabilities?.id) && warnings[mode]) || ''
