/*
 * Draws the conversation as a thread: the stored messages, then the text being sent, then a typing
 * bubble while an answer is awaited. Events appear as plain lines, and other messages as bubbles
 * on the side of their sender. Messages have no id, so their place in the list identifies them,
 * both for rendering and for deletion.
 */
import { Trash2 } from 'lucide-react'
import type { StaffPreview, StaffPreviewMessage } from '#common/staff/preview.ts'
import { AssetImage } from '#ui/console/shared/files/asset-image.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { ThreadPlace } from '#ui/console/shared/thread/thread-place.tsx'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { catchFocus, classes, Tool } from '#ui/kit/parts/index.ts'

type PreviewMessagesProps = {
  preview: StaffPreview
  staffId: string
  /** The customer's message that is being sent. */
  sending: string
  /** The staff member is working on an answer. */
  answering: boolean
  /** Messages can't be deleted at the moment. */
  locked: boolean
  /**
   * `index` is the place in the stored message list and is sent to the server as it is. Filtering
   * or sorting the messages before they are drawn would delete the wrong one.
   */
  onDelete(index: number): Promise<unknown>
}

/**
 * The preview's id is part of the query key as well as of the path, so images of two conversations
 * don't share an entry.
 */
const PreviewMessageImage = ({ id, previewId }: { id: string; previewId: string }) => (
  <AssetImage
    queryKey={consoleKey('material-image', previewId, id)}
    path={`/previews/${previewId}/images/${id}`}
    loading="加载图片…"
    failure="图片暂时无法读取"
  />
)

/**
 * The opening line is named as it is, while other labels are shown as the name of a skill.
 */
const sourceOf = (label: string) => (label === '开场白' ? `使用 ${label}` : `使用 ${label} 技能`)

/** Only some events have a text. */
const eventText = (content: string) => (content === 'mutual_follow' ? '互相关注' : content || '事件')

/** The messages of the preview. The merchant plays the customer, whose messages are on the right. */
export function PreviewMessages(props: PreviewMessagesProps) {
  const { preview, staffId, sending, answering, locked, onDelete } = props
  const { messages = [] } = preview.data
  // Builds an id for each entry from the conversation and its place. With two messages and an
  // answer awaited, the places are 0, 1 and 2, the last one standing for the typing bubble.
  const shown = [...messages, ...(answering ? [{}] : [])].map((_, index) => ({ id: `${preview.id} ${index}` }))

  async function remove(index: number, button: HTMLElement) {
    // Looked up before the deletion: afterwards the button may have left the page, and `closest`
    // would no longer find the thread.
    const thread = button.closest<HTMLElement>('.thread')
    await onDelete(index)
    // Rows are keyed by place, so deleting any message removes the last row. If that row held the
    // pressed button, the focus is lost with it.
    catchFocus(thread)
  }
  // An image message without an asset id falls back to its content.
  const bodyOf = ({ message_type, asset_id, content }: StaffPreviewMessage) =>
    message_type === 'image' && asset_id ? <PreviewMessageImage id={asset_id} previewId={preview.id} /> : content
  return (
    <ThreadPlace label="对话内容" messages={shown} follows live>
      {messages.map((message, index) => {
        const { role, message_type, content, label } = message
        const isEvent = message_type === 'event'
        // Any role other than 'user' counts as the staff member. Events are sorted out first, so
        // their role doesn't matter.
        const isStaff = role !== 'user'
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a message has no other name than its place
          <li key={index} className={isEvent ? 'event' : isStaff ? 'staff' : 'customer'}>
            {isEvent ? (
              <p className="small quiet">{eventText(content)}</p>
            ) : (
              <>
                {isStaff && <StaffPortrait id={staffId} size={32} />}
                <div>
                  {label && <small className="small quiet">{sourceOf(label)}</small>}
                  <div className={classes('bubble', !isStaff && 'ours')}>{bodyOf(message)}</div>
                </div>
              </>
            )}
            <Tool label="删除消息" disabled={locked} onClick={({ currentTarget }) => void remove(index, currentTarget)}>
              <Trash2 className="icon" />
            </Tool>
          </li>
        )
      })}
      {sending && (
        <li className="customer">
          <div className="bubble ours">{sending}</div>
        </li>
      )}
      {answering && (
        <li className="staff">
          <StaffPortrait id={staffId} size={32} />
          <div className="bubble typing" role="status" aria-label="正在回复">
            <i />
            <i />
            <i />
          </div>
        </li>
      )}
    </ThreadPlace>
  )
}
