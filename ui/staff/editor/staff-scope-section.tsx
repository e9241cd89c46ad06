/*
 * Edits where, when and for whom the AI works: its channels, its hours, the customers it doesn't
 * serve, and its role in a team. All values come from the form data and go back through change.
 * The weekly schedule and the role's description are shown only for the choices that need them.
 * The filter is stored in a shorter form than the shared condition rows use, so ExclusionFilter
 * translates in both directions.
 */
import { CircleQuestionMark, Plus } from 'lucide-react'
import type { StaffExclusionFilter } from '#common/staff/records.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, NativeSelect, Radios, ScrollTabs, Segments, Textarea, Tool } from '#ui/kit/parts/index.ts'
import { TEAM_ROLES } from '#ui/staff/shared/vocabularies.ts'
import { type Catalogue, RecordMultiSelect, type StaffForm } from '../shared/form.tsx'
import { SCOPE_TABS } from './places.ts'
import { WeeklySchedule } from './weekly-schedule.tsx'

type StaffScopeSectionProps = StaffForm & { channels: Catalogue }

/** The section "工作范围": channels, hours and customers. */
export function StaffScopeSection({ data, change, channels }: StaffScopeSectionProps) {
  // A role that isn't in TEAM_ROLES is shown as 'single'. The form data keeps the old value until
  // another role is chosen.
  const role = TEAM_ROLES.find(({ id }) => id === data.team_role)?.id ?? 'single'
  const formerOf = useFormerContent<string>()
  return (
    <ScrollTabs label="工作范围" tabs={SCOPE_TABS}>
      <section data-tab="channels" data-guide="channels" className="stack">
        <h3>接待渠道</h3>
        <RecordMultiSelect
          label="接待渠道"
          placeholder="请选择接待渠道"
          catalogue={channels}
          value={data.channel_ids}
          onChange={ids => change('channel_ids', ids)}
        />
      </section>

      <section data-tab="time" className="stack">
        <h3>服务时间</h3>
        <Segments
          label="服务时间"
          value={data.hours}
          options={[
            { value: 'all', label: '全天接待' },
            { value: 'weekly', label: '自定义接待' },
          ]}
          onChange={hours => change('hours', hours)}
        />
        {data.hours === 'weekly' && (
          <WeeklySchedule schedule={data.schedule} onChange={schedule => change('schedule', schedule)} />
        )}
      </section>

      <section data-tab="filter" className="stack">
        <h3>筛选顾客</h3>
        <ExclusionFilter filter={data.exclusion_filter} onChange={filter => change('exclusion_filter', filter)} />
      </section>

      <section data-tab="team" className="stack">
        <header>
          <h3>高级设置</h3>
          <p className="quiet">独立接待 / 多 AI 协作</p>
        </header>
        <Radios
          label="团队角色"
          value={role}
          options={TEAM_ROLES.map(({ id, label }) => ({ value: id, label }))}
          beside={id => {
            // The empty object keeps the destructuring from failing if no role has this id. The
            // button then has a label without a role name and no tip.
            const { label = '', help } = TEAM_ROLES.find(each => each.id === id) ?? {}
            return (
              <Tool label={`${label}说明`} tip={help}>
                <CircleQuestionMark className="icon" />
              </Tool>
            )
          }}
          onChange={next => {
            // Role and description are two form fields that have to change together, or the old
            // role's text would stay under the new one.
            change('team_role', next)
            // Here role is still the one being left, because it was read at this render. Its text
            // is handed over along with the new role, and the result fills the description. If
            // there is none, the description becomes ''.
            change('team_role_description', formerOf(role, data.team_role_description, next) ?? '')
          }}
        />
        {role === 'custom' && (
          <div className="staff-counted">
            <Textarea
              aria-label="团队角色专长"
              rows={4}
              maxLength={200}
              placeholder="描述越精准，系统的分配就越准确。"
              value={data.team_role_description}
              onChange={event => change('team_role_description', event.target.value)}
            />
            <small className="push quiet">{data.team_role_description.length}/200</small>
          </div>
        )}
      </section>
    </ScrollTabs>
  )
}

/**
 * The only kind of condition in this filter. Its value is true or null, where null means that
 * nothing is chosen yet. The select can't hold either, so they are mapped: true to 'yes', null to
 * '' and back. There is no choice for "no".
 */
const isLead: ConditionKind<true | null> = {
  operators: [['eq', '等于']],
  // Makes a new condition start without a choice, so the select shows "请选择".
  fresh: () => null,
  control: ({ value, place, onChange }) => (
    <NativeSelect
      aria-label={`第${place}条筛选值`}
      value={value ? 'yes' : ''}
      onChange={event => onChange(event.target.value ? true : null)}
    >
      <Options first="请选择" options={[['yes', '是']]} />
    </NativeSelect>
  ),
}
/**
 * Used for the first rule and for those added later. The object is shared, so changes must go into
 * copies.
 */
const newRule = { field: 'is_lead', value: null } as const

/**
 * Gets the whole filter each time, with mode and rules together.
 */
type ExclusionFilterProps = { filter: StaffExclusionFilter; onChange(filter: StaffExclusionFilter): void }

function ExclusionFilter({ filter, onChange }: ExclusionFilterProps) {
  // Without rules there is no relation to choose, so a single button replaces the rows. It starts
  // over with 'any': if the last rule of an 'all' filter is removed and a new one added, the mode
  // is 'any' again.
  if (filter.rules.length === 0)
    return (
      <Button variant="outline" className="start" onClick={() => onChange({ mode: 'any', rules: [newRule] })}>
        <Plus className="icon" />
        添加筛选
      </Button>
    )
  // The rows work with an operator, which the stored rules lack. It is added on the way in and
  // dropped on the way out: { field: 'is_lead', value: true } is shown with op 'eq' and stored
  // without it. A second operator or field would therefore be lost, unless the mapping in onChange
  // is extended as well.
  return (
    <>
      <div className="beside">
        以下顾客不接待
        <NativeSelect
          aria-label="筛选条件关系"
          value={filter.mode}
          onChange={event => onChange({ ...filter, mode: event.target.value === 'all' ? 'all' : 'any' })}
        >
          <Options
            options={[
              ['any', '任一条件'],
              ['all', '全部条件'],
            ]}
          />
        </NativeSelect>
      </div>
      <ConditionRows
        conditions={filter.rules.map(({ field, value }) => ({ field, op: 'eq', value }))}
        fields={[{ key: 'is_lead', name: '手动标记留资' }]}
        kindOf={() => isLead}
        added={() => ({ ...newRule, op: 'eq' })}
        most={Number.POSITIVE_INFINITY}
        labels={place => ({
          field: `第${place}条筛选字段`,
          operator: `第${place}条筛选运算符`,
          remove: `删除第${place}条筛选`,
        })}
        onChange={rows => onChange({ ...filter, rules: rows.map(({ value }) => ({ field: 'is_lead', value })) })}
      />
    </>
  )
}
