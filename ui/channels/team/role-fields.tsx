/*
 * Draws the permissions of a role as a controlled form: visible conversations and customers,
 * encrypted customer fields, comment accounts and menus. It keeps no draft of its own; each input
 * builds the new value from the current data and passes it up through change. Conversations and
 * customers share one section component that differs in labels and in the choices about staff.
 * Missing parts of the data are read as defaults and are written only when the user changes them.
 */
import type { CommentPlatform } from '#common/channels/comments.ts'
import {
  type CommentScope,
  hiddenFieldChoices,
  isSelected,
  type PermissionMenu,
  ROLE_MENU_TREE,
  type RoleData,
  type RoleDataScope,
  type RolesAnswer,
  shownHiddenFields,
  withSelected,
} from '#common/channels/team.ts'
import { type ChannelPlatform, channelPlatforms } from '#common/console/platforms.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { accountsApart } from '#ui/console/shared/namesakes.ts'
import { Checkbox, ChecklistPicker, Radios, Segments } from '#ui/kit/parts/index.ts'

/**
 * A part passed to change replaces whole top-level entries of the data. Nested values such as
 * comments therefore have to be passed complete.
 */
type RoleFieldsProps = { data: RoleData; answer: RolesAnswer; change(part: Partial<RoleData>): void }

/**
 * The ids are the keys in the role's comments and are also compared with the platform of each
 * account. The order is the order on the page.
 */
const commentPlatforms = [
  ['xiaohongshu', '小红书'],
  ['wx_video', '视频号'],
] as const

