/*
 * Edits the settings for pushing to EC: company ID, interface, credentials and the field mapping.
 * The config belongs to the caller, and every change hands back a complete new one. Only the
 * position of the mapping being edited is kept here; it opens the dialog, whose entry is converted
 * from a stored row and back into one on confirm.
 */
import { useState } from 'react'
import type { WorkEcAttrRow, WorkEcConfig } from '#common/channels/open-platform/records.ts'
import { ecValueFields } from '#common/channels/open-platform/vocabulary.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { Field, Input, Radios } from '#ui/kit/parts/index.ts'
import { MappingDialog, type MappingEntry, MappingTable, newEntry, OutsideIdInput, valueText } from './mapping.tsx'

type WorkEcConfigFormProps = { value: WorkEcConfig; onChange(value: WorkEcConfig): void }

/**
 * Mappings that are shown but can't be edited; they aren't part of `client_attr_config` and don't
 * count towards its limit.
 */
const fixedRows = [
  ['phone', '电话'],
  ['wx', '微信'],
  ['name', '姓名'],
] as const
/**
 * The third item is the smallest number the input accepts: the source ID may be 0, while
 * `opt_user_id` starts at 1.
 */
const systemIds = [
  ['source_value', '来源ID', 0],
  ['opt_user_id', 'optUserId', 1],
] as const
const ofSystem = 'EC系统字段'

const credential = { maxLength: 512, autoComplete: 'off' }
/**
 * Spread after `credential`, so its own `autoComplete` wins over the `off` there.
 */
const secret = { ...credential, type: 'password', autoComplete: 'new-password' }

/**
 * Takes the place of all three credentials when nothing was kept for the newly chosen way of
 * signing in, so those of the other way don't stay in the config.
 */
const noSecrets = { token: '', app_id: '', app_secret: '' }

const labelOf = (key: string) => ecValueFields.find(([id]) => id === key)?.[1] ?? key

/**
 * The dialog works with strings, so a `field_id` of 42 becomes '42'. A row with a `value_key`
 * opens in field mode, any other in fixed mode.
 */
const entryOf = ({ field_name, field_id, value_key, value }: WorkEcAttrRow): MappingEntry => ({
  name: field_name,
  id: String(field_id),
  mode: value_key ? 'field' : 'fixed',
  key: value_key ?? '',
  text: value ?? '',
})
/**
 * Writes either `value_key` or `value`, never both, so changing the mode drops what the other mode
 * held. `Number` is sound here because the dialog's `isReady` has already required one to ten
 * digits.
 */
const rowOf = ({ name, id, mode, key, text }: MappingEntry): WorkEcAttrRow => ({
  field_name: name,
  field_id: Number(id),
  ...(mode === 'field' ? { value_key: key } : { value: text }),
})

