/*
 * Lets the user edit a quick reply's title and its messages, each with a type and a matching
 * input. The draft, saving and closing belong to useMaterialEditor; the components here turn each
 * input into a whole new message and hand it to put. A message's key ties together its list item,
 * its changes and its reports of unfinished work, so it must survive every edit.
 */
import { ArrowLeft, Plus, X } from 'lucide-react'
import type { MaterialScope } from '#common/console/materials.ts'
import { Button, Field, Input, NativeSelect, PageHead, RemoveTool, Textarea, Tool } from '#ui/kit/parts/index.ts'
import { RichTextEditor } from '../rich-text/rich-text-editor.tsx'
import { useFormerContent } from '../shared/editors/use-former-content.ts'
import { MaterialImageField } from '../shared/files/material-image-field.tsx'
import { Options } from '../shared/options.tsx'
import { ChannelCardPicker } from './channel-card-picker.tsx'
import { ActionRow } from './material-dialog.tsx'
import {
  type DraftMessage,
  isDouyinCard,
  type MessageType,
  MOST_MESSAGES,
  newMessage,
  QUICK_REPLY_MESSAGE_TYPES,
} from './messages.ts'
import { type MaterialEditorProps, useMaterialEditor } from './use-material-editor.ts'

/** Edits a quick reply: a title and up to twenty messages that are sent together. */
export function QuickReplyEditor(props: MaterialEditorProps) {
  const { row } = props.editing
  const editor = useMaterialEditor(props)
  const { messages, changeMessages, locked } = editor
  // Remembers what a message held under its former types, so that switching the type back can
  // restore it.
  const formerOf = useFormerContent<DraftMessage>()
  // Finds the message by key in the newest list, not by place. A late change to a removed message
  // therefore matches nothing and is dropped.
  const put = (next: DraftMessage) =>
    changeMessages(list => list.map(message => (message.key === next.key ? next : message)))
  // Files the present content under the key and old type, such as "stored-0 text", and asks for
  // "stored-0 image". If there is none, a blank message is made, but with the old key instead of
  // its own random one: a new key would remount the list item and lose the link to reported work.
  function putType(message: DraftMessage, type: MessageType) {
    const { key } = message
    put(formerOf(`${key} ${message.type}`, message, `${key} ${type}`) ?? { ...newMessage(type), key })
  }
  // The remove button appears only from two messages on, so the user can't empty the list, which
  // areComplete would refuse. MessageContent has the type as its key, so a change of type mounts a
  // new input without state from the old one.
  return (
    <section className="quick-reply-editor" aria-label="快捷回复">
      <PageHead
        lead={
          <Tool label="返回" disabled={locked} onClick={editor.cancel}>
            <ArrowLeft className="icon" />
          </Tool>
        }
        title={row ? `编辑 "${row.name}" 快捷回复` : '添加快捷回复'}
      />
      <fieldset className="scrolls" disabled={locked}>
        <Field label="标题">
          <Input
            placeholder="请输入标题"
            maxLength={80}
            value={editor.name}
            onChange={event => editor.rename(event.target.value)}
          />
        </Field>
        <header className="beside">
          <h2>消息内容</h2>
          <Button
            variant="outline"
            size="sm"
            className="push"
            disabled={messages.length >= MOST_MESSAGES}
            onClick={() => changeMessages(list => [...list, newMessage()])}
          >
            <Plus className="icon" />
            添加消息内容
          </Button>
        </header>
        <ol>
          {messages.map((message, place) => (
            <li key={message.key} className="stack">
              <header className="beside">
                <h3>消息内容 {place + 1}</h3>
                <NativeSelect
                  className="push"
                  aria-label={`消息类型 ${place + 1}`}
                  value={message.type}
                  onChange={event => putType(message, event.target.value as MessageType)}
                >
                  <Options options={Object.entries(QUICK_REPLY_MESSAGE_TYPES)} />
                </NativeSelect>
                {messages.length > 1 && (
                  <RemoveTool
                    label={`移除消息 ${place + 1}`}
                    onClick={() => changeMessages(list => list.filter(({ key }) => key !== message.key))}
                  >
                    <X className="icon" />
                  </RemoveTool>
                )}
              </header>
              <MessageContent
                key={message.type}
                message={message}
                scope={props.scope}
                disabled={locked}
                onChange={put}
                onBusy={works => editor.report(message.key, works)}
              />
            </li>
          ))}
        </ol>
      </fieldset>
      <ActionRow editor={editor} confirm="确定" />
    </section>
  )
}

type MessageContentProps = {
  message: DraftMessage
  scope: MaterialScope
  disabled: boolean
  onChange(message: DraftMessage): void
  /**
   * Called with true while an upload or similar work is unfinished and false afterwards; saving is
   * held back in between. Plain text and cards don't use it.
   */
  onBusy(works: boolean): void
}

function MessageContent({ message, scope, disabled, onChange, onBusy }: MessageContentProps) {
  // Stored messages carry only the fields of their type, so the others default to empty texts for
  // the inputs.
  const { type, text = '', asset_id = '', channel_id = '', card_id = '', key } = message
  if (type === 'text')
    return (
      <Textarea
        aria-label="文本消息内容"
        placeholder="请输入文本消息内容"
        rows={4}
        maxLength={2000}
        value={text}
        onChange={event => onChange({ ...message, text: event.target.value })}
      />
    )
  if (type === 'rich_text')
    return (
      <RichTextEditor
        value={text}
        scope={scope}
        disabled={disabled}
        onChange={html => onChange({ ...message, text: html })}
        onBusy={onBusy}
      />
    )
  if (type === 'image')
    return (
      <MaterialImageField
        id={asset_id}
        scope={scope}
        disabled={disabled}
        onChange={id => onChange({ ...message, asset_id: id })}
        onBusy={onBusy}
      />
    )
  // Stored types aren't checked when they are read, so one outside the known types can get here.
  // It is shown as not editable and keeps its data.
  if (!isDouyinCard(type)) return <p className="quiet">暂不支持编辑这种消息</p>
  // Builds the message anew instead of spreading the old one, so a former card_id can't outlive a
  // change of channel. With channel "a" and no card, the result has no card_id at all, which
  // completes a collect card but not a lead card.
  return (
    <ChannelCardPicker
      type={type}
      channelId={channel_id}
      cardId={card_id}
      disabled={disabled}
      onChange={(channel, card) => onChange({ key, type, channel_id: channel, ...(card && { card_id: card }) })}
    />
  )
}
