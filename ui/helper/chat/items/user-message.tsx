/*
 * Draws one message of the user: its files as buttons that open them, its text as a bubble, and
 * the state of sending below. The item's content is split twice, into text and into files, and a
 * skill at the start of the text is taken out to be drawn as a badge. While a message is waiting a
 * note says so; once it has failed, the conversation's talk can retry or withdraw it by its key.
 */
import { FileText } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { splitSkill } from '#common/agent/draft.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { LazyPicture } from '#ui/kit/parts/pictures.tsx'
import { useAlone } from '#ui/kit/use-alone.ts'
import { fileAddress, nameOf } from '../file-addresses.ts'
import { usePage, useSessionId } from '../services/use-page.ts'
import type { ItemOf } from '../talk/item.ts'

/** The label of the skill with which a message begins. */
function SkillMark({ name }: { name: string }) {
  // The label known at the first render is shown at once; `labelOf` then looks it up for this
  // session and replaces it.
  const { trigger } = usePage()
  const sessionId = useSessionId()
  const [label, setLabel] = useState(() => trigger.knownLabel(name))
  useEffect(() => {
    // Cleared when the name or session changes or the badge goes, so that a slow answer for an
    // earlier name can't overwrite the label of the present one.
    let current = true
    void trigger.labelOf({ sessionId }, name).then(found => current && setLabel(found))
    return () => {
      current = false
    }
  }, [trigger, sessionId, name])
  // The bare name stands in as long as no label is found.
  return <span className="badge">{label ?? name}</span>
}

export const UserMessage = memo(({ item }: { item: ItemOf<'user'> }) => {
  const page = usePage()
  const sessionId = useSessionId()
  const talk = page.conversations.talkOf(sessionId)
  const { busy, alone } = useAlone()
  // Without a talk for this session this does nothing; a failed withdrawal is reported as a toast.
  const withdraw = () => alone(async () => talk?.withdraw(item.key)).catch(toastFailure)
  // Parts that aren't text yield an empty list, which `flatMap` drops, so they leave no blank
  // lines between the texts.
  const text = item.content.flatMap(part => (part.type === 'text' ? part.text : [])).join('\n')
  const { skill, words } = splitSkill(text)
  // A file without a name of its own is named after its path.
  const files = item.content.flatMap(part =>
    part.type === 'text' ? [] : { ...part, name: nameOf(part.name ?? part.path) },
  )

  return (
    <div className="said" data-state={item.state}>
      {files.length > 0 && (
        <div className="said-files">
          {files.map(({ type, path, name }) => (
            <button
              key={path}
              type="button"
              className={type === 'image' ? 'said-picture' : 'tag'}
              onClick={() => page.openFile(sessionId, path, name)}
            >
              {type === 'image' ? (
                <LazyPicture src={fileAddress(sessionId, path)} alt={name} />
              ) : (
                <>
                  <FileText className="icon" />
                  <span className="cut">{name}</span>
                </>
              )}
            </button>
          ))}
        </div>
      )}
      {(skill || words) && (
        <div className="bubble ours">
          {skill && <SkillMark name={skill} />}
          {words}
        </div>
      )}
      {item.state === 'waiting' && <small className="quiet">排队中，答完这一条就处理</small>}
      {item.state === 'failed' && (
        <div className="beside">
          <small className="trouble" role="alert">
            {item.failure}
          </small>
          <Button variant="link" size="sm" onClick={() => void talk?.retry(item.key)}>
            重新发送
          </Button>
          <Button variant="link" size="sm" busy={busy} onClick={withdraw}>
            撤回修改
          </Button>
        </div>
      )}
    </div>
  )
})