/** Settings for creating customers in the CRM "EC". */
export function WorkEcConfigForm({ value, onChange }: WorkEcConfigFormProps) {
  // Merges over the `value` of this render, so fields that have to change together belong in one
  // call; a second call in the same event would overwrite the first.
  const change = (part: Partial<WorkEcConfig>) => onChange({ ...value, ...part })
  // Gives an input its value and change handler as a pair to spread. It is limited to the plain
  // text fields of the config.
  const text = (field: 'corp_id' | 'token' | 'app_id' | 'app_secret') => ({
    value: value[field],
    onChange: (event: { target: { value: string } }) => change({ [field]: event.target.value }),
  })
  const { auth_type, token, app_id, app_secret } = value
  // Called when the way of signing in changes, with the current way, its credentials and the next
  // way. What it returns for the next way is put into the config together with `auth_type`.
  const formerOf = useFormerContent<typeof noSecrets>()
  const rows = value.client_attr_config ?? []
  /** The index of the row being edited. `rows.length` adds a new one. */
  const [place, setPlace] = useState<number | null>(null)
  // Undefined both when the dialog is closed and when a row is being added; `place` tells the two
  // apart. Null closes the dialog, `rows.length` opens it with `newEntry`, and a smaller index
  // opens it with that row.
  const edited = place === null ? undefined : rows[place]

  // The dialog accepts an ID of one to ten digits that is at least 1 and not used by another
  // stored row. IDs are compared as numbers, so '007' clashes with a row holding 7. The row at
  // `place` is left out of that comparison, or an edited row could never keep its own ID.
  return (
    <div className="stack">
      <Field label="EC企业ID">
        <Input maxLength={20} placeholder="请输入EC企业ID" {...text('corp_id')} />
      </Field>
      <fieldset className="stack">
        <legend>选择要推送的接口</legend>
        <Radios
          label="选择要推送的接口"
          value={value.send_type}
          options={[
            { value: 'create_client', label: '新增客户' },
            { value: 'import_clue', label: '录入线索' },
          ]}
          onChange={send_type => change({ send_type })}
        />
      </fieldset>
      <fieldset className="stack">
        <legend>认证方式</legend>
        <Radios
          label="认证方式"
          value={auth_type}
          options={[
            { value: 'token', label: 'Token' },
            { value: 'app_id_and_app_secret', label: 'APP ID和APP Secret' },
          ]}
          onChange={next =>
            change({ auth_type: next, ...(formerOf(auth_type, { token, app_id, app_secret }, next) ?? noSecrets) })
          }
        />
      </fieldset>
      {auth_type === 'token' ? (
        <Field label="Token">
          <Input {...secret} placeholder="请输入Token" {...text('token')} />
        </Field>
      ) : (
        <>
          <Field label="APP ID">
            <Input {...credential} placeholder="请输入APP ID" {...text('app_id')} />
          </Field>
          <Field label="APP Secret">
            <Input {...secret} placeholder="请输入APP Secret" {...text('app_secret')} />
          </Field>
        </>
      )}
      <MappingTable
        label="EC字段映射"
        subject="EC字段"
        idTitle="EC工作台字段ID"
        count={rows.length}
        onAdd={() => setPlace(rows.length)}
        rows={[
          ...fixedRows.map(([id, label]) => ({ id, name: id, fieldId: ofSystem, value: valueText(label) })),
          ...systemIds.map(([key, label, min]) => ({
            id: key,
            name: label,
            fieldId: ofSystem,
            value: (
              <OutsideIdInput
                label={label}
                min={min}
                value={value.system_config[key]}
                onChange={id => change({ system_config: { ...value.system_config, [key]: id } })}
              />
            ),
          })),
          ...rows.map((row, at) => ({
            id: `row ${row.field_id}`,
            name: row.field_name,
            fieldId: row.field_id,
            value: row.value_key ? valueText(labelOf(row.value_key)) : row.value,
            edit: {
              name: row.field_name,
              onEdit: () => setPlace(at),
              // `toSpliced` returns a copy, so the array in the caller's config isn't altered.
              onRemove: () => change({ client_attr_config: rows.toSpliced(at, 1) }),
            },
          })),
        ]}
      />
      {value.send_type === 'import_clue' && <p className="quiet">录入线索接口尚未接通。</p>}
      <MappingDialog
        entry={place === null ? null : edited ? entryOf(edited) : newEntry}
        title={`${edited ? '编辑' : '添加'} EC字段`}
        nameLabel="EC字段"
        idLabel="EC工作台字段ID"
        idProps={{ inputMode: 'numeric', maxLength: 10 }}
        values={ecValueFields}
        isReady={({ name, id, mode, key, text }) =>
          name.trim() !== '' &&
          /^\d{1,10}$/.test(id) &&
          Number(id) >= 1 &&
          (mode === 'field' ? key !== '' : text !== '') &&
          !rows.some((row, at) => at !== place && row.field_id === Number(id))
        }
        onConfirm={entry => {
          // Replaces or appends with the same call. With three rows, place 1 swaps the second one,
          // while place 3 lies past the end, removes nothing and adds a fourth.
          if (place !== null) change({ client_attr_config: rows.toSpliced(place, 1, rowOf(entry)) })
          setPlace(null)
        }}
        onClose={() => setPlace(null)}
      />
    </div>
  )
}
