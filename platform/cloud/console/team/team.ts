/*
 * Answers the console's requests about members, roles, groups and the order in which members are
 * given customers. Ownership is nothing but the role id `OWNER` on a member, and the ordinary
 * member routes can neither give nor take it. Changes to the team's settings must come from the
 * owner and carry the `revision` last read, which `changing` compares before anything is written.
 * Handing the team over or closing it runs as platform work, whose `finish` makes the change.
 * Changes to what members may open end with `tellAll('access')`.
 */
import {
  defaultRoleData,
  OWNER,
  type PermissionMenu,
  ROLE_MENU_TREE,
  type Role,
  type TeamMember,
  type TeamOperation,
  type TeamSettings,
} from '#common/channels/team.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { Core } from '../../core/core.ts'
import { type Route, refusal } from '../../core/route.ts'
import { sha256 } from '../../core/secrets.ts'
import { type On, pageOf } from '../console-route.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Access } from '../store/access.ts'
import type { Desks } from '../store/desk.ts'
import type { Desk, Records, Row } from '../store/records.ts'
import { menusOf } from './permissions.ts'

const allMenus = ROLE_MENU_TREE.flatMap(({ menus }) => menus.map(([menu]): PermissionMenu => menu))
/**
 * Built here and put in front of the stored roles by `rolesOf`. It is no `role` record, which is
 * why `checkRole` treats `OWNER` apart from the lookup.
 */
const ownerRole: Role = {
  id: OWNER,
  name: '超级管理员',
  immutable: true,
  version: 1,
  data: { ...defaultRoleData(), conversation: { mode: 'all' }, menus: allMenus },
}

const roleView = ({ id, name, version, data }: Row): Role => {
  // The flag is stored inside `data` but shown beside it, so screens don't get it as one of the
  // role's settings.
  const { default_member_role, ...rest } = data as PlainRecord
  return { id, name, version, default_member_role: default_member_role === true, data: rest as Role['data'] }
}
const rolesOf = (records: Records) => [ownerRole, ...records.list('role').map(roleView)]

/** In the order in which customers are given to them. */
function inService(records: Records): Row[] {
  // Members without a position come last; among themselves they keep the order of the list, oldest
  // first, since sorting is stable.
  const place = ({ position = Number.MAX_SAFE_INTEGER }: Row) => position
  return records.list('member').sort((one, other) => place(one) - place(other))
}
const owned = (records: Records) => records.list('member').find(({ data }) => data.role_id === OWNER)

