/*
 * Sets up who works in a shop: roles first, because members refer to them by id, then groups, then
 * people. `addStandardRole` also works alone, for a shop without sample colleagues.
 */
import { defaultRoleData, type RoleData } from '#common/channels/team.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { Records } from '../store/records.ts'

const people = [
  ['小敏', '前厅', '客服小敏', '137****2046'],
  ['老徐', '前厅', '', '139****7713'],
  ['晓雯', '前厅', '晓雯', '188****0921'],
  ['阿哲', '线上', '阿哲在线', '159****3358'],
  ['朵朵', '线上', '', '186****4470'],
] as const

/**
 * Later parts win: `part` replaces defaults, and `more` adds keys that `RoleData` doesn't have.
 */
const addRole = (records: Records, name: string, part: Partial<RoleData>, more: PlainRecord = {}) =>
  records.add('role', name, { ...defaultRoleData(), ...part, ...more }).id

/** The role that every shop has: new colleagues get it, and an owner who hands the team over. */
export const addStandardRole = (records: Records): string =>
  addRole(records, '普通用户', { menus: ['customers', 'knowledge'] }, { default_member_role: true })

/** Who else works in the bakery, and what each of them may see. */
export function formTeam(records: Records, me: string): void {
  const role = (name: string, part: Partial<RoleData>) => addRole(records, name, part)
  const standard = addStandardRole(records)
  const manager = role('店长', {
    conversation: { mode: 'all' },
    menus: ['conversation_settings', 'materials', 'team', 'knowledge', 'customers', 'comments_xiaohongshu', 'reports'],
  })
  role('数据运营', { field_mode: 'specified', hidden_fields: ['phone', 'wechat'], menus: ['reports'] })

  const groups = new Map(['前厅', '线上'].map(name => [name, records.add('team_group', name, {}).id]))
  // Must run before `people` are added, or they would become managers too. Here it reaches only
  // members that the shop already had, apart from `me`.
  for (const member of records.list('member')) {
    if (member.data.user_id !== me) records.touch(member, { data: { ...member.data, role_id: manager } })
  }
  for (const [name, group, nickname, phone] of people) {
    const member = records.add('member', name, { role_id: standard, group_id: groups.get(group), nickname, phone })
    // These colleagues have no account, so their own record id serves as `user_id`. It exists only
    // after `add`, hence the second write.
    records.touch(member, { data: { ...member.data, user_id: member.id } })
  }
}
