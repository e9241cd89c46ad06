import { createMessageLoop } from './messages.ts'
import { createHostServices } from './services.ts'
import type { AgentHostOptions } from './state.ts'
import { createSupervisor } from './supervisor.ts'
import { createHelperView } from './view/helper-view.ts'
import { createViewRequests } from './view/requests.ts'

export type { AgentHostOptions } from './state.ts'
export type AgentHost = ReturnType<typeof createHarness>

/**
 * The embedded agent: one host process per account, its page over the main window, and its interface for other
 * services.
 */
export function createHarness(options: AgentHostOptions) {
  const supervisor = createSupervisor(options, {
    onMessage: (state, message, settle) => onMessage(state, message, settle),
    removeView: state => view.removeView(state),
    overtake: () => view.overtake(),
  })
  const services = createHostServices(options, supervisor)
  const view = createHelperView(options, supervisor, services.mentor)
  const onMessage = createMessageLoop(options, supervisor, view.onReady)
  const requests = createViewRequests(options, supervisor, services.mentor)
  const { showHelper, showMentor, show, hide, resize, navigationTooltip, onboarding } = view
  return {
    /** Whether a model is answering: a talk, an article, topics or a diagnosis. */
    isAnswering: () => (supervisor.active?.models.size ?? 0) > 0,
    reset: supervisor.reset,
    saveDrafts: supervisor.saveDrafts,
    ...services,
    showHelper,
    showMentor,
    show,
    hide,
    resize,
    navigationTooltip,
    onboarding,
    ...requests,
  }
}