/** The team, its roles and groups, and the two ways out of it. */
export function teamRoutes(
  on: On,
  { accounts }: Pick<Core, 'accounts'>,
  { desks, access, work }: { desks: Desks; access: Access; work: PlatformWork },
): Route[] {
  // The masked number of the account comes first. Members whose `user_id` belongs to no account,
  // such as the sample colleagues, fall back to the number in their own data, and then to an empty
  // text.
  const phoneOf = ({ data }: Row) => accounts.publicOf(String(data.user_id))?.phone_masked ?? String(data.phone ?? '')

  function settingsOf({ workspace, records, me }: Desk): TeamSettings {
    const members = inService(records)
    const owner = owned(records)
    const settings = {
      name: workspace.name,
      owner: { name: owner?.name ?? '', user_id: String(owner?.data.user_id), phone: owner ? phoneOf(owner) : '' },
      items: members.map(({ id, name, data }) => ({
        id,
        name,
        user_id: String(data.user_id),
        weight: Number(data.weight ?? 100),
      })),
    }
    // `is_owner` stays out of the hash because it depends on who asks; the revision must be the
    // same for all members. A new name, weight, order or owner changes it, a new nickname or group
    // doesn't.
    return { ...settings, is_owner: me.id === owner?.id, revision: sha256(JSON.stringify(settings)) }
  }
  /** Only the owner changes the team, and only as it is now. */
  function changing(desk: Desk, revision: unknown) {
    const settings = settingsOf(desk)
    if (!settings.is_owner) throw refusal(403, '只有超级管理员可以修改')
    if (settings.revision !== revision) throw refusal(409, '团队设置已更新，请核对后重试')
  }
  function memberView({ id, name, version, data }: Row, roles: readonly Role[]): Omit<TeamMember, 'phone'> {
    // A member may point to a role that isn't there, for instance the empty id left by a handover
    // without a standard role. The view then shows an empty id and a dash.
    const role = roles.find(each => each.id === data.role_id)
    return {
      id,
      name,
      version,
      nickname: String(data.nickname ?? ''),
      group_id: String(data.group_id ?? ''),
      role_id: role?.id ?? '',
      role_name: role?.name ?? '—',
      immutable_identity: role?.id === OWNER,
    }
  }
  function checkRole(records: Records, role: unknown, before?: Row) {
    const isOwner = before?.data.role_id === OWNER
    // The first half keeps ownership where it is: the owner must stay `OWNER`, and nobody else can
    // become it. A new member has no `before`, so `OWNER` is refused there as well. Any other role
    // must exist among the records.
    if (isOwner !== (role === OWNER) || (role !== OWNER && !records.find('role', role)))
      throw refusal(422, '请选择有效的角色')
  }

  const operating = work.kind<Pick<TeamOperation, 'action' | 'member_id'>>('team', {
    done: 'succeeded',
    failed: 'failed',
    finish(desk, { data: { action, member_id } }) {
      const { records, workspace } = desk
      if (action === 'close') desks.close(workspace)
      else {
        // Looked up before the first write: if the member has gone since the start, this throws
        // while the old owner still holds the role.
        const next = records.get('member', member_id)
        const standard = records.list('role').find(({ data }) => data.default_member_role === true)
        const before = owned(records)
        // The old owner steps down before the new one is written. Should both be the same member,
        // the second write wins and the team still has its owner.
        if (before) records.save(before, before.version, { data: { ...before.data, role_id: standard?.id ?? '' } })
        records.save(next, next.version, { data: { ...next.data, role_id: OWNER } })
      }
      desks.tellAll('access')
    },
  })
  const told = ({ status, data }: Work<Pick<TeamOperation, 'action' | 'member_id'>>) => ({
    status,
    action: data.action,
  })
  const create = { create: true }

  return [
    on('GET', '/roles', ({ records }) => ({
      items: rolesOf(records),
      channels: records.list('channel').map(({ id, name, data }) => ({ id, name, platform: String(data.platform) })),
      fields: records.list('field').map(({ name, data }) => ({ key: String(data.key), name })),
      groups: records.list('team_group').map(({ id, name }) => ({ id, name })),
    })),
    on(
      'POST',
      '/roles',
      ({ records }, { body }) => roleView(records.add('role', String(body.name), body.data as PlainRecord)),
      create,
    ),
    on('PUT', '/roles/<id>', ({ records }, { params, body }) => {
      const row = records.get('role', params.id)
      const { default_member_role } = row.data
      // The sent data replaces all that was stored, but the flag is taken from the old row.
      // Without it the standard role could no longer be found when the team is handed over.
      const data = { ...(body.data as PlainRecord), default_member_role }
      const saved = records.save(row, body.expected_version, { name: String(body.name), data })
      desks.tellAll('access')
      return roleView(saved)
    }),

    on('GET', '/team/members', (desk, { query }) => {
      const { records } = desk
      const groups = records.list('team_group').map(({ id, name }) => ({ id, name }))
      const members = records.list('member')
      // No group, or an empty one, lets everybody through; `ungrouped` picks those without a
      // `group_id`.
      const isIn = (group: string | null) => (row: Row) =>
        !group || (group === 'ungrouped' ? !row.data.group_id : row.data.group_id === group)
      // Counts over the whole team, whatever group or page was asked for, so the numbers beside
      // the groups stay put while somebody browses.
      const count = (group: string | null) => members.filter(isIn(group)).length
      const roles = rolesOf(records)
      const { items, total } = pageOf(members.filter(isIn(query.get('group_id'))), query)
      return {
        items: items.map(row => ({ ...memberView(row, roles), phone: phoneOf(row) })),
        total,
        groups,
        can_manage: menusOf(desk, access).includes('team'),
        counts: Object.fromEntries([
          ['all', members.length],
          ['ungrouped', count('ungrouped')],
          ...groups.map(({ id }) => [id, count(id)] as const),
        ]),
      }
    }),
    on(
      'POST',
      '/team/members',
      ({ records }, { body }) => {
        const { name, phone, ...data } = body
        // Comes before the account is looked up, so that a wrong role is refused first.
        checkRole(records, data.role_id)
        // Whoever signs in with this number finds the team.
        const { id: user_id } = accounts.withPhone(String(phone))
        // Compares accounts, not the text of the number: one account can be in a team only once.
        if (records.list('member').some(member => member.data.user_id === user_id))
          throw refusal(409, '该手机号已经是团队成员')
        return { id: records.add('member', String(name), { ...data, user_id }).id }
      },
      create,
    ),
    on('PUT', '/team/members/<id>', ({ records }, { params, body }) => {
      const { name, nickname, role_id, group_id, expected_version } = body
      const row = records.get('member', params.id)
      checkRole(records, role_id, row)
      // The four named fields are overwritten as sent, even when one is missing; `user_id` and
      // `weight` survive through the spread.
      records.save(row, expected_version, {
        name: String(name),
        data: { ...row.data, nickname, role_id, group_id },
      })
      desks.tellAll('access')
      return { id: row.id }
    }),
    on(
      'POST',
      '/team/groups',
      ({ records }, { body }) => ({ id: records.add('team_group', String(body.name), {}).id }),
      create,
    ),

    on('GET', '/team/settings', settingsOf),
    on('PUT', '/team/settings', (desk, { body }) => {
      changing(desk, body.revision)
      // `desk.workspace` still has the old name. The renamed one goes in, so that the answer's
      // revision fits the next request.
      return settingsOf({ ...desk, workspace: desks.rename(desk.workspace, String(body.name)) })
    }),
    on('PUT', '/team/assignment', (desk, { body }) => {
      const { records } = desk
      changing(desk, body.revision)
      const { member_id, position, weight } = body
      const member = records.get('member', member_id)
      // A weight takes precedence, and a position sent along with it is ignored. `touch` leaves
      // the member's version alone, so a form open on that member can still be saved.
      if (weight !== undefined) records.touch(member, { data: { ...member.data, weight } })
      else {
        const others = inService(records).filter(({ id }) => id !== member.id)
        // `position` counts from 1 in the finished list, which is why the member is taken out
        // first. With A, B, C, D, moving D to 2 inserts it at index 1 of A, B, C and gives A, D,
        // B, C the places 0 to 3. Everybody's place is written, so members who had none get one
        // too.
        for (const [place, row] of others.toSpliced(Number(position) - 1, 0, member).entries())
          records.touch(row, { position: place })
      }
      return settingsOf(desk)
    }),
    on('POST', '/team/operations', (desk, { body, key }) =>
      told(
        operating.start(desk, key, body, () => {
          changing(desk, body.revision)
          const { action, member_id } = body as TeamOperation
          // Only called for its refusal: an unknown member gets a 404 here instead of failing
          // later in `finish`.
          if (action === 'transfer') desk.records.get('member', member_id)
          return { action, member_id }
        }),
      ),
    ),
    on('GET', '/team/operations/<key>', (desk, { params }) => told(operating.find(desk, params.key)), {
      evenClosed: true,
    }),
  ]
}
