import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'
import type { HelpTarget } from '../shell/places.ts'

export type HelpCenterProps = {
  onBack(): void
  onOpen(target: HelpTarget): void
  canOpen(target: HelpTarget): boolean
}

export const HelpCenter = (_: HelpCenterProps) => <ComingScreen title="帮助中心" text="每件事怎么做" />
