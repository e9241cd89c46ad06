/*
 * Shows a test conversation with one staff member in a dialog. Each opening mounts a new
 * `PreviewTalk`, whose hook creates the conversation and holds its state. The parts below it
 * receive that state as `talk` and change the conversation only through its methods. The body
 * moves from a loading or failure face to a set-up screen, and once the conversation has started,
 * to the tools, the messages and the composer. The parent owns `open`: closing only calls
 * `onClose`.
 */
import './preview.css'
import { useState } from 'react'
import { LEAD_CARD_TYPES, type PreviewCard } from '#common/staff/preview.ts'
import type { AiStaff } from '#common/staff/records.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  FailedFace,
  Field,
  LoadingFace,
  NativeSelect,
  Popover,
  PopoverContent,
  PopoverTrigger,
} from '#ui/kit/parts/index.ts'
import { PreviewComposer } from './composer.tsx'
import { PreviewScopeHint } from './hints.tsx'
import { PreviewMessages } from './messages.tsx'
import { hasStarted, type StaffPreviewTalk, useStaffPreview } from './use-staff-preview.ts'

type StaffPreviewDialogProps = { open: boolean; record: AiStaff; onClose(): void }

/** A test conversation with a staff member. Every opening starts a new one. */
export function StaffPreviewDialog({ open, record, onClose }: StaffPreviewDialogProps) {
  // Counts the openings: a new one needs a new `key`, even while the previous one is still fading out.
  const [opening, setOpening] = useState({ open, count: 0 })
  // Setting state while rendering makes React render again at once, before the children see the
  // old key, and the condition stops the loop. From closed with count 0, opening gives 1, closing
  // keeps 1 and reopening gives 2. Since closing doesn't change the key, the old conversation
  // stays in view while it fades out.
  if (opening.open !== open) setOpening({ open, count: opening.count + Number(open) })
  return (
    <Dialog open={open} onOpenChange={next => !next && onClose()}>
      <DialogContent className="staff-preview" aria-describedby={undefined} closeLabel="关闭窗口">
        <DialogTitle className="beside">
          <StaffPortrait id={record.id} />
          <span className="cut" title={record.name}>
            <span className="only-spoken">对话预览 · </span>
            {record.name}
          </span>
        </DialogTitle>
        <PreviewTalk key={`${opening.count} ${record.id}`} record={record} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Any value other than 'send_card', a missing one included, reads as asking for the contact.
 */
const methodOf = ({ data }: AiStaff) => (data.lead_method === 'send_card' ? '发名片' : '问名片')

type PartProps = { record: AiStaff; talk: StaffPreviewTalk }

function PreviewTalk({ record }: { record: AiStaff }) {
  // Mounting this component is what creates a conversation on the server, so a changed `key` in
  // the dialog means a new one.
  const talk = useStaffPreview(record.id)
  // `busy` lasts as long as the running operation, while `pending` can outlast it when a request's
  // outcome stays open. In that case the button for querying the result appears even without a
  // notice.
  const { preview, notice, busy, pending } = talk
  // Without a conversation, a notice can only mean that creating it failed. `reopen` clears the
  // notice and tries again. Later notices appear below the messages instead, so an error doesn't
  // hide the conversation.
  if (!preview)
    return notice ? (
      <FailedFace title="预览没有打开" text={notice} onRetry={talk.reopen} />
    ) : (
      <LoadingFace label="加载中…" />
    )
  // Read from the latest answer of the server, not remembered here. If a reset returns a
  // conversation that hasn't started, the set-up screen comes back.
  const started = hasStarted(preview)
  return (
    <>
      {started && <TalkTools record={record} talk={talk} />}
      {started ? (
        <PreviewMessages
          preview={preview}
          staffId={record.id}
          sending={talk.sending?.kind === 'text' ? talk.sending.text : ''}
          answering={talk.sending !== null}
          locked={busy || pending}
          onDelete={index => talk.act({ action: 'delete_message', message_index: index })}
        />
      ) : (
        <SetUp record={record} talk={talk} />
      )}
      {(notice || (pending && !talk.sending)) && (
        <div className="beside preview-notice">
          {notice && (
            <p className="small" role="alert">
              {notice}
            </p>
          )}
          <Button variant="outline" size="sm" className="push" disabled={busy} onClick={() => void talk.query()}>
            查询本次结果
          </Button>
        </div>
      )}
      {started && <PreviewComposer talk={talk} />}
      <p className="preview-foot small quiet">
        <span>
          预览数据仅作效果展示，预览范围
          <PreviewScopeHint />
        </span>
        <span>对话有效期为 24 小时</span>
      </p>
    </>
  )
}

/**
 * The card chosen here goes only into the state of `talk`. The start request carries it to the
 * server along with the action.
 */
const SetUp = ({ record, talk }: PartProps) => (
  <div className="preview-setup">
    <StaffPortrait id={record.id} size={120} />
    <header>
      <h2>对话预览</h2>
      <p className="quiet">请先进行获线设置</p>
    </header>
    <dl>
      <dt>获线模式</dt>
      <dd>{methodOf(record)}</dd>
      <dt>卡片信息</dt>
      <dd>
        <LeadCardSelect value={talk.cardType} onChange={talk.chooseCard} />
      </dd>
      <dt>预览范围</dt>
      <dd>
        <PreviewScopeHint />
      </dd>
    </dl>
    <Button autoFocus busy={talk.busy} onClick={() => void talk.act({ action: 'start' })}>
      开始对话
    </Button>
  </div>
)

/**
 * Only missing and empty values become a dash: 0 and false are shown as '0' and 'false'.
 */
const textOf = (value: unknown) => (value === undefined || value === null || value === '' ? '—' : String(value))

function TalkTools({ record, talk }: PartProps) {
  const [setting, setSetting] = useState(false)
  const found = talk.preview?.data.fields ?? {}
  // The three fixed facts come first, then the fields defined in the staff member's own record.
  // Each key finds the value in `found` and is the React key of its row, so keys must not repeat.
  // A fact not yet found still gets a row, with a dash. The cast is needed because `map` yields
  // plain string arrays, not pairs.
  const facts = [
    ['phone', '电话'],
    ['wechat', '微信'],
    ['target', '筛选结果'],
    ...(record.data.fields ?? []).map(({ key, name }) => [key, name]),
  ] as [string, string][]

  // Choosing a card changes only local state, and this request stores it.
  async function configure() {
    // `act` resolves to false if the request failed or another operation was running. The popover
    // then stays open for another try.
    if (await talk.act({ action: 'configure' })) setSetting(false)
  }
  return (
    <div className="beside preview-tools">
      <Popover open={setting} onOpenChange={setSetting}>
        <PopoverTrigger asChild>
          <Button variant="outline" size="sm">
            获线设置
            <span className="quiet">{methodOf(record)}</span>
          </Button>
        </PopoverTrigger>
        <PopoverContent aria-label="获线设置" align="start">
          <h2>获线设置</h2>
          <Field label="卡片信息">
            <LeadCardSelect value={talk.cardType} onChange={talk.chooseCard} />
          </Field>
          <Button variant="secondary" size="sm" busy={talk.busy} onClick={() => void configure()}>
            确认
          </Button>
        </PopoverContent>
      </Popover>
      <Popover>
        <PopoverTrigger asChild>
          <Button variant="outline" size="sm">
            顾客信息
          </Button>
        </PopoverTrigger>
        <PopoverContent aria-label="顾客信息" align="start" className="preview-facts">
          <dl>
            {facts.map(([key, name]) => (
              <div key={key}>
                <dt>{name}</dt>
                <dd>{textOf(found[key])}</dd>
              </div>
            ))}
          </dl>
        </PopoverContent>
      </Popover>
      <Button
        variant="ghost"
        size="sm"
        className="push"
        disabled={talk.busy}
        onClick={() => void talk.act({ action: 'reset' })}
      >
        重置对话
      </Button>
    </div>
  )
}

/**
 * The select keeps no value of its own. The set-up screen and the tools popover both pass in the
 * one from `talk`, so they show the same choice.
 */
type LeadCardSelectProps = { value: PreviewCard; onChange(value: PreviewCard): void }

/** The card that the staff member sends when it asks for contact details. */
export const LeadCardSelect = ({ value, onChange }: LeadCardSelectProps) => (
  <NativeSelect aria-label="卡片信息" value={value} onChange={event => onChange(event.target.value as PreviewCard)}>
    <Options first="请选择获线时要发送的卡片" options={LEAD_CARD_TYPES} />
  </NativeSelect>
)
