/*
 * Serves what a signed-in user may see and who is present, and manages the team: roles, groups,
 * members, the order of assignment, handover and closing. Ownership isn't a field of the
 * workspace: the owner is the member whose role_id is OWNER, and that role is a constant here and
 * not a stored row. Owner-only changes must name the revision of the settings they were based on,
 * a digest of everything the settings show. Handover and closing run as operations, which are
 * started under a request key, carried out in `finish` and looked up later by the same key.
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
import { channelPlatforms } from '#common/console/platforms.ts'
import type { Core } from '../../core/core.ts'
import { type Route, refusal } from '../../core/route.ts'
import { sha256 } from '../../core/secrets.ts'
import { type OnRequest, pageOf, withoutSession } from '../console-route.ts'
import { type Access, menusOf } from '../permissions.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Records, Row, Session } from '../records.ts'
import type { createVisitors } from '../sample-shop/people.ts'
import type { Workspaces } from '../workspaces.ts'

/** Access, workspaces, presence, and the changes that open screens poll for. */
export const accessRoutes = (
  on: OnRequest,
  {
    workspaces,
    access,
    visitors,
  }: { workspaces: Workspaces; access: Access; visitors?: ReturnType<typeof createVisitors> },
): Route[] => [
  withoutSession('GET', '/capabilities', () => ({ access: access.level })),
  withoutSession('GET', '/workspaces', ({ user }) => ({ items: workspaces.workspacesOf(user.id) })),
  on('POST', '/bootstrap', session => ({
    workspace: session.workspace,
    permissions: { menus: menusOf(session, access) },
    channels: channelPlatforms.map(([id, name]) => ({ id, name })),
  })),
  on('POST', '/presence', ({ me }) => workspaces.here(me)),
  on('GET', '/events', (session, { query }) => {
    visitors?.come(session)
    // A first poll without `after` asks from 0; later ones pass the point they have reached.
    return session.records.since(Number(query.get('after') ?? 0))
  }),
  on('GET', '/members', session => {
    // The inbox polls the members twice a minute, which shows that it is open.
    visitors?.look(session)
    const items = session.records.list('member').map(member => {
      const { id, name, data } = member
      return { id, name, user_id: String(data.user_id), online: workspaces.isOnline(member) }
    })
    return { items }
  }),
]

/**
 * Taken from the whole tree, so a menu added there reaches the owner without a change here.
 */
const allMenus = ROLE_MENU_TREE.flatMap(({ menus }) => menus.map(([menu]): PermissionMenu => menu))
/**
 * No stored row stands behind this role, so code that looks up roles in the records has to treat
 * OWNER separately, as `checkRole` does. The defaults come first and the wider rights replace
 * them.
 */
const ownerRole: Role = {
  id: OWNER,
  name: '超级管理员',
  immutable: true,
  version: 1,
  data: { ...defaultRoleData(), conversation: { mode: 'all' }, menus: allMenus },
}

const roleView = ({ id, name, version, data }: Row): Role => {
  // The flag is stored inside the data but shown beside it. Whoever writes the data back must
  // therefore add the flag again, as the PUT route for roles does.
  const { default_member_role, ...rest } = data as PlainRecord
  return { id, name, version, default_member_role: default_member_role === true, data: rest as Role['data'] }
}
const rolesOf = (records: Records) => [ownerRole, ...records.list('role').map(roleView)]

/** The members in the order in which conversations are assigned to them. */
function membersInOrder(records: Records): Row[] {
  // Members that were never placed come last. Their places are equal and sorting is stable, so
  // they keep the order of the list: positions 1, none, 0 come out as 0, 1, none.
  const place = ({ position = Number.MAX_SAFE_INTEGER }: Row) => position
  return records.list('member').sort((one, other) => place(one) - place(other))
}
const ownerOf = (records: Records) => records.list('member').find(({ data }) => data.role_id === OWNER)

