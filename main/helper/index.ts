import type { PublicUser, SnapshotSource } from '#common/account.ts'
import type { Bounds, CompanionRequest, TourAction } from '#common/bridge/index.ts'
import type { Call, DesktopShell, Window } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { MediaService } from '../neighbours/generation.ts'
import type { MentorResources } from '../neighbours/mentor.ts'
import { notYet } from '../neighbours/not-yet.ts'

export type AgentHost = {
  reset(): Promise<void>
  showHelper(bounds: Bounds): Promise<unknown>
  showMentor(options: Bounds & { sessionId?: string; prompt?: string }): Promise<unknown>
  mentor(input: unknown): Promise<unknown>
  /** The article engine's way to the agent. */
  wechatGrowth(request: unknown): Promise<unknown>
  onboarding(input: unknown): Promise<boolean>
  hide(): void
  resize(bounds: Bounds): void
  navigationTooltip(input: unknown): void

  /** Channels of the helper view: each is given its sender first and refuses all others. */
  platformBootstrap(call: Call): unknown
  platformOpen(call: Call, page: unknown, bounds: unknown): Promise<unknown>
  platformResize(call: Call, bounds: unknown): Promise<unknown>
  platformClose(call: Call): Promise<unknown>
  openContext(call: Call): Promise<unknown>
  openCompanion(call: Call, input: unknown): Promise<unknown>
  onboardingAction(call: Call, input: unknown): Promise<unknown>
  pick(call: Call): Promise<unknown>
  credentialPresence(call: Call): Promise<unknown>
  browserAcquire(call: Call, workspace: unknown): Promise<unknown>
  browserRelease(call: Call, lease: unknown): Promise<unknown>
}

export type AgentHostOptions = {
  shell: DesktopShell
  window(): Window | null
  identity(): PublicUser | null
  snapshot: SnapshotSource
  mentorResources: MentorResources
  /** The business context with the account's brand images. */
  getContext(): Promise<unknown>
  assistantStream: CloudClient['assistantStream']
  media: MediaService['execute']
  onOpenCompanion(request: CompanionRequest): void
  onOnboardingAction(action: TourAction): void
  onOpenContext(): void
  onFailure(message: string): void
  runtimeRoot: string
}

/** Without a helper view no sender is the right one. */
export function createHarness(_: AgentHostOptions): AgentHost {
  const closed = notYet('生意帮手')
  const refuse = (sentence: string) => async () => {
    throw new Error(sentence)
  }
  const account = refuse('不允许的账户页面请求')
  const helper = refuse('不允许的生意帮手请求')
  return {
    reset: async () => {},
    showHelper: closed,
    showMentor: notYet('IP 导师'),
    mentor: notYet('IP 导师'),
    wechatGrowth: closed,
    onboarding: async () => false,
    hide: () => {},
    resize: () => {},
    navigationTooltip: () => {},
    platformBootstrap: () => null,
    platformOpen: account,
    platformResize: account,
    platformClose: account,
    openContext: helper,
    openCompanion: helper,
    onboardingAction: helper,
    pick: helper,
    credentialPresence: helper,
    browserAcquire: helper,
    browserRelease: helper,
  }
}
