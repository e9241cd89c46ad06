/*
 * Connects the desktop's requests to open a conversation with the page's services. One `opening`
 * object holds the state: the desktop and the two lists drive it, and the components in the header
 * and the hero area receive it as a prop. The setup runs inside a scope that offers all the listed
 * services.
 */
import type { DesktopGlobals, PageContext, PageModule } from '../chat/contract.ts'
import { addStyles } from './add-styles.ts'
import { CompanionResult } from './mentor-entry/companion-result.tsx'
import styles from './mentor-entry/mentor-entry.css?inline'
import { createOpening } from './mentor-entry/opening.ts'
import { Capabilities, DraftOffer } from './mentor-entry/questions.tsx'

const services = ['uiWorkspace', 'workspaces', 'sessions', 'layout', 'conversation'] as const

/** Lets the program open conversations with the mentor on the helper's page. Does nothing outside the desktop. */
export const install: PageModule['install'] = (ctx: PageContext) => {
  const { morviaConversation } = globalThis as DesktopGlobals
  if (!morviaConversation) return
  ctx.inject(services, scope => {
    const uiWorkspace = scope.use('uiWorkspace')
    const [sessions, workspaces] = [scope.use('sessions'), scope.use('workspaces')]
    const [layout, conversation] = [scope.use('layout'), scope.use('conversation')]
    const opening = createOpening({ uiWorkspace, sessions, workspaces, layout, conversation })

    scope.effect(() => {
      const { startSession } = uiWorkspace
      // A preset given by the caller wins. Otherwise new conversations get the mentor's preset
      // while the mentor is presented, and `undefined` while the helper is.
      const started: typeof startSession = (workspaceId, options) =>
        startSession(workspaceId, { ...options, agentPreset: options?.agentPreset ?? opening.presetOfNew() })
      uiWorkspace.startSession = started
      return () => {
        // Restores the original only if nobody has replaced the function since; otherwise a later
        // wrapper would be thrown away.
        if (uiWorkspace.startSession === started) uiWorkspace.startSession = startSession
      }
    })
    addStyles(scope, styles)

    const slots = scope.use('slots')
    slots.register({ name: 'tool.call.toolview', key: 'ip_companion', id: 'morvia-companion-result' }, CompanionResult)
    slots.register({ name: 'conversation.session.header.actions', id: 'morvia-mentor-draft', order: -12 }, props => (
      <DraftOffer {...props} opening={opening} />
    ))
    slots.register({ name: 'conversation.hero.options', id: 'morvia-mentor-capabilities', order: 5 }, props => (
      <Capabilities {...props} opening={opening} />
    ))

    // Both lists must be ready before a conversation can be opened, so a change in either one
    // triggers another attempt.
    scope.effect(() => workspaces.list.subscribe(opening.changed))
    scope.effect(() => sessions.list.subscribe(opening.changed))
    scope.effect(() => morviaConversation.onOpen(opening.open))
    // Does nothing now but returns `end` as the cleanup, which stops the retry timer and pending
    // openings.
    scope.effect(() => opening.end)
  })
}