/** The team with its roles and groups; handing it over and closing it. */
export function teamRoutes(
  on: OnRequest,
  { accounts }: Pick<Core, 'accounts'>,
  { workspaces, access, work }: { workspaces: Workspaces; access: Access; work: PlatformWork },
): Route[] {
  // The account's masked number comes first; the phone in the member's own data serves only where
  // the account gives none.
  const phoneOf = ({ data }: Row) => accounts.publicOf(String(data.user_id))?.phone_masked ?? String(data.phone ?? '')

  function settingsOf({ workspace, records, me }: Session): TeamSettings {
    const members = membersInOrder(records)
    const owner = ownerOf(records)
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
    // The digest covers the name, the owner and the members in order with their weights, so a
    // rename, a new member or a mere reordering changes it. is_owner stays outside because it
    // differs by caller; inside, members would get different revisions of the same settings.
    return { ...settings, is_owner: me.id === owner?.id, revision: sha256(JSON.stringify(settings)) }
  }
  /** Fails unless the caller owns the team and has read its newest settings. */
  function changing(session: Session, revision: unknown) {
    const settings = settingsOf(session)
    // Ownership is checked before the revision, so other members get 403 even when their settings
    // are outdated.
    if (!settings.is_owner) throw refusal(403, '只有超级管理员可以修改')
    if (settings.revision !== revision) throw refusal(409, '团队设置已更新，请核对后重试')
  }
  function memberView({ id, name, version, data }: Row, roles: readonly Role[]): Omit<TeamMember, 'phone'> {
    // A member whose role no longer exists is shown with an empty role id and a dash. The phone is
    // left to the caller, as the return type says.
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
    // The owner's role can be neither given nor taken here, only handed over by a transfer. A new
    // member with OWNER is refused, and so is the owner with any other role; the owner keeping
    // OWNER passes without a lookup, since no row exists for it.
    if (isOwner !== (role === OWNER) || (role !== OWNER && !records.find('role', role)))
      throw refusal(422, '请选择有效的角色')
  }

  const operating = work.kind<Pick<TeamOperation, 'action' | 'member_id'>>('team', {
    done: 'succeeded',
    failed: 'failed',
    finish(session, { data: { action, member_id } }) {
      const { records, workspace } = session
      // A closed workspace can still be asked how this went: the route that reads an operation is
      // marked evenClosed.
      if (action === 'close') workspaces.close(workspace)
      else {
        const next = records.get('member', member_id)
        // The former owner falls back to the role marked as default for members, or to no role if
        // none is marked.
        const standard = records.list('role').find(({ data }) => data.default_member_role === true)
        const before = ownerOf(records)
        // The old owner steps down before the new one is set, so there are never two members with
        // OWNER, of whom `ownerOf` would find just the first. Spreading the data keeps the group,
        // nickname and weight of both.
        if (before) records.save(before, before.version, { data: { ...before.data, role_id: standard?.id ?? '' } })
        records.save(next, next.version, { data: { ...next.data, role_id: OWNER } })
      }
      workspaces.tellAll('access')
    },
  })
  // The answer leaves out member_id, which is kept only for `finish`.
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
      // The flag is taken from the stored row and placed after the body's data, so editing a role
      // can't change which one is the default.
      const data = { ...(body.data as PlainRecord), default_member_role }
      const saved = records.save(row, body.expected_version, { name: String(body.name), data })
      workspaces.tellAll('access')
      return roleView(saved)
    }),

    on('GET', '/team/members', (session, { query }) => {
      const { records } = session
      const groups = records.list('team_group').map(({ id, name }) => ({ id, name }))
      const members = records.list('member')
      // No group means everyone, and the word `ungrouped` stands for members without a group.
      // Other values must equal the group's id.
      const isIn = (group: string | null) => (row: Row) =>
        !group || (group === 'ungrouped' ? !row.data.group_id : row.data.group_id === group)
      // Counts run over the whole team, not over the chosen group or page, so the numbers beside
      // the groups stay the same while one browses.
      const count = (group: string | null) => members.filter(isIn(group)).length
      const roles = rolesOf(records)
      const { items, total } = pageOf(members.filter(isIn(query.get('group_id'))), query)
      return {
        items: items.map(row => ({ ...memberView(row, roles), phone: phoneOf(row) })),
        total,
        groups,
        can_manage: menusOf(session, access).includes('team'),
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
        // The phone is split off and not stored with the member; user_id links to the account that
        // has it.
        const { name, phone, ...data } = body
        // The role is checked before the account is touched, so a request with an invalid role
        // creates no user.
        checkRole(records, data.role_id)
        // Creates a user for a new number: after signing in with it, the member finds the team.
        const { id: user_id } = accounts.withPhone(String(phone))
        if (records.list('member').some(member => member.data.user_id === user_id))
          throw refusal(409, '该手机号已经是团队成员')
        return { id: records.add('member', String(name), { ...data, user_id }).id }
      },
      create,
    ),
    on('PUT', '/team/members/<id>', ({ records }, { params, body }) => {
      const { name, nickname, role_id, group_id, expected_version } = body
      const row = records.get('member', params.id)
      // The present row is passed along so that the owner can be edited while keeping the role.
      checkRole(records, role_id, row)
      records.save(row, expected_version, {
        name: String(name),
        data: { ...row.data, nickname, role_id, group_id },
      })
      workspaces.tellAll('access')
      return { id: row.id }
    }),
    on(
      'POST',
      '/team/groups',
      ({ records }, { body }) => ({ id: records.add('team_group', String(body.name), {}).id }),
      create,
    ),

    on('GET', '/team/settings', settingsOf),
    on('PUT', '/team/settings', (session, { body }) => {
      changing(session, body.revision)
      // The session still holds the workspace under its old name, so the renamed one is put in its
      // place before the settings and their revision are computed.
      return settingsOf({ ...session, workspace: workspaces.rename(session.workspace, String(body.name)) })
    }),
    on('PUT', '/team/assignment', (session, { body }) => {
      const { records } = session
      changing(session, body.revision)
      const { member_id, position, weight } = body
      const member = records.get('member', member_id)
      // A request changes either the weight or the place; if both are sent, the weight wins and
      // the position is ignored.
      if (weight !== undefined) records.touch(member, { data: { ...member.data, weight } })
      else {
        const others = membersInOrder(records).filter(({ id }) => id !== member.id)
        // The wanted position counts from 1, the stored one from 0. Moving C to position 1 among
        // A, B, C takes C out, inserts it at index 0 and stores C 0, A 1, B 2. Everyone is
        // renumbered, so members without a position get one too.
        for (const [place, row] of others.toSpliced(Number(position) - 1, 0, member).entries())
          records.touch(row, { position: place })
      }
      return settingsOf(session)
    }),
    on('POST', '/team/operations', (session, { body, key }) =>
      told(
        operating.start(session, key, body, () => {
          changing(session, body.revision)
          const { action, member_id } = body as TeamOperation
          // Looks the member up at the start of a transfer, before the operation is recorded;
          // closing names no member.
          if (action === 'transfer') session.records.get('member', member_id)
          return { action, member_id }
        }),
      ),
    ),
    on('GET', '/team/operations/<key>', (session, { params }) => told(operating.find(session, params.key)), {
      evenClosed: true,
    }),
  ]
}
