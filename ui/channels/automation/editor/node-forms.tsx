/*
 * Draws the settings of a single automation step, one form for each kind that has settings. A form
 * holds no copy of the step: it shows the node it is given and reports each edit upwards, through
 * change for single fields or renew where the step has to be rebuilt. Lists to choose from, such
 * as tags, staff, members and cards, come from the editing context. Where a choice decides which
 * other fields apply, as with the message type, wait mode or reply mode, the form first asks
 * useFormerContent for content belonging to the new choice and falls back to defaults if there is
 * none.
 */
import { useRef } from 'react'
import { sendTextNode, waitNode } from '#common/channels/flows/factories.ts'
import type {
  AiNode,
  AssignNode,
  AutomationNode,
  CardAccountEntry,
  SendNode,
  TagNode,
  VideoInteractNode,
  VideoReplyNode,
  WaitNode,
  XhsReplyNode,
} from '#common/channels/flows/records.ts'
import { automationLimits, sendMessageTypes } from '#common/channels/flows/vocabularies.ts'
import { CARD_TYPE_LABELS, type PlatformCardType } from '#common/console/cards.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { MaterialImageField } from '#ui/console/shared/files/material-image-field.tsx'
import { useMembersApart, useTagsApart } from '#ui/console/shared/namesakes.ts'
import { Checkbox, ChecklistPicker, Field, Input, NumberInput, Textarea } from '#ui/kit/parts/index.ts'
import { SendAccountPicker, SmartCardPicker, SmartCardSelect } from '../cards.tsx'
import { Choice, withChosen } from '../choice.tsx'
import { useEditing } from './editing.ts'

/** The props of a step's form. Changes are applied to the latest version of the step. */
export type NodeFormProps<Node extends AutomationNode> = {
  node: Node
  /**
   * Merges fields into the step. It can overwrite a field but not take one away, which is what
   * renew is for.
   */
  change(part: Partial<Node>): void
  /** Replaces the step and keeps its id. */
  renew(make: (node: Node) => Node): void
}

/**
 * Object.hasOwn looks only at the table's own keys, so a type named like an inherited property,
 * such as toString, doesn't pass for a card.
 */
const isPlatformCard = (type: string): type is PlatformCardType => Object.hasOwn(CARD_TYPE_LABELS, type)

/** Cards replace text and picture. */
const withCards =
  (cards: CardAccountEntry[]) =>
  ({ asset_id: _, ...node }: SendNode): SendNode => ({ ...node, text: '', cards })

const MessageText = ({ text, onChange }: { text: string; onChange(text: string): void }) => (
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
 * The part of a send step that depends on its message type. SendForm keys it by that type, so a
 * switch mounts it afresh and no state of the former input is carried over.
 */
function Content({ node, change, renew }: NodeFormProps<SendNode>) {
  const { resources, locked, reportAsset } = useEditing()
  const { channel, smart_card = [] } = resources
  const type = node.message_type
  // Card types come from a table and not from fixed cases, so they are handled before the switch.
  // Their change goes through renew, because withCards has to drop asset_id and a merge would
  // leave that key in place.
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
    case 'image':
      // Choosing a picture empties the text in the same change. The busy state is reported under
      // the step's id, so that several image steps can be told apart.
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
    // Reached by a message type without an input here. The step keeps its data and the type can
    // still be changed above.
    default:
      return <p className="quiet">此消息类型需要对应渠道支持。</p>
  }
}

/**
 * The type and the two skip conditions apply to every kind of message; everything between them is
 * left to Content.
 */
