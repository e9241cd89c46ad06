import { isId } from './checks.ts'

export type ContextField = {
  key: string
  label: string
  maxLength: number
  /** The placeholder of the empty input. */
  hint: string
}
type ContextCategory = { id: string; title: string; fields: readonly ContextField[] }

const field = (key: string, label: string, hint: string, maxLength = 2000): ContextField => ({
  key,
  label,
  maxLength,
  hint,
})

/**
 * The questions about a business that every account can answer for the AI features. Stored texts are filed under these
 * keys.
 */
export const contextCategories: readonly ContextCategory[] = [
  {
    id: 'ip',
    title: 'IP 信息',
    fields: [
      field('name', 'IP 名称', '你希望大家如何称呼你', 120),
      field('background', '个人背景', '你的经历、专业能力与代表案例'),
      field('description', '人设介绍', '你的身份、表达风格和希望 AI 了解的特点'),
    ],
  },
  {
    id: 'industry',
    title: '行业信息',
    fields: [field('industry', '行业信息', '所在行业、细分领域、经营方向和市场情况')],
  },
  {
    id: 'audience',
    title: '目标客群',
    fields: [field('audience', '目标客群', '你服务谁，他们的需求、特征和购买场景')],
  },
  { id: 'pains', title: '客户痛点', fields: [field('pains', '客户痛点', '客户最想解决的问题、顾虑和阻碍')] },
  {
    id: 'products',
    title: '产品和服务',
    fields: [field('solutions', '产品和服务', '你的产品、服务、解决方案与差异化优势')],
  },
  {
    id: 'other-memory',
    title: '其它记忆',
    fields: [field('memory', '其它记忆', '其它希望 AI 记住的事实、偏好、业务目标和注意事项')],
  },
]

/** Categories that the user adds have a single text field. */
const customFields = [field('content', '内容', '填写需要 AI 了解的信息')]

export const MAX_CATEGORY_TITLE = 40

export const presetCategory = (id: string) => contextCategories.find(category => category.id === id)

/** The fields of a preset or of a user-defined category. */
export const contextFieldsOf = ({ id }: { id: string }): readonly ContextField[] =>
  presetCategory(id)?.fields ?? customFields

/** The id of a preset category, or the cloud's id of a user-defined one. */
export const isContextCategoryId = (value: unknown): value is string =>
  isId(value) || contextCategories.some(({ id }) => id === value)
