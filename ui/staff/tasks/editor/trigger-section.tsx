import { useContext } from 'react'
import { Options } from '#ui/console/shared/options.tsx'
import { UsageLinkContext } from '#ui/console/shared/usage-link.ts'
import { Button, Field, NativeSelect, Segments } from '#ui/kit/parts/index.ts'
import { TASK_INTENT_TYPES, TASK_TRIGGER_TYPES } from '#ui/staff/shared/vocabularies.ts'
import type { Catalogue } from '../../shared/form.ts'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-field.tsx'
import type { TaskForm } from './form.ts'
import { TaskKeywords } from './keywords.tsx'
import { TaskCardList } from './task-cards.tsx'

/** What every part of the form gets. */
export type TaskPartProps = {
  form: TaskForm
  change(part: Partial<TaskForm>): void
  /** A picture is on its way: what it belongs to stays. */
  locked: boolean
  channels: Catalogue
}

type Props = TaskPartProps & { onFailure(failure: string): void }

/** Which messages a task answers to. */
export function TriggerSection({ form, change, locked, channels, onFailure }: Props) {
  const { trigger } = form
  // Nobody can make an event task here; one that the cloud has made stays one.
  const triggers = TASK_TRIGGER_TYPES.filter(([type]) => type !== 'event' || trigger === 'event')
  return (
    <section className="stack">
      <header>
        <h3>触发条件</h3>
        <p className="quiet">顾客发送的消息满足条件时触发</p>
      </header>
      <Field label="消息类型">
        <NativeSelect
          aria-label="触发消息类型"
          disabled={locked}
          value={trigger}
          onChange={event => change({ trigger: event.target.value as TaskForm['trigger'] })}
        >
          <Options options={triggers} />
        </NativeSelect>
      </Field>
      {trigger === 'keyword' && <TaskKeywords form={form} change={change} onFailure={onFailure} />}
      {trigger === 'intent' && <Intent form={form} change={change} locked={locked} />}
      {trigger === 'note_card' && (
        <TaskCardList
          value={form.note_cards}
          onChange={note_cards => change({ note_cards })}
          channels={channels}
          disabled={locked}
        />
      )}
      {trigger === 'image' && <Picture form={form} change={change} locked={locked} />}
    </section>
  )
}

type PartProps = Omit<TaskPartProps, 'channels'>

function Intent({ form, change, locked }: PartProps) {
  function choose(id: string) {
    const example = TASK_INTENT_TYPES.find(each => each.id === id)?.example ?? ''
    change({ intent_type: id, intent_description: example })
  }
  return (
    <>
      <Field label="选择场景">
        <NativeSelect
          aria-label="选择意图场景"
          disabled={locked}
          value={form.intent_type}
          onChange={event => choose(event.target.value)}
        >
          <Options first="请选择意图类型" options={TASK_INTENT_TYPES.map(({ id, label }) => [id, label])} />
        </NativeSelect>
      </Field>
      <div className="field">
        <b>场景定义</b>
        <MarkdownLiteField
          label="场景定义"
          value={form.intent_description}
          onChange={intent_description => change({ intent_description })}
        />
        {!form.intent_description && <small>请输入问题举例</small>}
      </div>
    </>
  )
}

function Picture({ form, change, locked }: PartProps) {
  const showUsage = useContext(UsageLinkContext)
  return (
    <>
      <div className="field">
        <b>图片范围</b>
        <Segments
          label="图片范围"
          value={form.image_scope}
          options={[
            { value: 'all', label: '所有图片', disabled: locked },
            { value: 'description', label: '描述图片特征', disabled: locked },
          ]}
          onChange={image_scope => change({ image_scope, ...(image_scope === 'all' && { image_description: '' }) })}
        />
      </div>
      {form.image_scope === 'description' && (
        <div className="field">
          <b>图片特征描述</b>
          <MarkdownLiteField
            label="图片特征"
            value={form.image_description}
            onChange={image_description => change({ image_description })}
          />
          {!form.image_description && <small>请描述需要匹配的图片特征</small>}
          <small>
            图片识别需要消耗模型用量，请确保已配置支持视觉理解的客服模型。
            <Button variant="link" className="small" disabled={!showUsage || locked} onClick={() => showUsage?.()}>
              查看额度
            </Button>
          </small>
        </div>
      )}
    </>
  )
}
