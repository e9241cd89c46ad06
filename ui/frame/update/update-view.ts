/*
 * Decides what the update dialog says for a given updater state. Running work is shown in any
 * case, an offer unless its version was dismissed, and the remaining reports only after a check by
 * hand.
 */
import type { UpdateState } from '#common/bridge/index.ts'

/** What the user has dismissed: a version, or a kind of report. */
export type DismissedUpdate = string

export type UpdateView =
  | { kind: 'working'; heading: string; body?: string; percent?: number }
  | { kind: 'available' | 'failed' | 'current' | 'unavailable'; heading: string; body?: string }

/**
 * Keyed by status, so `updateView` can look up the texts directly.
 */
const working = {
  downloading: { heading: '正在下载更新' },
  preparing: { heading: '正在准备安装' },
  saving: { heading: '正在保存当前工作' },
  installing: { heading: '正在安装', body: '完成后会自动打开客户端。' },
}

/**
 * Missing, `NaN` and infinite progress count as 0; finite values are clamped, so 140 gives 100 and
 * -1 gives 0.
 */
const percentOf = (progress: number | undefined) =>
  Number.isFinite(progress) ? Math.min(100, Math.max(0, progress ?? 0)) : 0

/** The dialog's content, or null for none. Automatic checks stay silent unless they find a new version. */
export function updateView(state: UpdateState | null, dismissed: DismissedUpdate): UpdateView | null {
  switch (state?.status) {
    case 'downloading':
      return { kind: 'working', ...working.downloading, percent: percentOf(state.progress) }
    case 'preparing':
    case 'saving':
    case 'installing':
      return { kind: 'working', ...working[state.status] }
    case 'available':
      // Returns inside this switch, so an offer never reaches the `manual` test below.
      if (dismissed === state.version) return null
      return {
        kind: 'available',
        heading: 'Morvia AI 有新版本',
        body: '更新将自动下载并安装，完成后客户端会自动打开。',
      }
  }
  if (!state?.manual || dismissed === state.status) return null
  switch (state.status) {
    case 'error':
      return {
        kind: 'failed',
        heading: state.errorPhase === 'install' ? '更新暂未完成' : '检查更新失败',
        body: state.error,
      }
    case 'current':
      return { kind: 'current', heading: '当前已是最新版本', body: `当前版本 V${state.currentVersion}` }
    case 'unavailable':
      return {
        kind: 'unavailable',
        heading: '当前设备暂无可用更新',
        body: `当前版本 V${state.currentVersion}，暂未发布适用于此设备的新版本。`,
      }
    // Reached by a manual state without a report, such as a check that is still running.
    default:
      return null
  }
}
