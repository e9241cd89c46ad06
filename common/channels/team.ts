import type { ChannelPlatform } from '../console/platforms.ts'
import type { RecordPage } from '../console/records.ts'

/** The members of a shop's console and their roles. */

export const ROLE_MENU_TREE = [
  {
    name: '设置',
    menus: [
      ['automation', '智能流程'],
      ['channels', '接入渠道'],
      ['conversation_settings', '对话设置'],
      ['team', '团队管理'],
      ['materials', '公共素材'],
      ['open_platform', '开放能力'],
    ],
  },
  { name: 'AI', menus: [['knowledge', '知识与素材']] },
  {
    name: '主页面',
    menus: [
      ['customers', '顾客'],
      ['comments_xiaohongshu', '评论-小红书'],
      ['comments_wx_video', '评论-视频号'],
    ],
  },
  {
    name: '数据',
    menus: [
      ['seat_statistics', '客服登录数据'],
      ['reports', '报表'],
    ],
  },
] as const
export type PermissionMenu = (typeof ROLE_MENU_TREE)[number]['menus'][number][0]

/** The super administrator's role. It can't be edited, and exactly one member has it. */
export const OWNER = 'owner'

/** The other members count only with the mode "specified". A list that is switched off stays stored. */
export type RoleDataScope = {
  mode: 'all' | 'specified'
  unassigned?: boolean
  mine?: boolean
  served_by_me?: boolean
  served_by_groups?: boolean
  select_groups?: boolean
  group_ids?: string[]
  select_platforms?: boolean
  platforms?: ChannelPlatform[]
  select_channels?: boolean
  channel_ids?: string[]
}
export type CommentScope = { mode: 'all' | 'specified'; channel_ids?: string[] }
export type RoleData = {
  conversation: RoleDataScope
  customer: RoleDataScope
  field_mode?: 'all' | 'specified'
  hidden_fields: string[]
  comments: Record<'xiaohongshu' | 'wx_video', CommentScope>
  menus: PermissionMenu[]
}
export type Role = {
  id: string
  name: string
  immutable?: boolean
  /** The role of new members unless another one is selected. */
  default_member_role?: boolean
  version: number
  data: RoleData
}

export const defaultRoleData = (): RoleData => ({
  conversation: { mode: 'specified', mine: true },
  customer: { mode: 'all' },
  field_mode: 'all',
  hidden_fields: [],
  comments: { xiaohongshu: { mode: 'all' }, wx_video: { mode: 'all' } },
  menus: [],
})

export type TeamGroup = { id: string; name: string }
export type RolesAnswer = {
  items: Role[]
  channels: { id: string; name: string; platform: string }[]
  fields: { key?: string; name: string }[]
  groups: TeamGroup[]
}

type Listed = 'group_ids' | 'platforms' | 'channel_ids'
const switches = { group_ids: 'select_groups', platforms: 'select_platforms', channel_ids: 'select_channels' } as const

/** Whether a scope's list is active. Without a stored switch, a non-empty list is. */
export const isSelected = (scope: RoleDataScope, list: Listed): boolean =>
  scope[switches[list]] ?? Boolean(scope[list]?.length)
export const withSelected = (scope: RoleDataScope, list: Listed, on: boolean): RoleDataScope => ({
  ...scope,
  [switches[list]]: on,
})

const contactKeys: Record<string, string> = { tel: 'phone', weixin: 'wechat' }
/** Phone and WeChat have two keys each; both are shown as one field. */
export const shownHiddenFields = (keys: readonly string[]): string[] => [
  ...new Set(keys.map(key => contactKeys[key] ?? key)),
]

export function hiddenFieldChoices(fields: RolesAnswer['fields']): { id: string; name: string }[] {
  const contacts = ['phone', 'wechat', ...Object.keys(contactKeys)]
  return [
    { id: 'phone', name: '手机号' },
    { id: 'wechat', name: '微信' },
    ...fields.flatMap(({ key, name }) => (key && !contacts.includes(key) ? { id: key, name } : [])),
  ]
}

export type TeamMember = {
  id: string
  version: number
  name: string
  nickname: string
  phone: string
  role_id: string
  role_name: string
  group_id: string
  /** The super administrator: the role can't be changed here. */
  immutable_identity?: boolean
}
export type TeamMemberPage = RecordPage<TeamMember> & {
  groups: TeamGroup[]
  /** By "all", "ungrouped" or a group's id. */
  counts: Record<string, number>
  can_manage: boolean
}

export type AssignedMember = { id: string; user_id: string; name: string; weight: number }
export type TeamSettings = {
  /** Optimistic locking: every change names the revision that it is based on. */
  revision: string
  name: string
  owner: { name: string; user_id: string; phone: string }
  is_owner: boolean
  /** In the order in which new conversations are assigned. */
  items: AssignedMember[]
}
export type TeamOperation = { revision: string } & (
  | { action: 'transfer'; member_id: string }
  | { action: 'close'; member_id: '' }
)
export type TeamOperationAnswer = { status: string; action: string }
