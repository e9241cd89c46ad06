import type { ChildProcess } from 'node:child_process'
import type { PublicUser, SnapshotSource } from '#common/account.ts'
import type { MainMessage } from '#common/agent/channel.ts'
import type { CompanionRequest, TourAction } from '#common/bridge/index.ts'
import type { PendingTable } from '#common/queues.ts'
import type { DesktopShell, Partition, View, Window } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { RemoteSocket } from '../phone/carrier.ts'
import type { MobileLauncher } from '../phone/launcher/index.ts'
import type { MediaService } from './media/index.ts'
import type { MentorResources } from './mentor-resources.ts'
import type { StartupWatchdog } from './watchdog.ts'

export type AgentHostOptions = {
  shell: DesktopShell
  window(): Window | null
  identity(): Pick<PublicUser, 'id'> | null
  snapshot: SnapshotSource
  mentorResources: MentorResources
  /** The business context with the account's brand images. */
  getContext(): Promise<unknown>
  assistantStream: CloudClient['assistantStream']
  media: MediaService['execute']
  onOpenCompanion(request: CompanionRequest): boolean
  onOnboardingAction(action: TourAction): void
  onOpenContext(): void
  onFailure(message: string): void
  /** The folder for files that the helper's page exports. */
  downloadFolder(): Promise<string>
  runtimeRoot: string
  /** The host's entry, plugins, styles and bridge script. */
  hostRoot: string
  executable?: string
}

/** The state of one account's running agent host. */
export type HostState = {
  readonly owner: string
  readonly key: string
  readonly home: string
  readonly revision: number
  readonly generation: number | undefined
  ready: Promise<HostState>
  child: ChildProcess | null
  watchdog: StartupWatchdog | null
  startupFailure: string | null
  /** Pending mentor, article and credential requests to the child. */
  readonly requests: PendingTable<unknown>
  readonly mentorResources: Set<string>
  readonly media: Map<string, AbortController>
  readonly models: Map<string, AbortController>
  origin: string
  /** The URL that signs the partition in. It contains the token, so no page gets it. */
  entrance: string
  readonly partition: Partition
  view: View | null
  viewReady: Promise<void> | null
  tourToken: string | null
  hasTourStyle: boolean
  launcher: MobileLauncher | null
  readonly sockets: Set<RemoteSocket>
}

/** Sends if the channel is open; `failed` is called for a message that wasn't sent. */
export function sendTo(state: HostState, message: MainMessage, failed: () => void = () => {}): void {
  const { child } = state
  if (child?.connected) child.send(message, error => error && failed())
  else failed()
}
