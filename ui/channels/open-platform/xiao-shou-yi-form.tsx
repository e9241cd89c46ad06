/*
 * Edits the settings for 销售易: credentials, field mapping and the activity record. The caller owns
 * the config and receives a complete new one on every change, while the position of the mapping
 * being edited is kept here. Most mappings go through the dialog, but channel rows are typed
 * straight into the table. The values on offer combine a fixed list with the customer's own fields
 * from the catalogue.
 */
import { useState } from 'react'
import { isChannelRow } from '#common/channels/open-platform/form.ts'
import type { XiaoShouYiAttrRow, XiaoShouYiConfig } from '#common/channels/open-platform/records.ts'
import { salesValueFields } from '#common/channels/open-platform/vocabulary.ts'
import { Checkbox, Field, Input, Radios } from '#ui/kit/parts/index.ts'
import { MappingDialog, type MappingEntry, MappingTable, newEntry, OutsideIdInput, valueText } from './mapping.tsx'
import { usePushFieldCatalog } from './push-field-editor.tsx'

type XiaoShouYiConfigFormProps = {
  value: XiaoShouYiConfig
  onChange(value: XiaoShouYiConfig): void
  /** False while the sheet is closed: its lists aren't loaded then. */
  active: boolean
}

/**
 * The optional third item is the input type. Where it is present the field is masked and marked
 * `new-password`; the others get autocomplete `off`.
 */
const credentials = [
  ['client_id', 'Client ID'],
  ['client_secret', 'Client Secret', 'password'],
  ['username', '用户名'],
  ['password', '密码', 'password'],
  ['security_token', 'Security Token', 'password'],
  ['uri', 'URI'],
] as const
const fixedRows = [
  ['name', '姓名'],
  ['tel', '电话'],
] as const
const subject = '销售易字段'
const idLabel = '销售易字段ID'

/**
 * Here a non-empty `fixed_value` decides the mode, and a row without one opens in field mode.
 */
const entryOf = ({ field_name, field_id, value_key, fixed_value }: XiaoShouYiAttrRow): MappingEntry => ({
  name: field_name,
  id: field_id,
  mode: fixed_value ? 'fixed' : 'field',
  key: value_key ?? '',
  text: fixed_value ?? '',
})
/**
 * IDs stay strings, so they may contain letters or be empty. Only the value of the chosen mode is
 * written.
 */
const rowOf = ({ name, id, mode, key, text }: MappingEntry): XiaoShouYiAttrRow => ({
  field_name: name,
  field_id: id,
  ...(mode === 'field' ? { value_key: key } : { fixed_value: text }),
})

