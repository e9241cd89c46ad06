import type { HelpContent } from '../content.ts'

/** The manual. A group's articles stand together, in the order in which they are read. */
export const HELP_CONTENT: HelpContent = {
  version: '2026-10-09',
  groups: [
    { id: 'start', title: '开始使用' },
    { id: 'work', title: '接待与顾客' },
    { id: 'ai', title: 'AI员工与知识' },
    { id: 'channels', title: '渠道接入' },
    { id: 'flows', title: '自动化与触达' },
    { id: 'team', title: '团队与公共素材' },
    { id: 'reports', title: '数据报表' },
    { id: 'connect', title: '接口与数据推送' },
    { id: 'faq', title: '问题排查' },
  ],
  articles: [],
}

/** Where a new user begins. */
export const HELP_QUICK_STARTS = ['start', 'channel-overview', 'ai-staff', 'automation']
