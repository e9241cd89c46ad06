import { limits } from '../state/scenes.ts'
import { draw } from './draw.ts'
import { html } from './html.ts'
import { noticePlace } from './places.ts'

let hiding: ReturnType<typeof setTimeout> | undefined

/** Shows one notice; a later one takes its place. */
export function toast(message: string): void {
  clearTimeout(hiding)
  draw(noticePlace(), html`<div class="toast">${message}</div>`)
  hiding = setTimeout(() => draw(noticePlace(), html``), limits.noticeMs)
}
