/*
 * Offers a copy for the calendar: the button opens the topic editor with the title and text filled
 * in, and saving turns the edited draft into a stored topic. Saving checks the session first, then
 * sends the topic, and only after that closes the dialog and marks the button as added. If either
 * step fails, the dialog stays open with the message, so the user's edits are kept for another
 * try.
 */
import { CalendarPlus, Check } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { companionOperation } from '../calendar-request.ts'
import { today } from '../page/days.ts'
import type { TopicDraft } from '../page/topic-brief.ts'
import { TopicBriefEditor } from './topic-brief-editor.tsx'

type AddToCalendarButtonProps = {
  title: string
  text: string
  /** The sources of the copy, such as "library:" followed by an id. */
  sourceRefs?: readonly string[]
  disabled?: boolean
}

/** Adds a copy to the calendar as a topic. It remembers that it was added, so each copy needs its own React key. */
export function AddToCalendarButton({ title, text, sourceRefs = [], disabled = false }: AddToCalendarButtonProps) {
  const { user, generation } = useSession()
  const { busy, alone } = useAlone()
  const [isOpen, setOpen] = useState(false)
  // Set after a successful save and never reset, which keeps the button disabled for the life of
  // this component.
  const [isAdded, setAdded] = useState(false)
  const [error, setError] = useState('')

  async function save(draft: TopicDraft) {
    if (!user) return
    setError('')
    try {
      // Asks for the session again right before writing, naming the user and generation of this
      // render as the expected ones, since the account may have changed while the dialog was open.
      await signedIn(() => getDesktopBridge().getSession(), { expected: { ownerId: user.id, generation } })
      // Spread after the draft, so these fields win over whatever the draft carries. The new topic
      // gets a fresh id and starts at version 0, and the text goes in both as the copy and as its
      // source.
      const own = { id: crypto.randomUUID(), version: 0, source: 'viral', copy: text, sourceContent: text } as const
      await companionOperation('save_topic', { topic: { ...draft, ...own, sourceRefs: [...sourceRefs] } })
      setOpen(false)
      setAdded(true)
    } catch (failure) {
      setError(cleanBridgeError(failure, '添加未完成'))
    }
  }
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        disabled={disabled || isAdded || !text.trim()}
        onClick={() => {
          // Clears the message of an earlier attempt, which would otherwise greet the user in the
          // reopened dialog.
          setError('')
          setOpen(true)
        }}
      >
        {isAdded ? <Check className="icon" /> : <CalendarPlus className="icon" />}
        {isAdded ? '已加入日历' : '加入日历'}
      </Button>
      {isOpen && (
        <TopicBriefEditor
          initial={{ title, date: today(), copy: text, source: 'viral', targets: [] }}
          busy={busy}
          errorText={error}
          onClose={() => setOpen(false)}
          onSave={draft => void alone(() => save(draft))}
        />
      )}
    </>
  )
}
