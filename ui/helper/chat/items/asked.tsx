/*
 * Draws a request of the helper to the user: as an approval with two buttons, as a question with
 * choices, or, once it has an answer, as a short record. Both open cards send through one shared
 * hook, which remembers what was sent to lock the buttons. Ticks of a question with several
 * choices live in the session's draft rather than in the card, so the composer's code can send
 * them together with typed text.
 */
import { Check, CircleSlash, ShieldQuestion } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import type { Interaction, InteractionAnswer } from '#common/agent/events.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { Checkbox } from '#ui/kit/parts/fields/fields.tsx'
import { usePicked } from '#ui/kit/store.ts'
import { answerQuestion, returnToComposer, tickedOf } from '../composer/composer.tsx'
import { usePage, useSessionId } from '../services/use-page.ts'
import type { ItemOf } from '../talk/item.ts'
import type { Talk } from '../talk/talk.ts'

/**
 * Narrows the union of interactions to one kind, so that a card can read fields such as `choices`
 * without checking the kind again.
 */
type Asked<Kind extends Interaction['kind']> = { asked: Extract<Interaction, { kind: Kind }> }

/** Sends one answer; after a failure the card is usable again. */
function useAnswer(id: string) {
  const { conversations, drafts } = usePage()
  const sessionId = useSessionId()
  // Null as long as nothing is being sent. A success doesn't reset it: the card stays locked until
  // its item carries an answer and AskedCard replaces it.
  const [sent, setSent] = useState<InteractionAnswer | null>(null)
  // The focused button disappears with the question.
  useEffect(() => returnToComposer, [])
  // `answer` is only what the card remembers, while `work` decides what is really sent. For ticked
  // choices the two differ: the remembered answer has an empty list and just locks the card, and
  // answerQuestion gets the drafts to work from.
  const attempt = async (answer: InteractionAnswer, work: (talk: Talk) => Promise<unknown>) => {
    const talk = conversations.talkOf(sessionId)
    // Set before the wait, so that the buttons are locked while the answer is on its way.
    setSent(answer)
    try {
      if (talk) await work(talk)
    } catch (failure) {
      // Back to null unlocks the buttons for another try. The error ends here, so callers can
      // leave the promise alone.
      setSent(null)
      toastFailure(failure)
    }
  }
  return {
    sent,
    send: (answer: InteractionAnswer) => attempt(answer, talk => talk.answer(id, answer)),
    /** Sends what is ticked, with what the user has typed below. */
    sendTicked: () => attempt({ kind: 'question', choices: [] }, talk => answerQuestion(talk, id, drafts)),
  }
}

function Approval({ asked: { id, purpose, detail } }: Asked<'approval'>) {
  const { sent, send } = useAnswer(id)
  // Three states: null leaves both buttons free, true makes the allowing one busy and disables the
  // other, false does the reverse. So the user sees which answer is on its way.
  const allows = sent?.kind === 'approval' ? sent.allow : null
  return (
    <section className="card asks" aria-label="需要你同意">
      <header className="beside">
        <ShieldQuestion className="icon" />
        <b>需要你同意</b>
      </header>
      <p>{purpose}</p>
      {detail && <pre className="detail">{detail}</pre>}
      <div className="actions">
        <Button
          variant="outline"
          busy={allows === false}
          disabled={allows === true}
          onClick={() => send({ kind: 'approval', allow: false })}
        >
          不允许
        </Button>
        <Button
          busy={allows === true}
          disabled={allows === false}
          onClick={() => send({ kind: 'approval', allow: true })}
        >
          允许
        </Button>
      </div>
    </section>
  )
}

function Question({ asked: { id, question, choices, multiple } }: Asked<'question'>) {
  const { sent, send, sendTicked } = useAnswer(id)
  const { drafts } = usePage()
  const sessionId = useSessionId()
  // Asked for with this question's id, as the draft belongs to the whole session and names the
  // question that its ticks are for.
  const chosen = usePicked(drafts.of(sessionId), draft => tickedOf(draft, id))
  const toggle = (label: string, on: boolean) => {
    // Labels keep the order of ticking, not that of the choices: with A and B ticked, removing A
    // and adding C gives B, C. Labels also serve as keys of the list, so they have to differ
    // within a question.
    const labels = on ? [...chosen, label] : chosen.filter(other => other !== label)
    drafts.change(sessionId, { ticked: { question: id, labels } })
  }
  // With `multiple` a click only changes the draft, and the button below sends, which needs at
  // least one tick. Otherwise a click on a choice sends it at once. Any remembered answer locks
  // both forms.
  return (
    <section className="card asks" aria-label="帮手的问题">
      <b className="question">{question}</b>
      <ul className="options">
        {choices.map(({ label, description }) => (
          <li key={label}>
            {multiple ? (
              <Checkbox
                className="option"
                label={<OptionWords label={label} description={description} />}
                checked={chosen.includes(label)}
                disabled={sent !== null}
                onChange={on => toggle(label, on)}
              />
            ) : (
              <button
                type="button"
                className="option row"
                disabled={sent !== null}
                onClick={() => send({ kind: 'question', choices: [label] })}
              >
                <OptionWords label={label} description={description} />
              </button>
            )}
          </li>
        ))}
      </ul>
      <div className="actions">
        <small className="quiet note">也可以在下面直接打字回答</small>
        {multiple && (
          <Button busy={sent !== null} disabled={chosen.length === 0} onClick={sendTicked}>
            选好了
          </Button>
        )}
      </div>
    </section>
  )
}

const OptionWords = ({ label, description }: { label: string; description?: string }) => (
  <span>
    <b>{label}</b>
    {description && <small className="quiet">{description}</small>}
  </span>
)

/** A question or approval with its answer, in short. */
function Answered({ asked, answer }: { asked: Interaction; answer: InteractionAnswer }) {
  if (asked.kind === 'approval') {
    // The check of the kind comes first because a dropped request has an answer as well, but no
    // decision in it.
    const allowed = answer.kind === 'approval' && answer.allow
    // Dropped is told apart from refused: both show the crossed circle, but only a refusal is
    // worded as the user's decision.
    const words = answer.kind === 'dropped' ? '没有等到答复' : allowed ? '已允许' : '没有允许'
    return (
      <div className="step">
        {allowed ? <Check className="icon" /> : <CircleSlash className="icon" />}
        <span>{words}</span>
        <span className="subject cut">{asked.purpose}</span>
      </div>
    )
  }
  // Choices come first, then the typed text, and empty parts fall out: choices A and B with the
  // text C become “A、B、C”. A dropped question gives an empty string, for which the bubble says
  // that there was no answer.
  const said = answer.kind === 'question' ? [...answer.choices, answer.text ?? ''].filter(Boolean).join('、') : ''
  return (
    <div className="answered">
      <p className="quiet">{asked.question}</p>
      <div className="said">
        <div className="bubble ours">{said || '没有回答'}</div>
      </div>
    </div>
  )
}

export const AskedCard = memo(({ item: { asked, answer } }: { item: ItemOf<'asked'> }) => {
  // The answer in the item decides, not what a card remembers. Once it is there, the open card
  // unmounts, and the cleanup in useAnswer calls returnToComposer.
  if (answer) return <Answered asked={asked} answer={answer} />
  return asked.kind === 'approval' ? <Approval asked={asked} /> : <Question asked={asked} />
})
