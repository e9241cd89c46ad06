/*
 * Shows the head of a conversation: a button that opens the list, the title, and actions from a
 * slot that receives the conversation's context.
 */
import { PanelLeft } from 'lucide-react'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { Slots } from '../services/slots.tsx'
import { useConversations, useInConversation, usePage } from '../services/use-page.ts'

export function TalkHead({ sessionId }: { sessionId: string }) {
  const { panes } = usePage()
  // Undefined until the store has the row; the heading then falls back to the name for new
  // conversations.
  const title = useConversations(({ rows }) => rows[sessionId]?.projections.values.title)
  const inConversation = useInConversation(sessionId)
  return (
    <header className="talk-head">
      <Tool label="对话列表" className="opens-list" onClick={() => panes.set({ list: true })}>
        <PanelLeft className="icon" />
      </Tool>
      <h1 className="cut" title={title}>
        {title || '新对话'}
      </h1>
      <div className="beside push">
        <Slots name="conversation.session.header.actions" props={inConversation} />
      </div>
    </header>
  )
}
