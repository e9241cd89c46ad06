/*
 * Holds the Chinese and English texts of the brand module and connects them to the page's locale
 * service. `registerTexts` hands over both tables, and components read them by key through
 * `useTexts`.
 */
import { useSyncExternalStore } from 'react'
import type { PageContext } from '../../chat/contract.ts'
import { useService } from '../../chat/primitives.ts'

/**
 * Registration and lookup must use the same namespace, or the keys won't be found.
 */
const NAMESPACE = 'morvia-business-agent'

const zh = {
  myContext: '我的资料',
  contextDescription: '管理上下文和品牌图片资产，供生意帮手在任务中引用。',
  openContext: '打开我的资料',
  contextFailed: '暂时无法打开上下文，请重试。',
  name: 'Morvia AI',
  tagline: '让我帮你打理生意',
  choose: '切换帮手形象',
  title: '选择你的生意帮手',
  description: '选一个你喜欢的形象，陪你打理生意',
  default: '默认',
  selected: '已选择',
  close: '关闭',
  saving: '正在保存…',
  retry: '重新加载',
  failed: '形象保存失败，请重试。',
  loadFailed: '暂时无法读取形象设置，请重试。',
}
/**
 * Derived from the Chinese table, so a new text is added there first; the type of `en` then
 * demands its translation.
 */
type TextKey = keyof typeof zh

const en: Record<TextKey, string> = {
  myContext: 'My context',
  contextDescription: 'Manage your complete account context: identity, industry, business and other memory.',
  openContext: 'Open my context',
  contextFailed: 'Could not open context. Please retry.',
  name: 'Morvia AI',
  tagline: 'Let me help you manage your business',
  choose: 'Change helper appearance',
  title: 'Choose your business helper',
  description: 'Choose an appearance you enjoy working with',
  default: 'Default',
  selected: 'Selected',
  close: 'Close',
  saving: 'Saving…',
  retry: 'Reload',
  failed: 'Could not save. Please try again.',
  loadFailed: 'Could not load appearance settings. Please retry.',
}

export const registerTexts = (ctx: PageContext) => ctx.use('locale').register(NAMESPACE, { zh, en })

/** Translates the module's texts, and renders again when the language changes. */
export function useTexts(): (key: TextKey) => string {
  const locale = useService('locale')
  // The returned snapshot isn't used: the subscription is there to render the component again when
  // it changes.
  useSyncExternalStore(locale.subscribe, locale.getSnapshot)
  return locale.bind(NAMESPACE)
}
