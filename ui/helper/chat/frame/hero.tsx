/*
 * Shows the start of a blank conversation: a heading, the choice of a preset, the workspace menu
 * and slots for further content. Presets and the chosen one come from the conversation store. A
 * click only sends the wish there, and the pressed button changes once the row in the store does.
 */
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { oneStop } from '#ui/kit/parts/fields/one-stop.ts'
import { Slot, Slots } from '../services/slots.tsx'
import { useConversations, useInConversation, usePage } from '../services/use-page.ts'
import { isFromHere } from '../talk/conversations.ts'
import type { Talk } from '../talk/talk.ts'
import { WorkspaceMenu } from './workspace-menu.tsx'

/** A blank conversation: who one talks to, and who else there is. */
export function Hero({ talk }: { talk: Talk }) {
  const { sessionId } = talk
  const { conversations, panes } = usePage()
  const presets = useConversations(state => state.presets)
  // Undefined as long as the store has no row for this conversation; no preset is then marked as
  // pressed.
  const chosen = useConversations(({ rows }) => rows[sessionId]?.projections.values.agentPreset)
  const inConversation = useInConversation(sessionId)
  const choose = (id: string) => conversations.choosePreset(sessionId, id).catch(toastFailure)
  // The choice appears only if there are at least two presets and `isFromHere` accepts the
  // conversation. Clicking the chosen preset again sends nothing.
  return (
    <section className="hero" aria-label="新对话">
      <Slot name="conversation.hero.brand.mark" props={{}} otherwise={<h2>想办什么事？直接说</h2>} />
      {presets.length > 1 && isFromHere(sessionId) && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
        <div ref={oneStop} className="presets" role="group" aria-label="和谁聊">
          {presets.map(({ id, name, description }) => (
            <button
              key={id}
              type="button"
              className="choice"
              aria-pressed={id === chosen}
              onClick={() => id !== chosen && choose(id)}
            >
              <b>{name}</b>
              <small className="quiet">{description}</small>
            </button>
          ))}
        </div>
      )}
      <WorkspaceMenu talk={talk} />
      <Slots name="settings.onboarding" props={{ close: () => panes.set({ settings: null }) }} />
      <Slots name="conversation.hero.options" props={inConversation} />
    </section>
  )
}
