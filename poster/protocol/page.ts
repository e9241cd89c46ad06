import type { PosterNotice } from '#common/posters/frame.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type { Api } from '../host.ts'
import { sceneTitles } from '../state/scenes.ts'
import { key, state } from '../state/state.ts'
import type { Question } from '../view/index.ts'

/** The dependencies of planning and ordering, which unit tests replace. */
export type Page = {
  api: Api
  render(): void
  toast(message: string): void
  /** Shows a notice in the window, over any screen, unless the user already sees it on the page. */
  notify(notice: PosterNotice): void
  closeDrawer(): void
  /** Resolves to whether the user agrees. */
  ask(question: Question): Promise<boolean>
  /** The field of the draft with an incomplete or impossible date, which the browser reports as empty. */
  unreadDate(): string | undefined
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

/** Tells the user why nothing was ordered: the form of these posters says it, too, but he may be elsewhere by now. */
export function tellFailure({ notify }: Pick<Page, 'notify'>, work: string, text: string): void {
  const [scene] = work.split('-') as [PosterScene]
  notify({ text, about: sceneTitles[scene], isShown: key() === work && state.step === 1 })
}
