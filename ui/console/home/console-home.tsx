import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'
import type { ChannelPlatform } from '../shell/places.ts'

export type ConsoleHomeProps = {
  channels: readonly ChannelPlatform[]
  canConnect: boolean
  onChannels(platform?: string): void
  onUsage(): void
  onHelp(): void
}

export const ConsoleHome = (_: ConsoleHomeProps) => <ComingScreen title="首页" text="今天的接待情况" />
