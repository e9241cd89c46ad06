/*
 * Lets the user edit one group of conditions: whether any or all of them must hold, and the rows
 * themselves. No state is held here; an edit goes out through onChange as a copy of the group with
 * either mode or items replaced. The field list is settled first, because the type lookup, the
 * rows and the field of a newly added row all depend on it.
 */
import './condition-group.css'
import { automationCondition } from '#common/channels/flows/factories.ts'
import type { AutomationConditionGroup, AutomationResources } from '#common/channels/flows/records.ts'
import { automationLimits, conditionFieldType, MESSAGE_FIELD } from '#common/channels/flows/vocabularies.ts'
import { ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { NativeSelect } from '#ui/kit/parts/index.ts'
import { conditionKind } from './condition-kinds.tsx'

type ConditionGroupEditorProps = {
  group: AutomationConditionGroup
  onChange(group: AutomationConditionGroup): void
  resources: Pick<AutomationResources, 'fields' | 'channel' | 'tag'>
  /** Only the text of the message can be asked about. */
  ofMessage?: boolean
}

const messageFields = [{ key: MESSAGE_FIELD, name: '消息内容', type: 'string' }]
const FIRST_FIELD = 'remark_name'

export function ConditionGroupEditor({ group, onChange, resources, ofMessage = false }: ConditionGroupEditorProps) {
  // With ofMessage the resource fields are left out entirely. Otherwise dialog_source gets another
  // shown name but keeps its key, so conditions that refer to it still match.
  const fields = ofMessage
    ? messageFields
    : resources.fields.map(field => (field.key === 'dialog_source' ? { ...field, name: '对话来源' } : field))
  const typeOf = (key: string) => conditionFieldType(fields.find(field => field.key === key)?.type)
  const isKnown = fields.some(({ key }) => key === FIRST_FIELD)
  // A new row starts on remark_name if that is on offer, else on the first field. With an empty
  // list it is remark_name again, for which typeOf finds no field and passes undefined on.
  const firstField = isKnown ? FIRST_FIELD : (fields[0]?.key ?? FIRST_FIELD)
  return (
    <div className="condition-group">
      <p className="beside">
        满足条件
        <NativeSelect
          aria-label="满足条件"
          value={group.mode}
          onChange={({ target }) => onChange({ ...group, mode: target.value === 'all' ? 'all' : 'any' })}
        >
          <Options
            options={[
              ['any', '任一条件'],
              ['all', '满足所有条件'],
            ]}
          />
        </NativeSelect>
      </p>
      <ConditionRows
        conditions={group.items}
        fields={fields}
        kindOf={key => conditionKind(key, typeOf(key), resources)}
        added={() => automationCondition(firstField, 'eq', '')}
        most={automationLimits.conditions}
        labels={place => ({
          field: `条件字段 ${place}`,
          operator: `条件运算符 ${place}`,
          remove: `移除条件 ${place}`,
        })}
        onChange={items => onChange({ ...group, items })}
      />
    </div>
  )
}
