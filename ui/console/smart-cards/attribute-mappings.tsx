/*
 * Lets the user choose a field of the customer, a default card, and a card for certain values of
 * that field. It keeps no state of its own: everything is read from `data`, and edits leave
 * through the two callbacks. Until the chosen field is found in `fields`, only the field select is
 * shown.
 */
import { Plus, X } from 'lucide-react'
import type { ChangeEvent } from 'react'
import type { PlatformCard, SmartCardData, SmartCardMapping, SmartCardResources } from '#common/console/cards.ts'
import { Button, ChecklistPicker, Field, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { Options } from '../shared/options.tsx'
import { MOST_CARDS } from './smart-card.ts'

export type AttributeMappingsProps = {
  data: SmartCardData
  fields: SmartCardResources['fields']
  cards: readonly PlatformCard[]
  /**
   * Gets the raw event of the select, apart from `onChange`, because a new field has other values
   * and the mappings made for the old one no longer fit.
   */
  onField(event: ChangeEvent<HTMLSelectElement>): void
  onChange(part: Partial<SmartCardData>): void
}

/** Which card belongs to which values of a customer's field. */
export function AttributeMappings({ data, fields, cards, onField, onChange }: AttributeMappingsProps) {
  const { mappings } = data
  const field = fields.find(({ id }) => id === data.attribute_field_id)
  // The options serve as ids in the picker, so duplicates are dropped: ['a', 'b', 'a'] becomes
  // ['a', 'b']. Without a field the set is empty.
  const options = [...new Set(field?.options)]
  // Merges a part into the mapping at one place and leaves the others as they are. put(1, {
  // card_id: 'x' }) changes the card of the second mapping and keeps its values.
  const put = (place: number, part: Partial<SmartCardMapping>) =>
    onChange({ mappings: mappings.map((mapping, at) => (at === place ? { ...mapping, ...part } : mapping)) })
  const cardSelect = (label: string, value: string, change: (id: string) => void) => (
    <NativeSelect aria-label={label} value={value} onChange={event => change(event.target.value)}>
      <Options first="请选择卡片" options={cards.map(({ id, name }) => [id, name])} />
    </NativeSelect>
  )
  // Chosen values are stored in the order of `options`, not of the clicks: choosing c and then a
  // stores ['a', 'c']. Values that the field no longer offers drop out with the next change.
  return (
    <>
      <Field label="顾客属性字段 *">
        <NativeSelect value={data.attribute_field_id} onChange={onField}>
          <Options first="请选择顾客属性字段" options={fields.map(({ id, name }) => [id, name])} />
        </NativeSelect>
      </Field>
      {field && (
        <fieldset className="stack mappings">
          <legend>字段值映射 *</legend>
          <div className="mapping">
            <span>默认值</span>
            {cardSelect('默认值对应卡片', data.default_card_id, id => onChange({ default_card_id: id }))}
          </div>
          {mappings.map((mapping, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: mappings are told apart by their place alone
            <div key={place} className="mapping">
              <ChecklistPicker
                label={`映射字段值 ${place + 1}`}
                options={options.map(option => ({ id: option, name: option }))}
                value={mapping.values}
                onChange={chosen => put(place, { values: options.filter(option => chosen.includes(option)) })}
              />
              {cardSelect(`映射对应卡片 ${place + 1}`, mapping.card_id, card_id => put(place, { card_id }))}
              <RemoveTool
                label={`移除映射 ${place + 1}`}
                onClick={() => onChange({ mappings: mappings.toSpliced(place, 1) })}
              >
                <X className="icon" />
              </RemoveTool>
            </div>
          ))}
          <Button
            variant="outline"
            size="sm"
            className="start"
            disabled={mappings.length >= MOST_CARDS}
            onClick={() => onChange({ mappings: [...mappings, { values: [], card_id: '' }] })}
          >
            <Plus className="icon" />
            添加
          </Button>
        </fieldset>
      )}
    </>
  )
}
