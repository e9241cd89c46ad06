/*
 * Edits the event that starts a flow and the settings belonging to it. The event decides which
 * inputs appear, and a change of event swaps the whole trigger for former content or a new
 * default, so that settings of one event don't leak into another. All other inputs pass a complete
 * trigger to change, built from the one being shown. Nothing is edited in place, and the card
 * itself keeps no draft.
 */
import { memo } from 'react'
import { newConditionGroup, newTrigger } from '#common/channels/flows/factories.ts'
import type { AutomationInitiator, AutomationResources, AutomationTrigger } from '#common/channels/flows/records.ts'
import { automationLimits, messageEvents } from '#common/channels/flows/vocabularies.ts'
import { isAmong } from '#common/checks.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { ChecklistPicker, Field, NumberInput } from '#ui/kit/parts/index.ts'
import { Choice, withChosen } from '../choice.tsx'
import { ConditionGroupEditor } from '../condition-group-editor.tsx'

type TriggerCardProps = {
  trigger: AutomationTrigger
  resources: AutomationResources
  /**
   * Takes the whole trigger and not a part, because some changes have to remove a field.
   */
  change(trigger: AutomationTrigger): void
}

const initiators: readonly { id: AutomationInitiator; name: string }[] = [
  { id: 'customer', name: '顾客' },
  { id: 'agent', name: '人工客服' },
  { id: 'automation', name: '自动化' },
  { id: 'platform', name: '平台消息' },
]
/**
 * Serves both as the first selection when initiators are to be specified and as the list against
 * which picked ids are checked.
 */
const everybody = initiators.map(({ id }) => id)
const frequencies = [
  ['', '选择触发频率'],
  ['once', '每通对话触发1次'],
  ['unlimited', '不限制'],
] as const

/** Edits a flow's trigger. */
export const TriggerCard = memo(function TriggerCard({ trigger, resources, change }: TriggerCardProps) {
  const { event } = trigger
  const formerOf = useFormerContent<AutomationTrigger>()
  // Fields not in the part stay as they are. Switching the mode from custom to any therefore keeps
  // the conditions, and they are there again on the way back; new ones are made only if there were
  // none.
  const put = (part: Partial<AutomationTrigger>) => change({ ...trigger, ...part })
  // Made once here because two events show it at different places in the card. A missing frequency
  // appears as the unchosen option.
  const frequency = (
    <Choice
      label="触发频率"
      value={trigger.frequency ?? ''}
      options={frequencies}
      onChange={next => put({ frequency: next })}
    />
  )
  // Both events share the timeout. An emptied input is stored as 0, and 0 is shown as empty again,
  // so 0 means that no time has been set.
  const isTimed = event === 'agent_no_reply' || event === 'customer_no_reply'
  // The first_only field has three states: null for not chosen yet, false for every message and
  // true for the first one only. The select maps them to an empty value, every and first, and
  // back.
  return (
    <section className="flow-card flow-trigger stack" aria-label="当以下情况发生时">
      <h2>当以下情况发生时</h2>
      <Choice
        label="触发事件"
        value={event}
        options={withChosen(
          [['', '请选择触发事件'], ...Object.entries(resources.triggers)],
          event,
          `未知事件（${event}）`,
        )}
        onChange={next => change(formerOf(event, trigger, next) ?? newTrigger(next))}
      />
      {event === 'customer_message' && (
        <Choice
          label="触发限制"
          value={trigger.first_only === null ? '' : trigger.first_only ? 'first' : 'every'}
          options={[
            ['', '选择触发限制'],
            ['every', '不限制消息'],
            ['first', '顾客首条消息'],
          ]}
          onChange={next => put({ first_only: next === '' ? null : next === 'first' })}
        />
      )}
      {messageEvents.includes(event) && (
        <Choice
          label="触发方式"
          value={trigger.mode}
          options={[
            ['', '选择触发方式'],
            ['any', '任意消息'],
            ['custom', '自定义'],
          ]}
          onChange={mode =>
            put({ mode, ...(mode === 'custom' && { conditions: trigger.conditions ?? newConditionGroup() }) })
          }
        />
      )}
      {(event === 'conversation_opened' || event === 'conversation_ended') && (
        <Initiators key={event} trigger={trigger} change={change} />
      )}
      {event === 'customer_enter' && (
        <>
          {frequency}
          <div className="small quiet">
            <p>支持的渠道：抖音、Web</p>
            <p>1、网页插件：顾客点击聊天按钮、强制弹窗打开</p>
            <p>2、聊天链接：顾客点击链接进入聊天窗口、顾客刷新页面</p>
          </div>
        </>
      )}
      {isTimed && (
        <Field label="超时时间 (秒)">
          <NumberInput<number | null>
            min={1}
            max={automationLimits.timeoutSeconds}
            value={trigger.timeout_seconds || null}
            empty={null}
            onChange={seconds => put({ timeout_seconds: seconds ?? 0 })}
          />
        </Field>
      )}
      {event === 'agent_no_reply' && frequency}
      {event === 'customer_no_reply' && (
        <Choice
          label="客服消息发送方"
          value={trigger.sender ?? 'agent'}
          options={[
            ['agent', '客服'],
            ['assistant', 'AI'],
          ]}
          onChange={sender => put({ sender })}
        />
      )}
      {trigger.mode === 'custom' && (
        <ConditionGroupEditor
          ofMessage
          group={trigger.conditions ?? newConditionGroup(true)}
          resources={resources}
          onChange={conditions => put({ conditions })}
        />
      )}
    </section>
  )
})

/**
 * Limits who may have started the conversation. The card keys it by event, so what it remembers is
 * dropped when the event changes.
 */
function Initiators({ trigger, change }: Pick<TriggerCardProps, 'trigger' | 'change'>) {
  // The rest is the trigger without the initiators key. No limit is expressed by the missing key,
  // not by an empty or a full list.
  const { initiators: chosen, ...anybody } = trigger
  const formerOf = useFormerContent<AutomationInitiator[]>()
  // An empty array is truthy, so unticking every initiator leaves the choice on specified and the
  // checklist open.
  const choice = chosen ? 'chosen' : 'all'
  return (
    <>
      <Choice
        label="对话发起人"
        value={choice}
        options={[
          ['all', '不限制'],
          ['chosen', '指定发起人'],
        ]}
        onChange={next => {
          // With no former selection all four start ticked. The spread makes a copy, so that the
          // trigger doesn't hold the shared constant itself.
          const initiators = formerOf(choice, chosen ?? [], next) ?? [...everybody]
          // For no limit the list just worked out is left unused. The formerOf call still comes
          // first in both directions, since it is also what receives the selection being left.
          change(next === 'all' ? anybody : { ...trigger, initiators })
        }}
      />
      {chosen && (
        <Field label="选择发起人">
          <ChecklistPicker
            label="选择发起人"
            options={initiators}
            value={chosen}
            onChange={ids => change({ ...trigger, initiators: ids.filter(isAmong(everybody)) })}
          />
        </Field>
      )}
    </>
  )
}
