import type { HelpContent } from '../content.ts'
import { ai } from './ai.ts'
import { channels } from './channels.ts'
import { connect } from './connect.ts'
import { faq } from './faq.ts'
import { flows } from './flows.ts'
import { moreChannels } from './more-channels.ts'
import { reports } from './reports.ts'
import { start } from './start.ts'
import { team } from './team.ts'
import { work } from './work.ts'

/** In reading order. */
const groups = [
  { id: 'start', title: '开始使用', written: start },
  { id: 'work', title: '接待与顾客', written: work },
  { id: 'ai', title: 'AI员工与知识', written: ai },
  { id: 'channels', title: '渠道接入', written: [...channels, ...moreChannels] },
  { id: 'flows', title: '自动化与触达', written: flows },
  { id: 'team', title: '团队与公共素材', written: team },
  { id: 'reports', title: '数据报表', written: reports },
  { id: 'connect', title: '接口与数据推送', written: connect },
  { id: 'faq', title: '问题排查', written: faq },
]

/** The manual's groups and articles. */
export const HELP_CONTENT: HelpContent = {
  version: '2026-10-09',
  groups: groups.map(({ id, title }) => ({ id, title })),
  articles: groups.flatMap(({ id, written }) => written.map(article => ({ ...article, group: id, sources: [] }))),
}

/** The articles that a new user is shown first. */
export const HELP_QUICK_STARTS = ['start', 'channel-overview', 'ai-staff', 'automation']
