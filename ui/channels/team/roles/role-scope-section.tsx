/*
 * Edits one data scope of a role, either for conversations or for customers: everything, or what
 * matches the chosen staff, groups, platforms and accounts. The scope comes in from the parent,
 * and an edit sends back a whole new scope, so nothing is kept here. Both kinds share the tabs and
 * the channel part, and differ in their words and in the staff part. The tabs are exported for
 * other two-way choices as well.
 */
import { isSelected, type RoleDataScope, type RolesAnswer, withSelected } from '#common/channels/team.ts'
import { type ChannelPlatform, channelPlatforms } from '#common/console/platforms.ts'
import { Checkbox, ChecklistPicker, Segments } from '#ui/kit/parts/index.ts'

type RoleScopeSectionProps = {
  /** Whose words the section uses. */
  of: 'conversation' | 'customer'
  scope: RoleDataScope
  answer: RolesAnswer
  onChange(scope: RoleDataScope): void
}

const words = {
  conversation: { title: '对话', all: '全部对话', specified: '指定对话' },
  customer: { title: '顾客', all: '全部顾客', specified: '指定顾客' },
}
/**
 * Platforms come as pairs and are reshaped once, at load, into the id and name objects that the
 * picker takes for groups and channels too.
 */
const platforms = channelPlatforms.map(([id, name]) => ({ id, name }))

/** Two tabs: everything, or what is chosen below. */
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

/** Which conversations or customers a member sees. */
export function RoleScopeSection({ of, scope, answer, onChange }: RoleScopeSectionProps) {
  const { title, all, specified } = words[of]
  // Copies the scope and replaces just the given keys. A switch to 'all' thus keeps the flags and
  // lists, and they show again on the way back to 'specified'.
  const change = (part: Partial<RoleDataScope>) => onChange({ ...scope, ...part })
  // Comparing with true makes an absent flag show as unchecked, and keeps the checkbox controlled
  // from the start.
  const flag = (label: string, key: 'unassigned' | 'mine' | 'served_by_me' | 'served_by_groups') => (
    <Checkbox label={label} checked={scope[key] === true} onChange={on => change({ [key]: on })} />
  )
  // A box that belongs to a list rather than to a flag. Whether it is ticked is worked out from
  // the scope by isSelected, and ticking goes through withSelected, so both must be given the same
  // list name.
  const listed = (label: string, list: 'group_ids' | 'platforms' | 'channel_ids') => (
    <Checkbox
      label={label}
      checked={isSelected(scope, list)}
      onChange={on => onChange(withSelected(scope, list, on))}
    />
  )
  // Edits the ids of one list, with a missing list shown as empty. The cast is there because the
  // computed key may name any of the three lists, whose element types differ; it changes nothing
  // at run time.
  const picker = (
    list: 'group_ids' | 'platforms' | 'channel_ids',
    placeholder: string,
    choices: typeof answer.groups,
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
  // Built once and placed in whichever branch is rendered: both kinds store their groups in
  // group_ids. For conversations the box beside it is tied to that list, for customers to the
  // served_by_groups flag.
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
            {picker('channel_ids', '请选择账号', answer.channels)}
          </div>
        </>
      )}
    </section>
  )
}
