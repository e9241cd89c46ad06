/*
 * Edits a step that sends a message. SendForm holds what applies to every message type, the type
 * itself and the two skip rules, and Content picks the editor that fits the type. Small edits go
 * through change, which lays fields over the step, while renew builds the step again where old
 * fields have to disappear.
 */
import { sendTextNode } from '#common/channels/flows/factories.ts'
import type { CardAccountEntry, SendNode } from '#common/channels/flows/records.ts'
import { automationLimits, sendMessageTypes } from '#common/channels/flows/vocabularies.ts'
import { CARD_TYPE_LABELS, type PlatformCardType } from '#common/console/cards.ts'
import { MaterialImageField } from '#ui/console/shared/files/material-image-field.tsx'
import { Checkbox, Field, Textarea } from '#ui/kit/parts/index.ts'
import { SendAccountPicker } from '../../cards/send-account-picker.tsx'
import { SmartCardPicker, SmartCardSelect } from '../../cards/smart-card-picker.tsx'
import { withChosen } from '../../offered.ts'
import { Choice } from '../choice.tsx'
import { useEditing } from '../editing.ts'
import type { NodeFormProps } from './form.ts'

/**
 * Narrows the type for SendAccountPicker. Testing own keys keeps inherited names from passing as a
 * card type.
 */
const isPlatformCard = (type: string): type is PlatformCardType => Object.hasOwn(CARD_TYPE_LABELS, type)

/** Cards stand in place of a text and of a picture. */
const withCards =
  (cards: CardAccountEntry[]) =>
  ({ asset_id: _, ...node }: SendNode): SendNode => ({ ...node, text: '', cards })

export const MessageText = ({ text, onChange }: { text: string; onChange(text: string): void }) => (
  <Field label="消息内容">
    <Textarea
      rows={3}
      placeholder="输入消息内容"
      maxLength={automationLimits.text}
      value={text}
      onChange={event => onChange(event.target.value)}
    />
  </Field>
)

/**
 * Platform cards go through renew because change can't remove a key: withCards has to drop
 * asset_id, and it empties the text too.
 */
function Content({ node, change, renew }: NodeFormProps<SendNode>) {
  const { resources, locked, reportAsset } = useEditing()
  const { channel, smart_card = [] } = resources
  const type = node.message_type
  // Stands before the switch because these types come from a table of labels, not from fixed
  // cases.
  if (isPlatformCard(type))
    return (
      <SendAccountPicker
        type={type}
        value={node.cards ?? []}
        channels={channel}
        onChange={cards => renew(withCards(cards))}
      />
    )
  switch (type) {
    case 'text':
      return <MessageText text={node.text} onChange={text => change({ text })} />
    // Choosing a picture empties the text. The busy state is reported under the id of the step,
    // which lets the editor hold back saving until the picture is stored.
    case 'image':
      return (
        <MaterialImageField
          id={node.asset_id ?? ''}
          scope="enterprise"
          disabled={locked}
          onChange={asset_id => change({ asset_id, text: '' })}
          onBusy={busy => reportAsset(node.id, busy)}
        />
      )
    case 'smart_card':
      return (
        <SmartCardSelect
          cards={smart_card}
          value={node.smart_card_id ?? ''}
          onChange={smart_card_id => change({ smart_card_id })}
        />
      )
    case 'smart_card_multi':
      return (
        <SmartCardPicker
          channels={channel}
          cards={smart_card}
          value={node.smart_cards ?? []}
          onChange={smart_cards => change({ smart_cards })}
        />
      )
    // A type without an editor gets a hint, and the step keeps its content until another type is
    // chosen.
    default:
      return <p className="quiet">此消息类型需要对应渠道支持。</p>
  }
}

/**
 * Choosing a type starts from a fresh text step, so texts, pictures and cards of the former type
 * are gone. The id stays, because edits find the step by it, and so do both skip flags, read from
 * the latest step and not from the props. Content is keyed by the type, so its inner state doesn't
 * carry over from one type to the next.
 */
export function SendForm(props: NodeFormProps<SendNode>) {
  const { node, change, renew } = props
  const { message_type, skip_spoken, skip_closed } = node
  return (
    <>
      <Choice
        label="消息类型"
        value={message_type}
        options={withChosen(sendMessageTypes, message_type, `未知类型（${message_type}）`)}
        onChange={next =>
          renew(({ id, skip_spoken, skip_closed }) => ({
            ...sendTextNode(),
            id,
            message_type: next,
            skip_spoken,
            skip_closed,
          }))
        }
      />
      <Content key={message_type} {...props} />
      <Checkbox
        label="对话中访客开口状态 = 已开口时，不发送消息"
        checked={skip_spoken}
        onChange={checked => change({ skip_spoken: checked })}
      />
      <Checkbox
        label="对话已结束时不发送"
        checked={skip_closed}
        onChange={checked => change({ skip_closed: checked })}
      />
    </>
  )
}
