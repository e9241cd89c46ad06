/*
 * Edits an audience without holding any state: each control reports just the part it changed, and
 * the owner merges it. Accounts come first because the rest depends on them. A new set of accounts
 * empties the chosen customers, who belonged to the old set, and an empty set also switches back
 * to conditions.
 */
import type { MassAudience, OutreachResources } from '#common/channels/outreach.ts'
import { Field, Radios, Segments } from '#ui/kit/parts/index.ts'
import { MassConditions } from './conditions.tsx'
import { Contacts } from './contacts.tsx'
import { OutreachPicker } from './outreach-picker.tsx'

/**
 * The audience comes from the owner and returns through `onChange`, so a part that the owner
 * doesn't merge is not shown.
 */
type AudienceFieldsProps = {
  audience: MassAudience
  accounts: readonly { id: string; name: string }[]
  resources: OutreachResources
  /**
   * Fields left out of the part must keep their value. Going from accounts `a, b` to none sends
   * three fields together: no accounts, no customers and the selection `condition`.
   */
  onChange(part: Partial<MassAudience>): void
}

/** Who is written to: customers of some accounts, one by one or by conditions. */
export function AudienceFields({ audience, accounts, resources, onChange }: AudienceFieldsProps) {
  // Conditions and chosen customers are kept side by side; changing the selection clears neither,
  // so switching back shows the earlier choice.
  const { channel_ids, selection, condition_mode, conditions, customer_ids } = audience
  // Individual customers can be looked up only within accounts, so "指定用户" stays disabled until one
  // is chosen.
  const hasAccounts = channel_ids.length > 0
  return (
    <>
      <Field label="选择账号" hint="可多选，选中账号下的客户才会被筛选">
        <OutreachPicker
          label="请选择账号"
          choices={accounts}
          value={channel_ids}
          missing="账号已失效"
          onChange={ids =>
            onChange({
              channel_ids: ids,
              customer_ids: [],
              // Nobody can be picked of no account.
              ...(ids.length === 0 && { selection: 'condition' }),
            })
          }
        />
      </Field>
      <h3>选择用户</h3>
      <Segments<MassAudience['selection']>
        label="选择用户"
        value={selection}
        options={[
          { value: 'specific', label: '指定用户', disabled: !hasAccounts },
          { value: 'condition', label: '按条件筛选' },
        ]}
        onChange={next => onChange({ selection: next })}
      />
      {selection === 'specific' ? (
        <Contacts
          key={channel_ids.join()}
          channelIds={channel_ids}
          value={customer_ids}
          onChange={ids => onChange({ customer_ids: ids })}
        />
      ) : (
        <>
          <Radios<MassAudience['condition_mode']>
            label="条件关系"
            value={condition_mode}
            options={[
              { value: 'all', label: '全部条件满足' },
              { value: 'any', label: '任意条件满足' },
            ]}
            onChange={next => onChange({ condition_mode: next })}
          />
          <MassConditions
            conditions={conditions}
            resources={resources}
            onChange={next => onChange({ conditions: next })}
          />
        </>
      )}
    </>
  )
}
