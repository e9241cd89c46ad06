import { useRouter } from '@tanstack/react-router'
import { isCommerceMode } from '#common/creation/modes.ts'
import { accountCheck } from '#ui/creation/cloud/account.ts'
import { useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { type CreationWorkspace, useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { type TelemetryEvent, telemetry } from '#ui/kit/cloud/telemetry.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { mayLeave } from '#ui/kit/navigation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { type ModeEntry, navigationState } from './navigation.ts'

export type ModeEntryPlace = {
  workspace: Pick<CreationWorkspace, 'active' | 'projects' | 'loading' | 'opening' | 'whileOpening' | 'selectMode'>
  shellBusy: boolean
  /** Whether the account that has pressed the entry is still signed in. */
  isSignedIn(): Promise<boolean>
  /** Runs the present screen's navigation blockers. */
  mayLeave(route: ModeEntry['route']): Promise<boolean>
  go(route: ModeEntry['route']): Promise<void>
  trackFeature(feature: NonNullable<TelemetryEvent['feature']>): void
}

/** Opens a project of the entry's mode and then that mode's first screen. */
export async function selectModeEntry({ mode: entryMode, route }: ModeEntry, place: ModeEntryPlace): Promise<void> {
  const { workspace, shellBusy, isSignedIn, mayLeave, go, trackFeature } = place
  if (shellBusy || workspace.loading || workspace.opening) return
  const mode = entryMode === 'product_oral' ? navigationState.rememberedProductMode : entryMode
  try {
    // Opening another project remounts the present screen and discards what was typed there, so its blockers run first.
    if (!(await mayLeave(route))) return
    trackFeature(isCommerceMode(mode) || mode === 'heartfelt' ? 'video' : mode)
    // The list of projects lags behind the open project's draft, in which a video may have been ordered just now.
    const known = [workspace.active, ...workspace.projects].find(project => project?.mode === mode)
    await workspace.whileOpening(mode, async isThere => {
      await workspace.selectMode(mode, mode !== 'digital' && Boolean(known?.draft.videoIntent))
      if (isThere()) await go(route)
    })
  } catch (error) {
    if (await isSignedIn()) toastFailure(error, '项目加载失败')
  }
}

/** Opens a video mode from the sidebar or from the home screen. */
export function useSelectModeEntry(): (entry: ModeEntry) => Promise<void> {
  const router = useRouter()
  const { store, operations } = useWorkspaceStore()
  const shellBusy = useShellBusy()
  const { user, generation } = useSession()
  const scope = { ownerId: user?.id ?? '', generation }
  return entry =>
    selectModeEntry(entry, {
      workspace: { ...store.read(), ...operations },
      shellBusy,
      isSignedIn: () =>
        accountCheck(getDesktopBridge().getSession, scope)().then(
          () => true,
          () => false,
        ),
      mayLeave,
      go: route => router.navigate({ to: route, ignoreBlocker: true }),
      trackFeature: feature => telemetry.track({ name: 'feature_select', feature }),
    })
}
