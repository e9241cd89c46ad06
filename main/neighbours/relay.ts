import type { RelayState } from '#common/bridge/index.ts'
import type { AccountSession } from '../account/session.ts'
import type { AgentHost } from '../helper/index.ts'
import type { PortraitService } from '../portrait/index.ts'

export const relayOffline: RelayState = { state: 'offline', transport: 'cloud-relay' }

export type DesktopRelay = { snapshot(): RelayState; sync(): void; close(): void }

/** The phone's way to this computer. Until it is built, the computer is offline for the phone. */
export function createDesktopRelay(_: {
  origin: string
  auth: AccountSession
  harness: AgentHost
  portrait: PortraitService
  name: string
  onChange(state: RelayState): void
}): DesktopRelay {
  return { snapshot: () => relayOffline, sync: () => {}, close: () => {} }
}
