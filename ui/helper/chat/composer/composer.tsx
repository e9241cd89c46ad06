import { ArrowUp, CircleAlert, FileText, Paperclip, Square, X } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { contentOf } from '#common/agent/draft.ts'
import type { InteractionAnswer } from '#common/agent/events.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Spinner } from '#ui/kit/parts/buttons.tsx'
import { catchFocus } from '#ui/kit/parts/over/return-focus.ts'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { LazyPicture } from '#ui/kit/parts/pictures.tsx'
import { pastedFiles } from '#ui/kit/pasted-files.ts'
import { type Store, usePicked, useStore, whenState } from '#ui/kit/store.ts'
import type { Candidate } from '../contract.ts'
import { fileAddress } from '../file-addresses.ts'
import { type Attachment, type Draft, type Drafts, uploadedOf } from '../services/drafts.ts'
import { usePage, useSessionId } from '../services/use-page.ts'
import { pendingOf } from '../talk/item.ts'
import type { Talk } from '../talk/talk.ts'
import { attachFiles, isUploading } from './attach.ts'
import { CandidateList, useCandidates } from './candidates.tsx'
import { PermissionMenu } from './permission.tsx'

type Props = {
  talk: Talk
  running: boolean
  showEnd(): void
}

const placeholders = {
  approval: '先决定上面的操作，或继续补充要求',
  question: '选一个，或在这里打字回答',
  none: '说说你想办的事，输入 / 选择技能',
}

/** The composer's field. Null on touch devices, where focusing it would open the on-screen keyboard. */
const typingPlace = () =>
  matchMedia('(pointer: coarse)').matches ? null : document.querySelector<HTMLElement>('.composer textarea')

export const focusComposer = () => typingPlace()?.focus({ preventScroll: true })

/** Moves the focus to the composer when the focused element is removed from the conversation. */
export const returnToComposer = () => catchFocus(typingPlace())

/** The pending question, which a message answers. */
function questionOf({ store }: Talk): string | null {
  const pending = pendingOf(store.read().items)
  return pending?.asked.kind === 'question' ? pending.key : null
}

/** With other text, files or another pending question it would be another message, or answer the question. */
const fingerprintOf = (talk: Talk, { skill, text, attachments }: Draft) =>
  JSON.stringify([questionOf(talk), skill, text, attachments.map(({ key }) => key)])

/** Waits for the files of a submitted message. Resolves to false if the composer no longer holds this message then. */
async function untilUploaded(talk: Talk, draft: Store<Draft>): Promise<boolean> {
  draft.set({ due: fingerprintOf(talk, draft.read()) })
  await whenState(draft, now => !isUploading(now))
  const now = draft.read()
  draft.set({ due: undefined })
  return now.due === fingerprintOf(talk, now) && contentOf(uploadedOf(now)).length > 0
}

