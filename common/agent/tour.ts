/*
 * Holds the tour's steps as data and checks the two messages that steer it. `presentation` accepts
 * an object with a token and an active flag; `action` accepts a click if it carries the token that
 * the caller passes in. Both throw a `Failure` on other input and otherwise return the same
 * object, typed.
 */
import { hasOnly, matches } from '../checks.ts'
import { Failure } from '../failure.ts'

/** The steps of the onboarding tour, for the main window and for the business helper's view. */

type OnboardingStep = { path: string; title: string; description: string; selectors: string[] }

/**
 * `target('helper')` gives `['[data-onboarding="helper"]']`. Names are inserted unescaped, so they
 * must not contain quotes.
 */
const target = (...names: string[]) => names.map(name => `[data-onboarding="${name}"]`)

/**
 * `helperStep` is an index into this list, so adding or moving a step before 生意帮手 shifts it. The
 * path `/` occurs twice and can't serve as a key.
 */
export const onboardingSteps: readonly OnboardingStep[] = [
  {
    path: '/',
    title: '欢迎使用Morvia AI',
    description: '先完善你的业务资料，再认识几个核心功能，大约需要两分钟。按「下一步」开始。',
    selectors: [],
  },
  {
    path: '/my-context',
    title: '完善我的资料',
    description:
      '在「上下文」填写 IP、行业、产品和服务，供文案创作、IP 导师和生意帮手参考；「图片资料」可保存商品、门店等图片，创作时直接选用。',
    selectors: target('context', 'context-tabs'),
  },
  {
    path: '/',
    title: '视频获客',
    description:
      '从工作台或左侧选择数字人视频、商品视频、探店引流、爆款复刻、创意视频或实拍剪辑。各自按页面步骤创作，再按需完成包装、封面和发布。',
    selectors: target('video-entries'),
  },
  {
    path: '/business-helper',
    title: '生意帮手',
    description: '描述经营问题，或添加文件，让帮手协助整理资料、分析表格和处理日常工作。',
    selectors: target('helper'),
  },
  {
    path: '/mentor',
    title: 'IP 导师',
    description: '结合你的上下文，一起梳理内容定位、选题和表达方式。',
    selectors: target('mentor'),
  },
  {
    path: '/private-conversion',
    title: 'AI 客服',
    description: '了解客户接待、业务知识和人工协作。当前面向受邀商家，可按需咨询。',
    selectors: target('customer', 'customer-workbench'),
  },
]

/** The step to show inside the business helper's view. */
export const helperStep = 3

type TourPresentation = { token: string; active: boolean }

/**
 * The lower-case UUID form, as `crypto.randomUUID()` gives it; upper-case letters don't match.
 */
const isToken = matches(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)

export function presentation(input: unknown): TourPresentation {
  // The key check must stay first: it narrows `unknown`, so that the fields can be read.
  const isValid = hasOnly(input, ['token', 'active']) && isToken(input.token) && typeof input.active === 'boolean'
  if (!isValid) throw new Failure('无效的新手引导请求')
  return input as TourPresentation
}

/** Validates a click in the helper's view: it must belong to the step that is shown now. */
export function action(input: unknown, token: string | null): { token: string; action: 'next' | 'previous' | 'skip' } {
  // Without the null check, `{token: null}` would pass while the caller holds no token.
  const isValid =
    hasOnly(input, ['token', 'action']) &&
    token !== null &&
    input.token === token &&
    ['next', 'previous', 'skip'].some(each => each === input.action)
  if (!isValid) throw new Failure('无效的新手引导操作')
  return input as ReturnType<typeof action>
}
