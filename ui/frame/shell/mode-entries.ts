/*
 * Builds the function that opens a video mode: on each call it takes a fresh snapshot of the
 * workspace and hands it, with navigation and telemetry, to `selectModeEntry`.
 */
import { useRouter } from '@tanstack/react-router'
import { useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { telemetry } from '#ui/kit/cloud/telemetry.ts'
import { mayLeave } from '#ui/kit/navigation.ts'
import type { ModeEntry } from './navigation.ts'
import { selectModeEntry } from './select-mode-entry.ts'

/** Opens a mode of making videos, from the sidebar or from the workbench. */
export function useSelectModeEntry(): (entry: ModeEntry) => Promise<void> {
  const router = useRouter()
  const { store, operations } = useWorkspaceStore()
  const shellBusy = useShellBusy()
  return entry =>
    selectModeEntry(entry, {
      workspace: { ...store.read(), ...operations },
      shellBusy,
      mayLeave,
      // The blockers are passed over here because `mayLeave` is handed along to ask them.
      go: route => router.navigate({ to: route, ignoreBlocker: true }),
      trackFeature: feature => telemetry.track({ name: 'feature_select', feature }),
    })
}
