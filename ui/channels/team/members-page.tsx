/*
 * Shows the member list with a group filter beside it, and opens the dialogs for adding and
 * editing. The chosen group is part of the list's key, so picking another one loads another list,
 * while the last answer keeps supplying the groups, counts and rights. An opened dialog is
 * described by one piece of state whose counter serves as the React key. After a save the dialog
 * closes, then members and roles are refreshed, and the notice comes last.
 */
import { Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import type { TeamMember, TeamMemberPage } from '#common/channels/team.ts'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { useConsoleRefreshOf } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, queryOf } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  FailedFace,
  Failure,
  LoadingFace,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  PageHead,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { GroupDialog, MemberDialog } from './member-dialogs.tsx'
import { useRoles } from './roles-page.tsx'
import './team.css'

/**
 * Used both as the limit of the request and as the page size of the list hook. The two have to
 * agree, or offsets would skip or repeat members. Page controls appear only above this total: 100
 * members get a plain count, 101 get the foot.
 */
const PAGE = 100
/**
 * Each entry holds the value for the filter, the label, and the key in counts. The first two
 * differ for everybody, whose filter is empty but whose count is stored under "all".
 */
const everybody = [
  ['', '全部客服', 'all'],
  ['ungrouped', '未分组', 'ungrouped'],
] as const

/** `opening` counts, so that each opening mounts a new form. */
type Editing = { opening: number; what: 'group' } | { opening: number; what: 'member'; member: TeamMember | null }

/** Long texts are cut off, with the whole text in a tooltip. */
const words = (title: string, width: string, text: (member: TeamMember) => string): Column<TeamMember> => ({
  title,
  width,
  className: 'cut',
  // The text is computed for both places, so the tooltip can't differ from the cell.
  cell: member => <span title={text(member)}>{text(member)}</span>,
})

