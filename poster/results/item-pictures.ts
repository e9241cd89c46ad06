/*
 * Draws a poster in the form its place needs: plain picture, button, grid cell, thumbnail or entry
 * in the switcher. They share `itemPicture`, except for the switcher, which shows names only; it
 * returns the SVG of a ready item and a `stateBox` for any other status. The buttons carry a
 * `data-action` and a `data-index`, and the index must be the position in the result's full list,
 * since it is compared with `selectedIndex` and marks the selected poster. In grid cells and
 * thumbnails a ready poster opens enlarged, while an unfinished one is selected.
 */
import { posterSvg } from '../layers/index.ts'
import { displayLabel } from '../protocol/index.ts'
import type { Item, ItemStatus } from '../state/records.ts'
import { dimensions, selectedIndex, state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'

/**
 * The type demands a text for each status but `ready`. A new status therefore fails to compile
 * until it has one, and the lookup in `itemPicture`, which handles `ready` first, finds a text for
 * each of the others.
 */
const statusTexts: Readonly<Record<Exclude<ItemStatus, 'ready'>, string>> = {
  pending: '待生成',
  submitting: '正在提交',
  running: '正在生成',
  loading: '正在载入',
  failed: '未完成',
  unknown: '结果待核实',
}
/**
 * `pending` isn't at work, as nothing was submitted yet, and neither is `unknown`; `isBusy` adds
 * that one itself. This is also the default for the spinner in `stateBox`.
 */
export const isAtWork = ({ status }: Pick<Item, 'status'>) => ['submitting', 'running', 'loading'].includes(status)

/** The aspect ratio as a CSS variable, which avoids a layout shift when the picture loads. */
export function shapeOf(item: Pick<Item, 'fields'>): string {
  // Width comes first: 1000 by 1250 gives `--ratio: 0.8`. Only the item's fields are needed, so a
  // draft can be measured before an item exists.
  const { width, height } = dimensions(item)
  return `--ratio: ${width / height}`
}

/** The placeholder of an unfinished poster. */
export const stateBox = (item: Pick<Item, 'fields' | 'status'>, content: Markup, isTurning = isAtWork(item)): Markup =>
  html`<span class="waiting" data-status="${item.status}" style="${shapeOf(item)}">${
    isTurning ? html`<span class="spinner"></span>` : icon(item.status === 'failed' ? 'trouble' : 'picture', 20)
  }${content}</span>`

/** The poster, or its status. */
export const itemPicture = (item: Item): Markup =>
  item.status === 'ready' ? posterSvg(item) : stateBox(item, html`<span>${statusTexts[item.status]}</span>`)

/**
 * For other posters this is false, which leaves the attribute out.
 */
const chosen = (index: number) => index === selectedIndex() && html`aria-current="true"`

/** A poster; if finished, a button that opens it enlarged. */
export const pictureButton = (item: Item, index: number): Markup =>
  item.status === 'ready'
    ? html`<button type="button" class="poster-button" data-action="preview-picture" data-index="${index}" style="${shapeOf(item)}"
        aria-label="查看${displayLabel(item, index)}大图" ${chosen(index)}>${itemPicture(item)}</button>`
    : itemPicture(item)

/** An item in a grid, with its name and selection. */
export const singleFrame = (item: Item, index: number): Markup =>
  html`<figure class="cell" data-key="${index}">${
    item.status === 'ready'
      ? pictureButton(item, index)
      : html`<button type="button" class="poster-button" data-action="select" data-index="${index}" style="${shapeOf(item)}"
          aria-label="选择${displayLabel(item, index)}" ${chosen(index)}>${itemPicture(item)}</button>`
  }<figcaption><span class="cut">${displayLabel(item, index)}</span>${
    item.kind === 'angles' && html`<small class="quiet">AI 推演</small>`
  }</figcaption></figure>`

/** A thumbnail below the large picture. */
export const thumbnail = (item: Item, index: number): Markup =>
  html`<button type="button" class="poster-button" data-action="${item.status === 'ready' ? 'preview-picture' : 'select'}"
    data-index="${index}" data-key="thumb-${index}" style="${shapeOf(item)}" aria-label="查看第${index + 1}张" ${chosen(index)}>${itemPicture(item)}</button>`

/** Buttons to switch between the posters of a result. */
export const itemSwitcher = (items: readonly Item[]): Markup =>
  items.length < 2
    ? html``
    : html`<nav class="item-switcher" aria-label="选择要编辑的图片">${items.map(
        (item, index) => html`<button type="button" class="choice" data-action="select" data-index="${index}"
          aria-pressed="${String(index === selectedIndex())}" ${item.status !== 'ready' && html`disabled`}
          ><span class="cut">${displayLabel(item, index)}</span>${!state.downloadOriginal && item.attachments.length > 0 && html`<i class="dot" title="已合成附加信息"></i>`}</button>`,
      )}</nav>`