export function SendForm(props: NodeFormProps<SendNode>) {
  const { node, change, renew } = props
  const { message_type, skip_spoken, skip_closed } = node
  const formerOf = useFormerContent<SendNode>()
  return (
    <>
      <Choice
        label="消息类型"
        value={message_type}
        options={withChosen(sendMessageTypes, message_type, `未知类型（${message_type}）`)}
        onChange={next => {
          // Without former content the step starts as an empty text message whose type is then
          // overwritten. The order in the spread matters: message_type has to come after
          // sendTextNode's own.
          const content = formerOf(message_type, node, next) ?? { ...sendTextNode(), message_type: next }
          // The content may be older than the step or fresh from the factory with another id. The
          // id and both skip conditions are therefore taken from the latest step, so that
          // switching the type neither loses the step's identity nor resets the checkboxes.
          renew(({ id, skip_spoken, skip_closed }) => ({ ...content, id, skip_spoken, skip_closed }))
        }}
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

/**
 * How a number of seconds is split: size is the unit in seconds, among the count at which it
 * starts again from 0. Hours are the largest unit and never wrap, since a finite number modulo
 * Infinity is itself. 3725 seconds give 1 hour, 2 minutes and 5 seconds.
 */
const units = [
  { unit: '时', size: 3600, max: 720, among: Number.POSITIVE_INFINITY },
  { unit: '分', size: 60, max: 59, among: 60 },
  { unit: '秒', size: 1, max: 59, among: 60 },
] as const

type PartProps = (typeof units)[number] & { seconds: number; onChange(seconds: number): void }

/** Hours, minutes or seconds of a duration. Overflow is carried into the larger units. */
function Part({ unit, size, max, among, seconds, onChange }: PartProps) {
  // For the minutes of 3725 seconds, 3725 / 60 is rounded down to 62, and 62 % 60 leaves 2.
  const value = Math.floor(seconds / size) % among
  /**
   * The other units' share when typing began, so that the input shows what is typed and not the remainder after the
   * carry.
   */
  const rest = useRef<number | null>(null)
  return (
    <span className="beside">
      <NumberInput
        aria-label={`等待${unit}`}
        min={0}
        max={max}
        value={value}
        onBlur={() => {
          // The next typing has to start from the duration as it is then, which the other two
          // inputs may have changed meanwhile.
          rest.current = null
        }}
        onChange={next => {
          // Set by the first change only. With 3725 seconds and the minutes being typed, it is
          // 3725 - 2 * 60 = 3605. Typing 75 gives 3605 + 75 * 60 = 8105, shown as 2:15:05. Taken
          // anew at that point it would be 7205, and the carried hour would count twice at the
          // next key.
          rest.current ??= seconds - value * size
          // A negative entry could push the sum below zero; a wait can't be shorter than nothing.
          onChange(Math.max(0, rest.current + next * size))
        }}
      />
      {unit}
    </span>
  )
}

/**
 * A wait either lasts a number of seconds or ends at a time on a given day, and the two modes
 * share no fields but id, type and mode. A time input may leave out seconds that are zero, so a
 * value of five characters such as 09:30 is stored as 09:30:00.
 */
export function WaitForm({ node, change, renew }: NodeFormProps<WaitNode>) {
  const formerOf = useFormerContent<WaitNode>()
  return (
    <>
      <Choice
        label="等待类型"
        value={node.mode}
        options={[
          ['duration', '固定时长'],
          ['until', '指定时间'],
        ]}
        onChange={mode => {
          const former = formerOf(node.mode, node, mode)
          // The whole step is replaced, so that seconds don't linger in an until step, nor day and
          // time in a duration. The defaults are midnight of day 1, or waitNode's values with the
          // id put back.
          renew(
            ({ id }) =>
              former ??
              (mode === 'until' ? { id, type: 'wait', mode, day: 1, time: '00:00:00' } : { ...waitNode(), id }),
          )
        }}
      />
      {node.mode === 'until' ? (
        <div className="flow-pair">
          <Field label="第 N 天 (事件发生算第1天)">
            <NumberInput min={1} max={31} value={node.day} onChange={day => change({ day })} />
          </Field>
          <Field label="具体时刻">
            <Input
              type="time"
              step={1}
              value={node.time}
              onChange={({ target: { value } }) => change({ time: value.length === 5 ? `${value}:00` : value })}
            />
          </Field>
        </div>
      ) : (
        <div className="flow-duration">
          {units.map(unit => (
            <Part key={unit.unit} {...unit} seconds={node.seconds} onChange={seconds => change({ seconds })} />
          ))}
        </div>
      )}
    </>
  )
}

type ResourceChoicesProps = {
  label: string
  options: readonly { id: string; name: string }[]
  value: readonly string[]
  missing: string
  onChange(ids: string[]): void
}

/**
 * The label serves twice, for the visible field and for the picker itself; the other props pass
 * through unchanged.
 */
const ResourceChoices = ({ label, ...choice }: ResourceChoicesProps) => (
  <Field label={label}>
    <ChecklistPicker label={label} empty="暂无可选项" {...choice} />
  </Field>
)

/**
 * The hooks in the props run at every render in the same order, as React requires, because nothing
 * around them is conditional.
 */
export const TagForm = ({ node, change }: NodeFormProps<TagNode>) => (
  <ResourceChoices
    label="选择顾客标签"
    missing="标签已失效"
    options={useTagsApart(useEditing().resources.tag)}
    value={node.tag_ids}
    onChange={tag_ids => change({ tag_ids })}
  />
)

export function AiForm({ node, change }: NodeFormProps<AiNode>) {
  // As const keeps each entry a pair of id and name; otherwise it would widen to an array of
  // strings and not fit the options.
  const staff = useEditing().resources.staff.map(({ id, name }) => [id, name] as const)
  return (
    <Choice
      label="分配给"
      value={node.staff_id}
      options={withChosen([['', '请选择 AI 员工'], ...staff], node.staff_id, '员工已失效')}
      onChange={staff_id => change({ staff_id })}
    />
  )
}

/**
 * Four independent settings, each written to its own field. An empty policy means that no rule has
 * been chosen yet.
 */
export const AssignForm = ({ node, change }: NodeFormProps<AssignNode>) => (
  <>
    <Choice
      label="在以下对话中生效"
      value={node.scope}
      options={[
        ['assigned', '对话已分配给人工客服'],
        ['unassigned', '对话未分配'],
      ]}
      onChange={scope => change({ scope })}
    />
    <ResourceChoices
      label="分配给"
      missing="客服已失效"
      options={useMembersApart(useEditing().resources.member)}
      value={node.member_ids}
      onChange={member_ids => change({ member_ids })}
    />
    <Choice
      label="以上指定客服可分配时"
      value={node.policy}
      options={[
        ['', '选择可分配时规则'],
        ['round_robin', '轮流分配'],
        ['load', '负载分配'],
        ['random', '随机分配'],
        ['weight', '权重分配'],
      ]}
      onChange={policy => change({ policy })}
    />
    <Choice
      label="以上指定客服都不可分配时"
      value={node.offline}
      options={[
        ['skip', '跳过'],
        ['assign', '仍然分配'],
      ]}
      onChange={offline => change({ offline })}
    />
    <p className="small quiet">不可分配指客服不在线</p>
  </>
)

const note = <p className="small quiet">此动作可保存为停用配置，接通对应渠道事件与发送能力后才能启用。</p>

/**
 * These replies know one message type only. The choice shows it, and its handler does nothing
 * because there is nothing to store.
 */
const onlyText = <Choice label="消息类型" value="text" options={[['text', '文本']]} onChange={() => {}} />

/**
 * The ai mode uses knowledge_ids, all others, including the unchosen one, use text. A switch
 * writes the mode and both fields in one change, so that the former mode's content doesn't stay
 * behind unseen.
 */
export function XhsReplyForm({ node, change }: NodeFormProps<XhsReplyNode>) {
  const { knowledge_space = [] } = useEditing().resources
  const { reply_mode, text, knowledge_ids } = node
  // Only these two fields are remembered by mode, not the whole step, so change is enough to put
  // them back.
  const formerOf = useFormerContent<Pick<XhsReplyNode, 'text' | 'knowledge_ids'>>()
  return (
    <>
      {onlyText}
      <Choice
        label="回复方式"
        value={reply_mode}
        options={[
          ['', '选择回复方式'],
          ['specified', '指定内容'],
          ['reference', '参考话术'],
          ['ai', 'AI 智能'],
        ]}
        onChange={next =>
          change({
            reply_mode: next,
            ...(formerOf(reply_mode, { text, knowledge_ids }, next) ?? { text: '', knowledge_ids: [] }),
          })
        }
      />
      {reply_mode === 'ai' ? (
        <Field label="知识库">
          <ChecklistPicker
            label="评论回复知识库"
            placeholder="请选择知识库"
            empty="暂无可选项"
            missing="知识库已失效"
            clearable
            options={knowledge_space}
            value={knowledge_ids}
            onChange={knowledge_ids => change({ knowledge_ids })}
          />
        </Field>
      ) : (
        <MessageText text={text} onChange={next => change({ text: next })} />
      )}
      {note}
    </>
  )
}

export const VideoReplyForm = ({ node, change }: NodeFormProps<VideoReplyNode>) => (
  <>
    {onlyText}
    <MessageText text={node.text} onChange={text => change({ text })} />
    {note}
  </>
)

/**
 * Both interactions can be switched on together; neither checkbox affects the other.
 */
export const VideoInteractForm = ({ node, change }: NodeFormProps<VideoInteractNode>) => (
  <>
    <b>互动方式</b>
    <Checkbox label={'点赞\u3000给视频号主页第一个视频点赞'} checked={node.like} onChange={like => change({ like })} />
    <Checkbox
      label={'点小心心\u3000给视频号主页第一个视频点小心心'}
      checked={node.heart}
      onChange={heart => change({ heart })}
    />
    {note}
  </>
)
