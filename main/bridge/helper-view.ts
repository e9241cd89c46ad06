import type { DesktopShell } from '#platform/shell/index.ts'
import type { AgentHost } from '../helper/index.ts'

/** The helper view is a page of its own: the agent host checks these senders, not the main window's guard. */
export function registerHelperViewChannels(
  shell: Pick<DesktopShell, 'answer' | 'answerNow'>,
  harness: AgentHost,
): void {
  shell.answerNow('vav-platform:bootstrap', call => {
    // A synchronous call: it blocks the page until it is answered, and a failure would break the page's script.
    try {
      return harness.platformBootstrap(call)
    } catch {
      return null
    }
  })
  shell.answer('vav-platform:open', harness.platformOpen)
  shell.answer('vav-platform:bounds', harness.platformResize)
  shell.answer('vav-platform:close', harness.platformClose)
  shell.answer('morvia-harness:my-context-open', harness.openContext)
  shell.answer('morvia-harness:companion-open', harness.openCompanion)
  shell.answer('morvia-harness:tour-action', harness.onboardingAction)
  shell.answer('morvia-harness:directory-pick', harness.pick)
  shell.answer('morvia-harness:credential-presence', harness.credentialPresence)
  shell.answer('morvia-harness:browser-acquire', harness.browserAcquire)
  shell.answer('morvia-harness:browser-release', harness.browserRelease)
}
