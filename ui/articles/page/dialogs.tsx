/*
 * Turns the dialog name held in the page's state into the component that draws it. Since the state
 * holds a single name, setting another one replaces the open dialog instead of stacking a second
 * on top.
 */
import type { ReactNode } from 'react'
import { BindDialog } from '../accounts/bind-dialog.tsx'
import { ManualDialog } from '../accounts/manual-dialog.tsx'
import { AccountSettingsDialog, DetachDialog } from '../accounts/settings-dialogs.tsx'
import { SyncDialog, TargetDialog } from '../accounts/sync-dialogs.tsx'
import { LengthDialog } from '../brief/length-dialog.tsx'
import { CoverDialog } from '../choices/cover-dialog.tsx'
import { TitlesDialog } from '../choices/titles-dialog.tsx'
import { DeleteDialog, PreviewDialog } from '../list/dialogs.tsx'
import { ThemeConfirmDialog, ThemePreviewDialog, ThemesDialog } from '../themes/dialogs.tsx'
import { useGrowth } from './context.ts'
import type { GrowthDialog } from './state.ts'

/**
 * Typed as a full record, so a name added to `GrowthDialog` without a component here fails to
 * compile.
 */
const dialogs: Record<GrowthDialog, () => ReactNode> = {
  'wechat-auth': BindDialog,
  'wechat-target': TargetDialog,
  'wechat-sync': SyncDialog,
  'wechat-detach': DetachDialog,
  'account-settings': AccountSettingsDialog,
  manual: ManualDialog,
  preview: PreviewDialog,
  delete: DeleteDialog,
  themes: ThemesDialog,
  'theme-preview': ThemePreviewDialog,
  'theme-confirm': ThemeConfirmDialog,
  length: LengthDialog,
  titles: TitlesDialog,
  cover: CoverDialog,
}

/** The one dialog that is open. */
export function GrowthDialogs() {
  const dialog = useGrowth(state => state.dialog)
  // Without a name this stays falsy and nothing is rendered. The capital letter makes JSX treat
  // the variable as a component.
  const Open = dialog && dialogs[dialog]
  return Open ? <Open /> : null
}