/** The field for messages. It stays usable while an answer streams in. */
export function Composer({ talk, running, showEnd }: Props) {
  const page = usePage()
  const { conversations, drafts, remote, trigger } = page
  const { sessionId } = talk
  const draft = useStore(drafts.of(sessionId))
  const asked = usePicked(talk.store, ({ items }) => pendingOf(items))
  const field = useRef<HTMLTextAreaElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const [cursor, setCursor] = useState(0)
  const [dismissed, setDismissed] = useState('')
  const [stopping, setStopping] = useState(false)
  /** The question whose answer is on its way. */
  const [answering, setAnswering] = useState('')

  // With Chinese punctuation the key for "/" writes "、".
  const typed = /^[/、](\S*)$/.exec(draft.text.slice(0, cursor))
  const offers = useCandidates(typed && typed[0] !== dismissed ? (typed[1] ?? '') : null)
  const uploading = isUploading(draft)
  const question = questionOf(talk)
  const ready =
    (uploading || contentOf(uploadedOf(draft)).length > 0) && draft.phase === 'ready' && question !== answering
  const isDue = draft.due === fingerprintOf(talk, draft)

  /** The open question that was last scrolled into view for typed text: once each, as the user may scroll up again. */
  const shownQuestion = useRef('')
  useEffect(() => {
    if (!question || !draft.text.trim() || question === shownQuestion.current) return
    shownQuestion.current = question
    showEnd()
  })

  useEffect(() => {
    // The user writes on after a kept draft: the browser would put the caret before it.
    const typing = field.current
    typing?.setSelectionRange(typing.value.length, typing.value.length)
    focusComposer()
    return drafts.fieldRemoved
  }, [drafts])
  if (!running && stopping) setStopping(false)

  const choose = ({ name }: Candidate) => {
    drafts.change(sessionId, { skill: name, text: draft.text.slice(typed?.[0].length ?? 0).trimStart() })
    setCursor(0)
    field.current?.focus()
  }

  const submit = async () => {
    if (!ready) return
    focusComposer()
    if (uploading) {
      // This goes on while another conversation is open. A message to a removed one would bring it back.
      const isStillMeant = await untilUploaded(talk, drafts.of(sessionId))
      if (!isStillMeant || conversations.talkOf(sessionId) !== talk) return
    }
    const now = drafts.of(sessionId).read()
    if (question) {
      setAnswering(question)
      try {
        await answerQuestion(talk, question, drafts)
      } catch (failure) {
        toastFailure(failure)
      }
      return setAnswering('')
    }
    drafts.clear(sessionId)
    showEnd()
    void talk.send(contentOf(uploadedOf(now)), now.id)
  }

  const stop = async () => {
    setStopping(true)
    try {
      await talk.cancel()
    } catch (failure) {
      setStopping(false)
      toastFailure(failure)
    }
  }

  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const offered = offers.found[offers.at]
    if (offered) {
      const act: Record<string, () => void> = {
        ArrowDown: () => offers.move(1),
        ArrowUp: () => offers.move(-1),
        Enter: () => choose(offered),
        Tab: () => choose(offered),
        Escape: () => setDismissed(typed?.[0] ?? ''),
      }
      if (act[event.key]) {
        event.preventDefault()
        return act[event.key]?.()
      }
    }
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      // An Enter may still be held from another window.
      if (!event.repeat) void submit()
    }
    if (event.key === 'Backspace' && draft.skill && field.current?.selectionEnd === 0)
      drafts.change(sessionId, { skill: '' })
  }

  /** A press beside the text leaves the focus in it. What stands there, such as a file's name, can still be selected. */
  const pressFrame = (event: MouseEvent<HTMLDivElement>) => {
    const { target, currentTarget } = event
    if (![currentTarget, ...currentTarget.children].includes(target as Element)) return
    event.preventDefault()
    focusComposer()
  }

  /** Takes something out of the message by a button, which goes with it. */
  const remove = (part: Partial<Draft>) => {
    drafts.change(sessionId, part)
    focusComposer()
  }

  const take = (files: Iterable<File> | null) => {
    if (files) void attachFiles([...files], sessionId, { drafts, remote })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: leads to the field in it
    <div className="composer" data-session={sessionId} onMouseDown={pressFrame}>
      {offers.found.length > 0 && (
        <CandidateList found={offers.found} at={offers.at} onPoint={offers.setAt} onChoose={choose} />
      )}
      {draft.attachments.length > 0 && (
        <Attachments
          entries={draft.attachments}
          onRemove={key => remove({ attachments: draft.attachments.filter(each => each.key !== key) })}
        />
      )}
      <div className="writing">
        {draft.skill && (
          <span className="tag skill">
            {trigger.knownLabel(draft.skill) ?? draft.skill}
            <button type="button" aria-label="移除技能" onClick={() => remove({ skill: '' })}>
              <X className="icon" />
            </button>
          </span>
        )}
        <div className="grows" data-text={`${draft.text}\n`}>
          <textarea
            ref={field}
            rows={1}
            aria-label="消息"
            aria-controls={offers.found.length ? 'candidates' : undefined}
            aria-activedescendant={offers.found.length ? `candidate-${offers.at}` : undefined}
            placeholder={placeholders[asked?.asked.kind ?? 'none']}
            value={draft.text}
            enterKeyHint="send"
            onChange={event => {
              setCursor(event.target.selectionEnd)
              drafts.change(sessionId, { text: event.target.value })
            }}
            onSelect={event => setCursor(event.currentTarget.selectionEnd)}
            onKeyDown={press}
            onPaste={event => {
              const files = pastedFiles(event.clipboardData)
              if (!files.length) return
              event.preventDefault()
              take(files)
            }}
          />
        </div>
      </div>
      <div className="composer-tools">
        <Tool
          label="添加文件"
          onClick={() => {
            picker.current?.click()
            focusComposer()
          }}
        >
          <Paperclip className="icon" />
        </Tool>
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          aria-label="选择要添加的文件"
          onChange={event => {
            take(event.target.files)
            event.target.value = ''
          }}
        />
        <PermissionMenu talk={talk} onClosed={focusComposer} />
        <span className="push" />
        {running && (
          <Button variant="outline" size="sm" busy={stopping} onClick={stop}>
            <Square className="icon stop" />
            停止
          </Button>
        )}
        <Button
          size="icon"
          className="send"
          aria-label="发送"
          title="发送"
          busy={isDue}
          disabled={!ready}
          onClick={submit}
        >
          {!isDue && <ArrowUp className="icon" />}
        </Button>
      </div>
    </div>
  )
}

/** The attachments of the next message. */
function Attachments({ entries, onRemove }: { entries: readonly Attachment[]; onRemove(key: string): void }) {
  const sessionId = useSessionId()
  return (
    <ul className="attachments scrolls">
      {entries.map(({ key, name, part, failure }) => (
        <li key={key} className="tag" data-failed={failure ? '' : undefined}>
          {part?.type === 'image' && <LazyPicture src={fileAddress(sessionId, part.path)} alt="" />}
          {part?.type === 'file' && <FileText className="icon" />}
          {failure && <CircleAlert className="icon" />}
          {!part && !failure && <Spinner />}
          <span className="cut" title={name}>
            {name}
          </span>
          {failure && <span role="alert">{failure}</span>}
          <button type="button" aria-label={`移除${name}`} onClick={() => onRemove(key)}>
            <X className="icon" />
          </button>
        </li>
      ))}
    </ul>
  )
}

const none: readonly string[] = []
/** The choices that are ticked of a question. */
export const tickedOf = ({ ticked }: Draft, question: string) => (ticked?.question === question ? ticked.labels : none)

/** Converts a draft to the answer to a question. Answers are plain text, so files are given by path. */
function replyOf(draft: Draft, question: string): InteractionAnswer {
  const files = uploadedOf(draft).parts.map(({ path }) => `附件：${path}`)
  const text = [draft.text.trim(), ...files].filter(Boolean).join('\n')
  return { kind: 'question', choices: [...tickedOf(draft, question)], ...(text && { text }) }
}

/** Answers a question with all that is ticked and typed. */
export const answerQuestion = ({ sessionId, answer }: Talk, question: string, drafts: Drafts): Promise<void> =>
  drafts.handOver(sessionId, draft => answer(question, replyOf(draft, question)))
