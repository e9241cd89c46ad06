/*
 * Shows a placeholder for the usage page; `back` goes unused.
 */
import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CustomerUsagePage = (_: { back(): void }) => <ComingScreen title="用量" text="额度与用量" />
