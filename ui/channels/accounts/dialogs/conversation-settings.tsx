/*
 * Lets the user edit an account's two conversation settings in a side sheet. The form keeps a
 * local draft, and choices change just that draft; saving hands both values to the parent through
 * onControl in one operation. The parent owns the rest: it decides whether the sheet is open and
 * returns progress and failure as busy and error. Saving therefore doesn't close the sheet by
 * itself.
 */
import { type ReactNode, useState } from 'react'
import { type ConversationSettings, conversationDefaults } from '#common/channels/accounts.ts'
import { Button, Choices, SideSheet, SideSheetContent, SideSheetFooter, SideSheetTitle } from '#ui/kit/parts/index.ts'
import type { AccountDialogProps } from '../account-menu.tsx'

/** When conversations begin on a Douyin account. */
export const ConversationSettingsSheet = (props: AccountDialogProps) => (
  <SideSheet open={props.open} onOpenChange={next => !next && props.onClose()}>
    <SideSheetContent className="douyin-settings" aria-describedby={undefined} closeDisabled={props.busy}>
      <SettingsForm {...props} />
    </SideSheetContent>
  </SideSheet>
)

/**
 * The type parameter keeps each value a literal, so a list of options yields "enter" or "message"
 * instead of any string, and the picked value fits the settings type. The name is also kept as
 * plain text beside the label, which is markup.
 */
const option = <Value extends string>(value: Value, name: string, text: string) => ({
  value,
  name,
  label: (
    <>
      <b>{name}</b>
      <small className="quiet">{text}</small>
    </>
  ) as ReactNode,
})

/**
 * The first argument is what gets stored in create_on; the two texts are just shown.
 */
const beginnings = [
  option('enter', '顾客进入私信窗口', '顾客打开与账号的私信窗口时创建对话'),
  option('message', '顾客发送私信消息', '顾客发出私信消息后才创建对话'),
]
/**
 * These values go to platform_messages in the same way.
 */
const messages = [
  option('create', '同步消息并自动创建对话', '收到平台消息时，如果该顾客还没有对话，则自动创建对话'),
  option('existing', '仅同步已有对话的消息', '收到平台消息时，如果该顾客还没有对话，则不同步该消息'),
]

function SettingsForm({ account, busy, error, onClose, onControl }: AccountDialogProps) {
  // Stored settings are spread last, so they win over the defaults, and a field that isn't stored
  // keeps its default. Spreading undefined adds nothing, so an account without settings starts
  // with the defaults alone. This happens on mount; a later change of the account leaves the draft
  // as it is.
  const [{ create_on, platform_messages }, setSettings] = useState<ConversationSettings>({
    ...conversationDefaults,
    ...account.data.conversation_settings,
  })
  // Both choices pass the complete object, because the setter replaces the state instead of
  // merging it. Picking "message" while platform_messages is "create" gives { create_on:
  // "message", platform_messages: "create" }; passing one field would lose the other.
  return (
    <>
      <SideSheetTitle className="paper-title">对话设置</SideSheetTitle>
      <fieldset className="stack" disabled={busy}>
        <div>
          <h3>创建对话时机</h3>
          <p className="quiet">选择顾客发生以下哪种行为时创建对话</p>
        </div>
        <Choices
          label="创建对话时机"
          value={create_on}
          options={beginnings}
          onChange={create_on => setSettings({ create_on, platform_messages })}
        />
        <div>
          <h3>同步平台消息</h3>
          <p className="quiet">选择收到平台消息时的处理方式</p>
        </div>
        <Choices
          label="同步平台消息"
          value={platform_messages}
          options={messages}
          onChange={platform_messages => setSettings({ create_on, platform_messages })}
        />
      </fieldset>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      <SideSheetFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button
          busy={busy}
          onClick={() => onControl({ operation: 'conversation_settings', value: { create_on, platform_messages } })}
        >
          {busy ? '保存中…' : '保存'}
        </Button>
      </SideSheetFooter>
    </>
  )
}
