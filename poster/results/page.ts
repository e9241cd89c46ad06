/*
 * Lays out the step with the results: the posters on one side, the adjusting panel on the other.
 * `resultPage` hands remakes to their own page and shows a loading face while there is nothing to
 * look at. Otherwise `visual` wraps `content`, which chooses between the status of a single
 * unfinished poster and a progress line above the layout for the route and mode. `drawSelected`
 * and `drawNote` later redraw small parts of the finished page, so they depend on the ids, the
 * class and the `data-index` written by the templates.
 */
import type { ProductMode } from '#common/posters/orders.ts'
import type { Item, Result } from '../state/records.ts'
import { modeLabels } from '../state/scenes.ts'
import { current, currentItem, planState, selectedIndex, state } from '../state/state.ts'
import { draw, html, type Markup } from '../view/index.ts'
import { activityFacts, previewBottom, wishNote } from './adjustments.ts'
import { itemPicture, pictureButton, singleFrame, stateBox, thumbnail } from './item-pictures.ts'
import { remakeResultPage } from './remake.ts'
import './results.css'

/** Step 2: the generated posters, and the panel to adjust them. */
export function resultPage(): Markup {
  if (state.route === 'remake') return remakeResultPage()
  const { preparing, confirming, preparationStage } = planState()
  // Preparing hides even an earlier result. Confirming takes over the page only if there is no
  // result yet; otherwise the posters stay visible.
  if (preparing || (confirming && !current()))
    return html`<div class="face loading" role="status"><span class="spinner"></span><h2>${preparationStage || '正在生成图片'}</h2></div>`
  return html`<div class="result">
    <section class="preview" aria-label="作品预览">
      <header class="beside"><h2>${state.route === 'product' ? modeLabels[state.mode] : '创作成果'}</h2>
        <button type="button" class="button link push" data-action="settings">返回设置</button></header>
      ${visual()}
    </section>
    ${previewBottom()}
  </div>`
}

/** The layout of the posters, which depends on the scene. */

function stateTexts({ status }: Result, item: Item): [title: string, text?: string] {
  // The title follows the status of the result, whereas the error text comes from the item.
  // Statuses not listed, such as `running`, fall through to the last title.
  switch (status) {
    case 'unknown':
      return ['结果待核实', '生成服务正在核实请求，请勿重复提交。']
    case 'loading':
      return ['正在载入图片']
    case 'failed':
      return ['本次生成未完成', item.error]
    default:
      return ['正在生成图片']
  }
}

/** The status of a result with a single, unfinished poster. */
function statePreview(result: Result, item: Item): Markup {
  const [title, text] = stateTexts(result, item)
  // Passed on explicitly, as `stateBox` would otherwise judge by the item's status and could
  // disagree with the title, which follows the result.
  const isTurning = result.status === 'loading' || result.status === 'running'
  const content = html`<span class="waiting-text" role="status"><b>${title}</b>${text && html`<span>${text}</span>`}</span>`
  return html`<div class="easel">${stateBox(item, content, isTurning)}</div>`
}

function progress({ status, items }: Result): Markup | null {
  const ready = items.filter(item => item.status === 'ready').length
  // A single poster has no progress line, since its picture or status says enough. With three
  // posters, two of them ready, the line ends in "2 / 3".
  if (items.length < 2) return null
  const isRunning = status === 'running' || status === 'loading'
  // The empty line stays after the last picture, to avoid a layout shift.
  return html`<p class="progress-line quiet" role="status">${
    ready < items.length &&
    html`${isRunning && html`<span class="spinner"></span>`}${isRunning ? '正在生成' : '生成进度'}<b>${ready} / ${items.length}</b>`
  }</p>`
}

/**
 * Items of another kind are skipped inside `map` instead of being filtered out before, so each
 * index stays the position in the full list. For `main`, `main`, `angles`, the cell of the third
 * item gets index 2; filtering first would give it 0, and a press would select the wrong poster.
 */
const cells = (items: readonly Item[], columns: number, kind?: ProductMode): Markup =>
  html`<div class="cells" style="--columns: ${columns}">${items.map(
    (item, index) => (!kind || item.kind === kind) && singleFrame(item, index),
  )}</div>`

/**
 * In the long picture, unfinished screens are plain placeholders without a button. In the grid
 * they can still be selected.
 */
const detail = (items: readonly Item[]): Markup =>
  html`<div class="segments views" role="group" aria-label="查看方式">
      <button type="button" data-action="grid" aria-pressed="${String(!state.long)}">分屏</button>
      <button type="button" data-action="long" aria-pressed="${String(state.long)}">长图</button>
    </div>
    ${state.long ? html`<div class="long-picture">${items.map(pictureButton)}</div>` : cells(items, 2)}`

/**
 * Each entry holds the kind, the heading and the number of columns; the sections appear in this
 * order.
 */
const bundleParts = [
  ['main', '主图', 2],
  ['angles', '多角度图', 3],
  ['detail', '详情页组图', 3],
] as const

/**
 * A part without items is left out together with its heading.
 */
const bundle = (items: readonly Item[]): Markup =>
  html`${bundleParts.map(
    ([kind, title, columns]) =>
      items.some(item => item.kind === kind) &&
      html`<section class="bundle-part" data-key="${kind}"><h3>${title}</h3>${cells(items, columns, kind)}</section>`,
  )}`

/**
 * The large picture and its thumbnail carry the same index, which is why `drawSelected` updates
 * several places.
 */
const showcase = (items: readonly Item[], item: Item): Markup =>
  html`<div class="easel">${pictureButton(item, selectedIndex())}</div>
    ${items.length > 1 && html`<div class="thumbnails">${items.map(thumbnail)}</div>`}`

/**
 * Decides both the layout in `posters` and the class in `visual`, so the two can't drift apart. A
 * product in `main` mode isn't a grid and gets the large picture.
 */
const isGrid = () => state.route === 'product' && ['angles', 'detail', 'bundle'].includes(state.mode)

function posters(items: readonly Item[], item: Item): Markup {
  if (!isGrid()) return showcase(items, item)
  // Only `angles` is left for the last case, with three columns.
  return state.mode === 'detail' ? detail(items) : state.mode === 'bundle' ? bundle(items) : cells(items, 3)
}

function content(): Markup | null {
  const [result, item] = [current(), currentItem()]
  if (!result || !item) return null
  // Only a lone poster gets the detailed status. With several, each picture shows its own and the
  // progress line sums them up.
  if (result.items.length === 1 && item.status !== 'ready') return statePreview(result, item)
  return html`${progress(result)}${posters(result.items, item)}`
}

export const visual = (): Markup =>
  html`<div id="visual" class="${isGrid() ? 'visual in-cells' : 'visual'}" data-scroll="results">${content()}</div>`

/** Redraws only what shows the selected poster's texts, while the user is typing them. */
export function drawSelected(item: Item): void {
  // Drawing inside the existing buttons, instead of rendering the page, leaves the field in which
  // the user is typing untouched.
  const places = document.querySelectorAll(`#visual .poster-button[data-index="${selectedIndex()}"]`)
  for (const place of places) draw(place, itemPicture(item))
  // Exists only for a ready activity poster. The content is replaced inside the element, so the
  // `details` itself stays as it is, open or closed.
  const facts = document.getElementById('activity-facts')
  if (facts) draw(facts, activityFacts(item))
  drawNote(item)
}

/** Redraws only the note on the request, while the user is typing that. */
export function drawNote(item: Item): void {
  // There is no note while the selected poster is unfinished, as the request box isn't drawn then.
  const note = document.getElementById('wish-note')
  if (note) draw(note, wishNote(item))
}
