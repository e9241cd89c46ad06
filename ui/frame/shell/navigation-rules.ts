import type { CreationMode } from '#common/creation/modes.ts'
import { businessShellPaths, type EntryMode, nonCreationPaths, routeModes, type Step } from './navigation.ts'

/** Whether a mode is reached by this entry: two of them lead to two modes each. */
export const entryHasMode = (entry: EntryMode, mode: CreationMode) =>
  entry === mode || (entry === 'product_oral' && mode === 'product_showcase') || (entry === 'motion' && mode === 'omni')

const isCreationPath = (path: string) =>
  path !== '/' && !nonCreationPaths.includes(path) && !/^\/(ip-companion|poster|wechat-growth)\//.test(path)

/**
 * The mode whose steps are open in the sidebar, or null on screens outside creation. While a switch is under way the
 * mode that it leaves (`pendingNavMode`) still counts, until the new screen has come.
 */
export function openStepMode(
  path: string,
  { pendingNavMode, workspaceMode }: { pendingNavMode: CreationMode | null; workspaceMode: CreationMode },
): CreationMode | null {
  return isCreationPath(path) ? (routeModes[path] ?? pendingNavMode ?? workspaceMode) : null
}

/** A heartfelt video is published on two screens that its list shows as one step. */
export const isCurrentStep = (entry: EntryMode, { route }: Step, path: string) =>
  path === route || (entry === 'heartfelt' && route === '/cover' && path === '/publish')

export const isRemakePoster = (path: string) => path.startsWith('/poster/remake/')
export const isGrowth = (path: string) => path.startsWith('/wechat-growth/')
export const isMentor = (path: string) => path === '/mentor' || path.startsWith('/ip-companion/')

/** One account is looked at under the list of accounts. */
export function isCurrentGrowthView(view: string, path: string) {
  const shown = path.split('/')[2]
  return shown === view || (view === 'accounts' && shown === 'account')
}

/** Where the sidebar shrinks to its icons unless the user opens it; only there it has the button to do so. */
export const prefersRail = (path: string, narrow: boolean) => narrow || businessShellPaths.includes(path)
