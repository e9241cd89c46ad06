/*
 * Edits one smart card, new or stored, as a draft. Choices that others depend on go through
 * `choose`, which also resets those others; the remaining inputs go through `change`. The form
 * opens up in steps: a platform reveals account and type, and these two reveal the sending mode
 * and the cards, which come from a catalog requested for that account and type. The save button
 * and the editor guard share one `save`.
 */
import { Plus, X } from 'lucide-react'
import type { ChangeEvent } from 'react'
import {
  CARD_TYPE_LABELS,
  type PlatformCard,
  type SmartCard,
  type SmartCardData,
  type SmartCardMapping,
  type SmartCardResources,
} from '#common/console/cards.ts'
import {
  Button,
  Checkbox,
  ChecklistPicker,
  Field,
  Input,
  NativeSelect,
  RemoveTool,
  SideSheetFooter,
  SideSheetTitle,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { CardCatalogNotice, useCardCatalog } from '../shared/card-catalog.tsx'
import { useGuardedEditor } from '../shared/editors/editor-guard.tsx'
import { useRecordDraft } from '../shared/editors/use-record-draft.ts'
import { Options } from '../shared/options.tsx'
import type { useRecordWrites } from '../shared/requests/use-record-writes.ts'
import { MOST_CARDS, SEND_MODES, SMART_CARD_PLATFORMS, smartCardDefaults, withChoice } from './smart-card.ts'

type CardFormProps = {
  /** Null for a new card. */
  card: SmartCard | null
  /**
   * Undefined until loaded. The lists of accounts, types and fields are empty then.
   */
  resources: SmartCardResources | undefined
  /**
   * Belongs to the parent, which reads `busy` and `unclear` as well to decide how the panel may
   * close.
   */
  writes: ReturnType<typeof useRecordWrites>
  /** False while the panel fades out. */
  open: boolean
  /**
   * For the cancel button. The parent decides whether the user is asked first, whereas `onClose`
   * follows a finished save or a discard.
   */
  onCancel(): void
  onClose(): void
}

/**
 * The defaults lie beneath the stored data, so a property that a stored card lacks still gets a
 * value. For a new card the second spread adds nothing and the defaults remain.
 */
const draftOf = (card: SmartCard | null) => ({
  name: card?.name ?? '',
  data: { ...smartCardDefaults(), ...card?.data },
})

export function CardForm({ card, resources, writes, open, onCancel, onClose }: CardFormProps) {
  const draft = useRecordDraft({ stored: card, draftOf, open })
  const { name, data } = draft.value
  const { busy, unclear } = writes
  // Follows the draft, not the stored card, so another account or type asks for other cards at
  // once. It is disabled while the panel fades out.
  const catalog = useCardCatalog({
    path: '/smart-cards/card-catalog',
    group: 'smart-card-catalog',
    channelId: data.channel_id,
    type: data.message_type,
    enabled: open,
  })
  const cards = catalog.data?.items ?? []
  // Builds on the data of this render. Two calls within one event would both start from it and the
  // second would undo the first, so properties that change together belong in one call.
  const change = (part: Partial<SmartCardData>) => draft.change({ data: { ...data, ...part } })
  // Makes the change handler for one field. choose('platform') also empties the account, the type
  // and the cards, which belonged to the old platform. The parameter type is taken from
  // withChoice, because the union behind it isn't exported.
  const choose = (field: Parameters<typeof withChoice>[1]) => (event: { target: { value: string } }) =>
    draft.change({ data: withChoice(data, field, event.target.value) })

  // The result tells the guard whether a record was stored. Null leaves the form open with its
  // input and gives false.
  async function save() {
    const stored = await writes.save({ kind: 'smart_card', name, data, existing: draft.base ?? undefined })
    if (stored) onClose()
    return stored !== null
  }
  // Without `open`, a form that is already fading out could still count as unsaved work. An
  // unclear save counts as dirty too, even if the input matches the stored card.
  useGuardedEditor({ dirty: open && (draft.dirty || unclear), locked: busy, save, discard: onClose })

  const channels = resources?.channels.filter(({ platform }) => platform === data.platform) ?? []
  const types = resources?.types[data.platform] ?? []
  // With 100 cards ticked, the other boxes are disabled. Ticked ones stay usable, so that one can
  // be taken out to make room for another.
  const isFull = data.card_ids.length >= MOST_CARDS
  // The fields are locked while a save runs and also while its outcome is unclear, so the input
  // can't drift away from what was sent. The save button stands outside that fieldset: it stays
  // usable in the unclear state, changes its text and calls `save` again. A name of spaces alone
  // disables it.
  return (
    <>
      <SideSheetTitle className="paper-title">{card ? '编辑卡片' : '添加卡片'}</SideSheetTitle>
      <fieldset className="stack" disabled={busy || unclear}>
        <Field label="名称 *">
          <Input
            aria-label="卡片名称"
            placeholder="请输入卡片名称"
            maxLength={160}
            value={name}
            onChange={event => draft.change({ name: event.target.value })}
          />
        </Field>
        <Field label="描述">
          <Textarea
            placeholder="请输入卡片描述"
            maxLength={2000}
            value={data.description}
            onChange={event => change({ description: event.target.value })}
          />
        </Field>
        <Field label="渠道 *">
          <NativeSelect aria-label="卡片渠道" value={data.platform} onChange={choose('platform')}>
            <Options first="请选择渠道" options={Object.entries(SMART_CARD_PLATFORMS)} />
          </NativeSelect>
        </Field>
        {data.platform && (
          <>
            <Field label="账号 *">
              <NativeSelect aria-label="卡片账号" value={data.channel_id} onChange={choose('channel_id')}>
                <Options first="请选择账号" options={channels.map(channel => [channel.id, channel.name])} />
              </NativeSelect>
            </Field>
            <Field label="卡片类型 *">
              <NativeSelect aria-label="智能卡片类型" value={data.message_type} onChange={choose('message_type')}>
                <Options first="请选择卡片类型" options={types.map(type => [type, CARD_TYPE_LABELS[type]])} />
              </NativeSelect>
            </Field>
          </>
        )}
        {data.channel_id && data.message_type && (
          <>
            <Field label="发送方式 *">
              <NativeSelect value={data.send_mode} onChange={choose('send_mode')}>
                <Options options={Object.entries(SEND_MODES)} />
              </NativeSelect>
            </Field>
            <CardCatalogNotice
              catalog={catalog}
              loading="加载卡片中…"
              unconfigured="该账号的卡片服务尚未配置"
              empty="没有找到选项，请先在对应平台配置卡片。"
            />
            {data.send_mode === 'attribute' ? (
              <AttributeMappings
                data={data}
                fields={resources?.fields ?? []}
                cards={cards}
                onField={choose('attribute_field_id')}
                onChange={change}
              />
            ) : (
              <fieldset className="stack candidates">
                <legend>卡片消息 *</legend>
                {cards.map(({ id, name }) => {
                  // Cards are kept in the order of ticking, not of the catalog. Ticking b and then
                  // a gives ['b', 'a'], and a card that is unticked and ticked again moves to the
                  // end.
                  const checked = data.card_ids.includes(id)
                  return (
                    <Checkbox
                      key={id}
                      label={name}
                      checked={checked}
                      disabled={!checked && isFull}
                      onChange={next =>
                        change({ card_ids: next ? [...data.card_ids, id] : data.card_ids.filter(each => each !== id) })
                      }
                    />
                  )
                })}
                {data.card_ids.length === 0 && <p className="small trouble">请选择至少一条卡片消息</p>}
              </fieldset>
            )}
          </>
        )}
        {data.message_type === 'contact_card' && (
          <Checkbox
            role="switch"
            aria-label="线索保护"
            label={'线索保护\u3000同一顾客只发送同一张名片卡'}
            checked={data.lead_protection}
            onChange={lead_protection => change({ lead_protection })}
          />
        )}
      </fieldset>
      <SideSheetFooter>
        <Button variant="outline" disabled={busy} onClick={onCancel}>
          取消
        </Button>
        <Button busy={busy} disabled={!name.trim()} onClick={() => void save()}>
          {busy ? '保存中…' : unclear ? '查询原保存结果' : card ? '保存' : '创建'}
        </Button>
      </SideSheetFooter>
    </>
  )
}

/**
 * `onField` takes the event of the select because a new field has to reset the default card and
 * the mappings. `onChange` takes just the properties that differ.
 */
type AttributeMappingsProps = {
  data: SmartCardData
  fields: SmartCardResources['fields']
  cards: readonly PlatformCard[]
  onField(event: ChangeEvent<HTMLSelectElement>): void
  onChange(part: Partial<SmartCardData>): void
}

/** Assigns cards to the values of a customer field. */
function AttributeMappings({ data, fields, cards, onField, onChange }: AttributeMappingsProps) {
  const { mappings } = data
  // Undefined when no field is chosen, when the resources haven't loaded, or when the stored field
  // is no longer among them. The mappings are hidden then but stay in the draft.
  const field = fields.find(({ id }) => id === data.attribute_field_id)
  // An option is both id and name in the picker, so each may occur only once.
  const options = [...new Set(field?.options)]
  // Copies the list and changes one entry, which leaves the draft's own array untouched.
  const put = (place: number, part: Partial<SmartCardMapping>) =>
    onChange({ mappings: mappings.map((mapping, at) => (at === place ? { ...mapping, ...part } : mapping)) })
  // Shared by the default card and the mappings, which differ only in label, value and what a
  // change writes.
  const cardSelect = (label: string, value: string, change: (id: string) => void) => (
    <NativeSelect aria-label={label} value={value} onChange={event => change(event.target.value)}>
      <Options first="请选择卡片" options={cards.map(({ id, name }) => [id, name])} />
    </NativeSelect>
  )
  // The picker's choice is filtered through `options`, so values are stored in the field's order
  // and those it no longer offers disappear. A new mapping starts without values or card, and
  // adding stops at 100 mappings.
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
            // biome-ignore lint/suspicious/noArrayIndexKey: only the position identifies a mapping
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
