import type { Api } from '../host.ts'

/** What the protocol needs of the page around it. */
export type Page = {
  api: Api
  render(): void
  toast(message: string): void
  closeDrawer(): void
  /** Brings the first alert of the page into view. */
  showAlert(): void
  /** Resolves when the posters' typefaces are loaded. */
  warmFonts(): Promise<void>
}

export const stillRunning = '本次生成仍在处理中，请勿重复提交。'
export const tasksRunning = '本次任务仍在处理中。'
export const inputsChanged = '资料已变更，请重新生成。'
