/*
 * Renders the whole form for a role's permissions: which conversations and customers it covers,
 * which customer fields are hidden, which comment accounts and which menus it gets. It holds no
 * state of its own: what is shown is derived from data, and an edit goes out through change as a
 * partial holding the complete new value of the keys it touches. The parent has to merge that
 * partial into data and pass it back, or the controls won't move. The choices for groups, channels
 * and fields come from answer.
 */
import type { CommentPlatform } from '#common/channels/comments.ts'
import {
  type CommentScope,
  hiddenFieldChoices,
  type PermissionMenu,
  ROLE_MENU_TREE,
  type RoleData,
  type RolesAnswer,
  shownHiddenFields,
} from '#common/channels/team.ts'
import { Checkbox, ChecklistPicker, Radios } from '#ui/kit/parts/index.ts'
import { RoleScopeSection, ScopeTabs } from './role-scope-section.tsx'

type RoleFieldsProps = { data: RoleData; answer: RolesAnswer; change(part: Partial<RoleData>): void }

const commentPlatforms = [
  ['xiaohongshu', '小红书'],
  ['wx_video', '视频号'],
] as const

/** Everything that a role decides. */
export function RoleFields({ data, answer, change }: RoleFieldsProps) {
  // Missing lists count as empty here, so the code below can copy and search them without checks.
  const { conversation, customer, hidden_fields = [], menus = [] } = data
  const hidden = shownHiddenFields(hidden_fields)
  // A stored field_mode wins. Without one the mode follows from the list: one hidden field gives
  // 'specified', none gives 'all'.
  const mode = data.field_mode ?? (hidden.length > 0 ? 'specified' : 'all')
  // Sends the full new menu list, never a difference: with ['a'], turning 'b' on sends ['a', 'b'],
  // and turning 'a' off then sends ['b']. The old array isn't mutated.
  const toggle = (menu: PermissionMenu, on: boolean) =>
    change({ menus: on ? [...menus, menu] : menus.filter(each => each !== menu) })
  // A platform with no stored scope reads as all accounts, so a role without comments shows 'all'
  // on both tabs.
  const commentsOf = (platform: CommentPlatform): CommentScope => data.comments?.[platform] ?? { mode: 'all' }
  // Merges on two levels, so that neither the other platform nor the rest of this scope is lost.
  // With no comments stored, setting wx_video to 'specified' sends { wx_video: { mode: 'specified'
  // } }, and xiaohongshu stays absent. Going back to 'all' keeps channel_ids, so the chosen
  // accounts are there again if the user returns to 'specified'.
  const changeComments = (platform: CommentPlatform, part: Partial<CommentScope>) =>
    change({ comments: { ...data.comments, [platform]: { ...commentsOf(platform), ...part } } })

  return (
    <>
      <RoleScopeSection
        of="conversation"
        scope={conversation}
        answer={answer}
        onChange={scope => change({ conversation: scope })}
      />
      <RoleScopeSection
        of="customer"
        scope={customer}
        answer={answer}
        onChange={scope => change({ customer: scope })}
      />
      <section className="stack" aria-label="顾客信息数据权限">
        <h3>顾客信息数据权限</h3>
        <p className="quiet">可以查看顾客的哪些信息</p>
        <Radios
          label="可以查看顾客的哪些信息"
          value={mode}
          options={[
            { value: 'all', label: '顾客所有信息' },
            { value: 'specified', label: '顾客指定信息' },
          ]}
          onChange={next =>
            change(next === 'all' ? { field_mode: 'all', hidden_fields: [] } : { field_mode: 'specified' })
          }
        />
        {(mode === 'specified' || hidden.length > 0) && (
          <div className="chosen">
            <span>以下字段加密</span>
            <ChecklistPicker
              label="以下字段加密"
              placeholder="请选择需要加密的字段"
              options={hiddenFieldChoices(answer.fields)}
              value={hidden}
              onChange={keys => change({ hidden_fields: keys })}
              empty="暂无可选项"
              missing="字段已失效"
            />
          </div>
        )}
      </section>
      <section className="stack" aria-label="评论">
        <h3>评论</h3>
        {commentPlatforms.map(([platform, name]) => {
          // Read through the default, so a platform absent from data still has a mode for its
          // tabs. The account picker offers just the channels of this same platform.
          const scope = commentsOf(platform)
          return (
            <div key={platform} className="stack">
              <h4>{name}</h4>
              <ScopeTabs
                title={`评论：${name}`}
                all="全部账号"
                specified="指定账号"
                value={scope.mode}
                onChange={mode => changeComments(platform, { mode })}
              />
              {scope.mode === 'specified' && (
                <ChecklistPicker
                  label={`${name}账号`}
                  placeholder="请选择账号"
                  options={answer.channels.filter(channel => channel.platform === platform)}
                  value={scope.channel_ids ?? []}
                  onChange={channel_ids => changeComments(platform, { channel_ids })}
                  empty="暂无可选项"
                  missing="账号已失效"
                />
              )}
            </div>
          )
        })}
      </section>
      <section className="stack" aria-label="菜单权限">
        <h3>菜单权限</h3>
        <p className="quiet">查看和管理设置项</p>
        {ROLE_MENU_TREE.map(group => (
          <fieldset key={group.name} className="menus">
            <legend>{group.name}</legend>
            {group.menus.map(([menu, label]) => (
              <Checkbox key={menu} label={label} checked={menus.includes(menu)} onChange={on => toggle(menu, on)} />
            ))}
          </fieldset>
        ))}
      </section>
    </>
  )
}