/** The permissions of a role. */
export function RoleFields({ data, answer, change }: RoleFieldsProps) {
  const { conversation, customer, hidden_fields = [], menus = [] } = data
  // What the picker shows as chosen. The unfiltered list is still the one handed on when the mode
  // changes.
  const hidden = shownHiddenFields(hidden_fields)
  const formerOf = useFormerContent<string[]>()
  // Data without a field_mode gets one from its content: one shown hidden field gives "specified",
  // none gives "all".
  const mode = data.field_mode ?? (hidden.length > 0 ? 'specified' : 'all')
  // Switching on appends without looking for a duplicate, which is enough because only an
  // unchecked box can be switched on. Switching off removes every occurrence.
  const toggle = (menu: PermissionMenu, on: boolean) =>
    change({ menus: on ? [...menus, menu] : menus.filter(each => each !== menu) })
  // A platform without an entry allows all accounts.
  const commentsOf = (platform: CommentPlatform): CommentScope => data.comments?.[platform] ?? { mode: 'all' }
  // Copies each level, so the other platform and the other part of the scope are kept. Going from
  // specified accounts to all and back thus brings back the chosen accounts, since only the mode
  // is replaced.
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
          onChange={next => {
            // Hands over the mode being left with its fields, and asks for what belonged to the
            // mode being entered. If there is nothing, the current fields are used.
            const former = formerOf(mode, hidden_fields, next) ?? hidden_fields
            // Choosing all information has to empty the list as well, or fields would stay
            // encrypted and the picker, which also appears for a list that isn't empty, would
            // remain on screen.
            change({ field_mode: next, hidden_fields: next === 'all' ? [] : former })
          }}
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

type RoleScopeSectionProps = {
  /** Determines the labels. */
  of: 'conversation' | 'customer'
  scope: RoleDataScope
  /**
   * Supplies the groups and accounts to choose from. The platforms come from a constant instead.
   */
  answer: RolesAnswer
  /**
   * Receives the complete scope, not just the changed part.
   */
  onChange(scope: RoleDataScope): void
}

/**
 * The keys are the values of the section's "of" property, so a further kind of scope needs an
 * entry here.
 */
const words = {
  conversation: { title: '对话', all: '全部对话', specified: '指定对话' },
  customer: { title: '顾客', all: '全部顾客', specified: '指定顾客' },
}
/**
 * Turned from pairs into the objects with id and name that the picker takes.
 */
const platforms = channelPlatforms.map(([id, name]) => ({ id, name }))

/** A choice between everything and a selection. */
export const ScopeTabs = ({
  title,
  all,
  specified,
  value,
  onChange,
}: {
  title: string
  all: string
  specified: string
  /**
   * Controlled by the caller: a click only reports the mode, and the tabs move when the new value
   * comes back.
   */
  value: 'all' | 'specified'
  onChange(mode: 'all' | 'specified'): void
}) => (
  <Segments
    label={title}
    value={value}
    options={[
      { value: 'all', label: all },
      { value: 'specified', label: specified },
    ]}
    onChange={onChange}
  />
)

/** Which conversations or customers a role can see. */
export function RoleScopeSection({ of, scope, answer, onChange }: RoleScopeSectionProps) {
  const { title, all, specified } = words[of]
  // Merges into the current scope. Switching to everything replaces only the mode, so the detailed
  // choices are still there after switching back.
  const change = (part: Partial<RoleDataScope>) => onChange({ ...scope, ...part })
  // For choices stored as a plain boolean. A missing value shows as unchecked, and unchecking
  // stores false and doesn't remove the key.
  const flag = (label: string, key: 'unassigned' | 'mine' | 'served_by_me' | 'served_by_groups') => (
    <Checkbox label={label} checked={scope[key] === true} onChange={on => change({ [key]: on })} />
  )
  // For choices that have a list behind them. Whether one is checked is worked out from the scope
  // by isSelected, and withSelected returns a whole new scope, which is why this calls onChange
  // directly.
  const listed = (label: string, list: 'group_ids' | 'platforms' | 'channel_ids') => (
    <Checkbox
      label={label}
      checked={isSelected(scope, list)}
      onChange={on => onChange(withSelected(scope, list, on))}
    />
  )
  // Changes only its own list in the scope and can be used whether or not the checkbox beside it
  // is checked. The cast is for the type checker: ids are plain strings, while the platforms list
  // wants the narrower type.
  const picker = (
    list: 'group_ids' | 'platforms' | 'channel_ids',
    placeholder: string,
    choices: readonly { id: string; name: string }[],
  ) => (
    <ChecklistPicker
      label={`${title}：${placeholder}`}
      placeholder={placeholder}
      options={choices}
      value={scope[list] ?? []}
      onChange={ids => change({ [list]: ids as ChannelPlatform[] })}
      empty="暂无可选项"
      missing={list === 'group_ids' ? '分组已失效' : '账号已失效'}
    />
  )
  // Used in both branches below, of which only one is drawn. For conversations it sits beside a
  // checkbox tied to the group list itself, for customers beside the separate served_by_groups
  // flag.
  const groups = picker('group_ids', '请选择分组', answer.groups)
  return (
    <section className="stack" aria-label={title}>
      <h3>{title}</h3>
      <ScopeTabs title={title} all={all} specified={specified} value={scope.mode} onChange={mode => change({ mode })} />
      {scope.mode === 'specified' && (
        <>
          <h4>按人工客服划分</h4>
          {of === 'conversation' ? (
            <>
              {flag('未分配', 'unassigned')}
              {flag('分配给我的', 'mine')}
              <div className="chosen">
                {listed('指定客服组', 'group_ids')}
                {groups}
              </div>
            </>
          ) : (
            <>
              {flag('我接待过的', 'served_by_me')}
              <div className="chosen">
                {flag('客服组接待过的', 'served_by_groups')}
                {groups}
              </div>
            </>
          )}
          <h4>按渠道账号划分</h4>
          <div className="chosen">
            {listed('指定渠道', 'platforms')}
            {picker('platforms', '请选择渠道', platforms)}
          </div>
          <div className="chosen">
            {listed('指定账号', 'channel_ids')}
            {picker('channel_ids', '请选择账号', accountsApart(answer.channels))}
          </div>
        </>
      )}
    </section>
  )
}