/** The members who answer customers. */
export function MembersPage() {
  // Empty means no filter. Otherwise it is "ungrouped" or the id of a group.
  const [group, setGroup] = useState('')
  const list = usePagedList<TeamMember, TeamMemberPage>({
    key: ['members', 'team', group],
    // Reads group from the same render as the key above. A further filter would have to be added
    // to both, or answers for different filters would share one entry.
    read: offset => customerRequest('GET', `/team/members${queryOf({ offset, limit: PAGE, group_id: group })}`),
    size: PAGE,
  })
  // Keeps the groups visible while another group's members are loading.
  const known = useLastShown(list.answer)
  // The defaults cover the time before the first answer. The hooks below have to run then too, so
  // they can't wait behind an early return.
  const { groups = [], counts = {}, can_manage = false } = known ?? {}
  // Roles are requested only once an answer has said that the user can manage members. Until they
  // have arrived the button for adding is disabled, as the form takes its default role from them
  // on mounting.
  const roles = useRoles(can_manage)
  const refreshOf = useConsoleRefreshOf()
  // One mutex for both dialogs, so a save in one also counts as busy in the other.
  const mutex = useAlone()
  const [editing, setEditing] = useState<Editing | null>(null)
  // Editing is null as soon as a dialog closes. The last value keeps the dialog mounted with its
  // content, so that only its open flag changes.
  const last = useLastShown(editing)
  // Counts from the last opening and not from editing, which is null between two dialogs.
  // Otherwise each opening would be number 1 and would reuse the key, and so the old form. As it
  // is, the first gets 1 and the next 2.
  const opening = (last?.opening ?? 0) + 1

  // Closes first, so the user doesn't wait for the refreshes. The notice follows both of them,
  // when the lists already contain the change.
  async function saved(notice: string) {
    setEditing(null)
    await refreshOf('members')
    await refreshOf('roles')
    toast.success(notice)
  }
  // For real groups the id serves as filter and as count key. A group without a count shows 0.
  const entries = [...everybody, ...groups.map(({ id, name }) => [id, name, id] as const)]
  // Falls back to the general title if the chosen group is no longer among the groups.
  const title = entries.find(([id]) => id === group)?.[1] ?? '客服列表'

  // The group's name isn't part of a member, so it is looked up by id. An id that isn't found
  // among the groups reads the same as no group. An empty nickname or phone number shows a dash.
  const columns: Column<TeamMember>[] = [
    words('姓名', '24%', ({ name }) => name),
    words('昵称', '18%', ({ nickname }) => nickname || '—'),
    { title: '手机号', className: 'one-line', cell: ({ phone }) => phone || '—' },
    words('角色', '20%', ({ role_name }) => role_name),
    words('客服组', '18%', ({ group_id }) => groups.find(({ id }) => id === group_id)?.name ?? '未分组'),
    {
      title: '操作',
      // The member is stored in editing as it is now, so a refresh behind the open dialog doesn't
      // exchange its version.
      cell: member =>
        can_manage && (
          <Menu>
            <MenuTrigger asChild>
              <Button variant="ghost" size="icon" aria-label={`${member.name}操作`}>
                <Ellipsis className="icon" />
              </Button>
            </MenuTrigger>
            <MenuContent align="end">
              <MenuItem onSelect={() => setEditing({ opening, what: 'member', member })}>编辑</MenuItem>
            </MenuContent>
          </Menu>
        ),
    },
  ]

  // Only the first load can replace the whole page. Once there has been an answer, the groups stay
  // and the table deals with loading and failures itself.
  if (!known) {
    if (list.loading) return <LoadingFace label="正在加载客服列表…" />
    return <FailedFace title="客服列表没有加载出来" text={list.failure} onRetry={list.retry} />
  }
  return (
    <section className="team-page stack" aria-label="客服列表">
      <PageHead title="客服列表" />
      <div className="two-columns">
        <nav className="stack team-groups scrolls" aria-label="分组列表">
          <header className="beside">
            <h2>分组列表</h2>
            {can_manage && (
              <Tool label="添加分组" className="push" onClick={() => setEditing({ opening, what: 'group' })}>
                <Plus className="icon" />
              </Tool>
            )}
          </header>
          {entries.map(([id, name, counted]) => (
            <button
              key={id}
              type="button"
              className="row"
              aria-current={id === group || undefined}
              onClick={() => setGroup(id)}
            >
              <span className="cut">{name}</span>
              <span className="push quiet">{counts[counted] ?? 0}</span>
            </button>
          ))}
        </nav>
        <div className="team-main">
          <header className="beside">
            <h2 className="cut">{title}</h2>
            {can_manage && (
              <Button
                className="push"
                disabled={!roles.data}
                onClick={() => setEditing({ opening, what: 'member', member: null })}
              >
                <Plus className="icon" />
                添加客服
              </Button>
            )}
          </header>
          {roles.error && !roles.data && (
            <Failure
              title={`角色列表加载失败：${roles.error.message}`}
              action={
                <Button variant="outline" size="sm" onClick={() => void roles.refetch()}>
                  重试
                </Button>
              }
            />
          )}
          <RecordTable label="客服" list={list} columns={columns} empty="暂无客服" loadingText="正在加载客服列表…" />
          {list.total > PAGE && <ListFoot {...list} />}
          {list.answer && list.total <= PAGE && <p className="small quiet total">共{list.total}条记录</p>}
        </div>
      </div>
      {last?.what === 'member' && (
        <MemberDialog
          key={last.opening}
          open={editing !== null}
          member={last.member}
          groups={groups}
          roles={roles.data?.items ?? []}
          mutex={mutex}
          onClose={() => setEditing(null)}
          onSaved={() => void saved(last.member ? '保存成功' : '添加成功')}
        />
      )}
      {last?.what === 'group' && (
        <GroupDialog
          key={last.opening}
          open={editing !== null}
          mutex={mutex}
          onClose={() => setEditing(null)}
          onSaved={() => void saved('添加成功')}
        />
      )}
    </section>
  )
}
