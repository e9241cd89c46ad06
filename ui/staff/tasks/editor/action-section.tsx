/*
 * Edits what a task does once it is triggered: the kind of action and, for a message, its type,
 * its content and a supplement. The values live in the parent's form, and the controls report
 * changed parts through `change`. ActionSection sets the type, Message shows the editor that
 * belongs to it, and Supplement holds a text to be sent after the content.
 */
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { MaterialImageField } from '#ui/console/shared/files/material-image-field.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, Field, NativeSelect, Textarea } from '#ui/kit/parts/index.ts'
import { TASK_ACTIONS, TASK_MESSAGE_TYPES } from '#ui/staff/shared/vocabularies.ts'
import { emptyCard, type TaskForm } from './form.ts'
import { TaskCardList } from './task-cards.tsx'
import type { TaskPartProps } from './trigger-section.tsx'

/**
 * Used as `maxLength` and in the counter below the box. Both count UTF-16 units, so they agree: an
 * emoji outside the basic plane takes two of the 500.
 */
const LONGEST_TEXT = 500

/**
 * `saving` disables the image field, and `onBusy` is passed to that field, through which it
 * reports to the parent that it is busy.
 */
type Props = TaskPartProps & { saving: boolean; onBusy(busy: boolean): void }

/** The action of a task. */
export function ActionSection(props: Props) {
  const { form, change, locked } = props
  const { message_type: type, output_cards } = form
  // Called with the type being left, its cards and the type being entered. If it has no former
  // cards to give for the new type, one empty card starts the list. Type and cards go into a
  // single `change`, so that the old cards don't appear under the new type in between.
  const formerOf = useFormerContent<TaskForm['output_cards']>()
  return (
    <section className="stack">
      <header>
        <h3>执行</h3>
        <p className="quiet">满足触发条件后执行的动作</p>
      </header>
      <Field label="动作类型">
        <NativeSelect
          disabled={locked}
          value={form.action}
          onChange={event => change({ action: event.target.value as TaskForm['action'] })}
        >
          <Options options={TASK_ACTIONS} />
        </NativeSelect>
      </Field>
      {form.action === 'message' && (
        <>
          <Field label="消息内容类型">
            <NativeSelect
              disabled={locked}
              value={type}
              onChange={({ target: { value } }) =>
                change({
                  message_type: value as TaskForm['message_type'],
                  output_cards: formerOf(type, output_cards, value) ?? [emptyCard],
                })
              }
            >
              <Options first="请选择消息内容类型" options={TASK_MESSAGE_TYPES} />
            </NativeSelect>
          </Field>
          <Message {...props} />
          <Supplement text={form.advice_text} onChange={advice_text => change({ advice_text })} />
        </>
      )}
    </section>
  )
}

/**
 * Picks the editor by type. With no type chosen there is nothing to show. The two kinds of card
 * share one list, which gets `type` to tell them apart.
 */
function Message({ form, change, locked, channels, saving, onBusy }: Props): ReactNode {
  const { message_type: type } = form
  switch (type) {
    case '':
      return null
    case 'text':
      return (
        <Field label="指定文本">
          <Textarea
            rows={4}
            maxLength={LONGEST_TEXT}
            placeholder="请输入文本内容"
            value={form.text}
            onChange={event => change({ text: event.target.value })}
          />
          <small className="push">
            {form.text.length}/{LONGEST_TEXT}
          </small>
        </Field>
      )
    case 'image':
      return (
        <div className="field">
          <b>上传图片</b>
          <MaterialImageField
            id={form.asset_id}
            scope="enterprise"
            disabled={saving}
            onChange={asset_id => change({ asset_id })}
            onBusy={onBusy}
          />
        </div>
      )
    case 'note_card':
    case 'contact_card':
      return (
        <TaskCardList
          output
          type={type}
          value={form.output_cards}
          onChange={output_cards => change({ output_cards })}
          channels={channels}
          disabled={locked}
        />
      )
    // Types without an editor here end up with a notice, so the user learns why there is nothing
    // to fill in.
    default:
      return (
        <p className="quiet" role="status">
          请先接入小红书账号，才能选择渠道素材。
        </p>
      )
  }
}

/**
 * `null` and the empty string differ. `null` means no supplement and shows the button to add one;
 * an empty string is a supplement not yet written and shows the box. Clearing the box therefore
 * leaves it open, and it takes the button below to remove it.
 */
const Supplement = ({ text, onChange }: { text: string | null; onChange(text: string | null): void }) => (
  <div className="stack">
    <b>补充消息</b>
    {text === null ? (
      <Button variant="link" className="start" onClick={() => onChange('')}>
        <Plus className="icon" />
        添加补充消息
      </Button>
    ) : (
      <>
        <Field label="补充消息内容" hint="发送素材内容后，再发送本条录入好的内容">
          <Textarea
            rows={3}
            placeholder="请输入补充回复内容"
            value={text}
            onChange={event => onChange(event.target.value)}
          />
        </Field>
        <Button variant="link" className="start" onClick={() => onChange(null)}>
          移除补充消息
        </Button>
      </>
    )}
  </div>
)
