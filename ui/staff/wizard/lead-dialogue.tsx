/*
 * Renders the example conversation that belongs to the current answer of a lead question.
 * `shownOption` picks the option, and its lines become events, customer messages or AI messages
 * according to their role.
 */
import { UserRound } from 'lucide-react'
import type { StaffData } from '#common/staff/records.ts'
import { classes, ProductLogo } from '#ui/kit/parts/index.ts'
import { type LeadStep, shownOption } from './lead-steps.ts'

/** What the chosen answer makes of a conversation. */
export function LeadDialogueIllustration({ step, data }: { step: LeadStep; data: StaffData }) {
  // An unknown answer still gets a conversation, so `value` may differ from the stored one. It is
  // part of the list's key, so another answer rebuilds the list instead of updating it. Within an
  // option the text is the key of a line, so no two lines may have the same text.
  const { value, scene, lines } = shownOption(step, data)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <aside className="staff-dialogue" aria-label="获线对话示意" tabIndex={0}>
      <h2>{scene}</h2>
      <ol key={`${step.key} ${value}`}>
        {lines.map(([role, text], index) =>
          role === '事件' ? (
            <li key={text} className="event" style={{ ['--place' as string]: index }}>
              <span className="badge">事件</span>
              <span className="small quiet">{text}</span>
            </li>
          ) : (
            <li
              key={text}
              className={role === '顾客' ? 'customer' : undefined}
              style={{ ['--place' as string]: index }}
            >
              <span className="avatar">{role === 'AI' ? <ProductLogo /> : <UserRound className="icon" />}</span>
              <div>
                <small className="small quiet">{role}</small>
                <p className={classes('bubble', role === 'AI' && 'ours')}>{text}</p>
              </div>
            </li>
          ),
        )}
      </ol>
      <p className="small quiet">
        对话消息仅做功能说明，
        <br />
        实际AI会根据业务和上下文针对性回复
      </p>
    </aside>
  )
}