/** Settings for creating leads in the CRM "销售易". */
export function XiaoShouYiConfigForm({ value, onChange, active }: XiaoShouYiConfigFormProps) {
  // Loads the catalogue only while the sheet is open. If that fails, the fixed values can still be
  // chosen and the dialog shows the error.
  const catalog = usePushFieldCatalog(active)
  const [place, setPlace] = useState<number | null>(null)
  const { default_config: defaults, xiao_shou_yi_attr_config: rows } = value
  const edited = place === null ? undefined : rows[place]
  const change = (part: Partial<XiaoShouYiConfig>) => onChange({ ...value, ...part })
  // `default_config` is replaced as a whole by `change`, so its other settings have to be spread
  // in here or they would be lost.
  const changeDefaults = (part: Partial<typeof defaults>) => change({ default_config: { ...defaults, ...part } })
  // Replaces the row at `at`; an index equal to `rows.length` appends instead.
  const put = (at: number, row: XiaoShouYiAttrRow) => change({ xiao_shou_yi_attr_config: rows.toSpliced(at, 1, row) })

  // Only custom fields are taken from the catalogue. The list is empty until it has loaded.
  const ownFields = catalog.data?.items.filter(({ is_custom }) => is_custom) ?? []
  const values = [...salesValueFields, ...ownFields.map(({ key, display_name }) => [key, display_name] as const)]
  // A custom field's key is shown as it is until the catalogue supplies its name. If a key occurs
  // twice, the label from `salesValueFields` wins because it comes first.
  const labelOf = (key: string) => values.find(([id]) => id === key)?.[1] ?? key

  // A channel row has no edit or remove tools; its name and ID are changed in these inputs, and
  // each keystroke puts a new row in the config.
  const channelInput = (row: XiaoShouYiAttrRow, at: number, field: 'field_name' | 'field_id', title: string) => (
    <Input
      aria-label={`${labelOf(row.value_key ?? '')}${title}`}
      placeholder="请输入"
      maxLength={160}
      value={row[field]}
      onChange={event => put(at, { ...row, [field]: event.target.value })}
    />
  )
  // Rows with a `value_key` are keyed by it rather than by the ID, so typing a new ID doesn't
  // remount the input and lose the focus. Rows without one add their index, since several may have
  // an empty ID: two such rows at 3 and 4 still get different keys. The dialog likewise lets an ID
  // be empty and checks only filled ones against the other rows. `taken` lists the value keys
  // already in use, skipping rows that have none.
  return (
    <div className="stack">
      <fieldset className="stack">
        <legend>推送对象</legend>
        <Radios
          label="推送对象"
          value="lead"
          options={[{ value: 'lead', label: '创建销售线索', disabled: true }]}
          onChange={() => {}}
        />
      </fieldset>
      {credentials.map(([field, label, type]) => (
        <Field key={field} label={label}>
          <Input
            type={type}
            autoComplete={type ? 'new-password' : 'off'}
            maxLength={512}
            placeholder={`请输入 ${label}`}
            value={value[field]}
            onChange={event => change({ [field]: event.target.value })}
          />
        </Field>
      ))}
      <fieldset className="stack">
        <legend>字段映射</legend>
        <MappingTable
          label="字段映射"
          subject={subject}
          idTitle={idLabel}
          count={rows.length}
          onAdd={() => setPlace(rows.length)}
          rows={[
            ...fixedRows.map(([id, label]) => ({ id, name: label, fieldId: id, value: valueText(label) })),
            {
              id: 'entityType',
              name: '业务类型',
              fieldId: 'entityType',
              value: (
                <OutsideIdInput
                  label="业务类型"
                  value={defaults.entityType}
                  onChange={entityType => changeDefaults({ entityType })}
                />
              ),
            },
            ...rows.map((row, at) => ({
              id: `row ${row.value_key ?? row.field_id} ${row.value_key ? '' : at}`,
              name: isChannelRow(row) ? channelInput(row, at, 'field_name', subject) : row.field_name,
              fieldId: isChannelRow(row) ? channelInput(row, at, 'field_id', idLabel) : row.field_id,
              value: row.value_key ? valueText(labelOf(row.value_key)) : row.fixed_value,
              edit: isChannelRow(row)
                ? undefined
                : {
                    name: row.field_name,
                    onEdit: () => setPlace(at),
                    onRemove: () => change({ xiao_shou_yi_attr_config: rows.toSpliced(at, 1) }),
                  },
            })),
          ]}
        />
      </fieldset>
      <Checkbox
        label="推送聊天记录到活动记录"
        checked={defaults.enable_activity_record}
        onChange={on => {
          // Both activity settings are removed whichever way the box is switched, so ticking it
          // again starts with empty inputs. The two unused names exist only to leave those keys
          // out of `rest`.
          const { type: _, belongId: __, ...rest } = defaults
          change({ default_config: { ...rest, enable_activity_record: on } })
        }}
      />
      {defaults.enable_activity_record && (
        <>
          <p className="quiet">活动内容：Morvia字段 - 聊天记录</p>
          <Field label="活动类型ID">
            <Input
              maxLength={160}
              value={defaults.type ?? ''}
              onChange={event => changeDefaults({ type: event.target.value })}
            />
          </Field>
          <Field label="活动记录所属对象ID">
            <OutsideIdInput
              label="活动记录所属对象ID"
              value={defaults.belongId}
              onChange={belongId => changeDefaults({ belongId })}
            />
          </Field>
        </>
      )}
      <p className="quiet">销售易服务尚未接通，当前配置不会发送。</p>
      <MappingDialog
        entry={place === null ? null : edited ? entryOf(edited) : newEntry}
        title={`${edited ? '编辑' : '添加'}${subject}`}
        nameLabel={subject}
        idLabel={idLabel}
        idProps={{ maxLength: 160 }}
        values={values}
        taken={rows.flatMap(({ value_key }) => value_key ?? [])}
        trouble={catalog.error?.message}
        isReady={({ name, id, mode, key, text }) =>
          name.trim() !== '' &&
          (mode === 'field' ? key !== '' : text.trim() !== '') &&
          (id === '' || !rows.some((row, at) => at !== place && row.field_id === id))
        }
        onConfirm={entry => {
          // `place` is still the index chosen on opening: a stored row is replaced, and
          // `rows.length` appends. Clearing it afterwards closes the dialog.
          if (place !== null) put(place, rowOf(entry))
          setPlace(null)
        }}
        onClose={() => setPlace(null)}
      />
    </div>
  )
}
