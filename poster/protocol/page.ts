import type { Api } from '../host.ts'
import type { Question } from '../view/index.ts'

/** The dependencies of planning and ordering, which unit tests replace. */
export type Page = {
  api: Api
  render(): void
  toast(message: string): void
  /** Shows a message in the window, over any screen, unless the user sees it on the page: `isShown`. */
  notify(message: string, isShown: boolean): void
  closeDrawer(): void
  /** Resolves to whether the user agrees. */
  ask(question: Question): Promise<boolean>
  /** Scrolls to the first error message. */
  showAlert(): void
  /** Resolves when the posters' fonts have loaded. */
  warmFonts(): Promise<void>
}

export const stillRunning = '本次生成仍在处理中，请勿重复提交。'
export const tasksRunning = '本次任务仍在处理中。'
export const interrupted = '登录中断过，海报还没有提交，请再次点击生成。'
export const inputsChanged = '资料已变更，请重新生成。'
export const notOrdered = '准备期间您转到了其他海报，这次没有生成，请重新生成。'
