/*
 * Builds the markup of the panel beside the posters: title, status, editable texts, the request
 * box, buttons for redoing and restoring, and the footer. `previewBottom` takes the current result
 * and item from the shared state and hands them to `content`, which picks the sections by status
 * and route. The code assigns nothing to that state; its controls carry `data-action` and
 * `data-input` marks for handlers elsewhere. `wishNote` and `activityFacts` are also drawn on
 * their own while the user types, so their containers need fixed ids.
 */
import { displayLabel, isUntraceable, wordsOf } from '../protocol/index.ts'
import { readWish } from '../setup/wishes.ts'
import type { Item, Result, Words } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { current, currentItem, draft, isMissing, planState, selectedIndex, state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'
import { isAtWork } from './item-pictures.ts'

/** The panel for adjusting the selected poster. */

/** Whether an earlier version can be restored: not while an order is running. */
export const canRestore = (item: Item) =>
  Boolean(item.versions?.length) && ['ready', 'failed', 'unknown'].includes(item.status)

/**
 * An `unknown` item blocks like a running one, because its order may still have gone through. With
 * the statuses `ready` and `unknown` the answer is true; with no items, only the plan decides.
 */
function isBusy(items: readonly Item[]): boolean {
  const { preparing, confirming } = planState()
  return Boolean(preparing || confirming) || items.some(item => isAtWork(item) || item.status === 'unknown')
}

/** Whether the page draws the poster's text, so that it can be edited without a new order. */
export const isTextOurs = ({ panel }: Item) => !['native', 'none'].includes(panel.design?.text_mode ?? '')

/**
 * HTML ignores a line break right after the opening `textarea` tag. The one in the template
 * therefore protects a value that itself starts with a line break.
 */
const copyField = (label: string, name: keyof Words, value: string): Markup => {
  // Both kinds of control share these marks; `data-name` tells which of the texts is being edited.
  const marks = html`class="input" data-input="item-copy" data-name="${name}"`
  return html`<label class="field"><span>${label}</span>${
    name === 'price'
      ? html`<input type="text" maxlength="${limits.line}" value="${value}" ${marks} />`
      : html`<textarea rows="2" ${marks}>
${value}</textarea>`
  }</label>`
}

const copyFields = (item: Item): Markup => {
  const { headline, benefits, price } = wordsOf(item)
  // A product poster has a price field in `main` mode only. Elsewhere this is false and the field
  // is left out.
  const hasPrice = state.route === 'activity' || (state.route === 'product' && state.mode === 'main')
  return html`${copyField(item.kind === 'detail' ? '本屏标题' : '海报标题', 'headline', headline)}
    ${copyField(state.route === 'activity' ? '活动内容' : '副标题 / 卖点', 'benefits', benefits)}
    ${hasPrice && copyField('价格', 'price', price)}`
}

const textsApart =
  '海报上的文字请单独改，例如“价格改成99元”；其他文字可在附加信息中添加。要改画面，请再点一次“修改这张”。'

const priceAlone = '标题、卖点和配文里写到的价格不会跟着改，请核对。'

/**
 * True while the box still holds the request that `rewrite` has put back. Any edit beyond spaces
 * at the ends breaks the match, and the note goes. Without the check for `undefined`, an item with
 * no held request would match an empty plan, as both sides would be `undefined`.
 */
const isHeld = ({ heldWish }: Item) => heldWish !== undefined && heldWish === planState().rewriteText?.trim()

/** What the user should know about the request in the box. */
export function wishNote(item: Item): Markup {
  // A held request goes first: it needs the user to act, whereas the price note is only a
  // reminder.
  if (isHeld(item)) return html`${textsApart}`
  const wish = isTextOurs(item) && readWish(planState().rewriteText ?? '', '')
  // The reminder appears only if the item already carries the wished price. If the box asks for 99
  // while the field still says 120, the line stays empty.
  const isPrinted = typeof wish === 'object' && wish.name === 'price' && wish.text === item.fields.price
  return html`${isPrinted && html`<span class="quiet">${priceAlone}</span>`}`
}

function rewriting(item: Item, disabled: Markup | false): Markup {
  // With a label of its own it is another button to `dropSecondPresses`: a double click doesn't order.
  const again = isHeld(item) && html`aria-label="修改这张"`
  // The note's paragraph is there even when empty: `drawNote` looks it up by its id to fill it,
  // and `renderNote` scrolls to it.
  return html`<label class="field"><span>调整要求</span><textarea class="input" rows="3" data-input="rewrite" placeholder="商品放大一点，背景换成庭院">
${planState().rewriteText}</textarea></label>
  <button type="button" class="button outline sm" data-action="rewrite" ${again} ${disabled}>修改这张</button>
  <p id="wish-note" role="status">${wishNote(item)}</p>`
}

/** Another button for each version: the second press of a double click would lead back to the first one. */
const restoring = ({ revision }: Item): Markup =>
  html`<button type="button" class="button link" data-action="restore-version" id="restore" data-key="restore-${revision}">恢复上一版</button>`

/**
 * A ready item without versions gets only the first button, a failed one with versions only the
 * second. If neither applies, the whole row is left out.
 */
const redoing = (item: Item, disabled: Markup | false): Markup | false =>
  (item.status === 'ready' || canRestore(item)) &&
  html`<div class="beside links">
    ${item.status === 'ready' && html`<button type="button" class="button link" data-action="regenerate" ${disabled}>重做这张</button>`}
    ${canRestore(item) && restoring(item)}
  </div>`

function missing({ items }: Result, shown: Item): Markup | false {
  const count = items.filter(isMissing).length
  // Untraceable items are taken out first, so that they don't keep this button disabled. An order
  // being prepared or confirmed still does.
  const disabled = isBusy(items.filter(item => !isUntraceable(item))) && html`disabled`
  // The main button if the selected poster has failed, as there is no other next step.
  const look = isMissing(shown) ? 'sm' : 'link'
  return (
    count > 0 &&
    html`<div class="failure" role="status"><div><b>${count} 张未完成</b></div>
      <button type="button" class="button ${look}" data-action="retry-missing" ${disabled}>只重做未完成项</button></div>`
  )
}

/**
 * The order here is the order on the page; fields without a value get no line.
 */
const factsToCheck = ['name', 'price', 'start', 'end', 'conditions', 'contact'] as const

/** The content of "核对活动信息". */
export const activityFacts = ({ fields }: Item): Markup =>
  html`<summary>核对活动信息${icon('fold')}</summary>${factsToCheck.map(
    name => fields[name] && html`<p>${fields[name]}</p>`,
  )}`

/**
 * The text belongs to the draft, not to an item, so it stays the same whichever poster is
 * selected.
 */
const momentsCopy = (): Markup =>
  html`<div class="field">
    <span class="beside"><label for="moments-copy">朋友圈配文</label><button type="button" class="button link push" data-action="copy">复制</button></span>
    <textarea class="input" id="moments-copy" rows="4" data-input="moments-copy" aria-label="朋友圈配文">
${draft().copy}</textarea>
  </div>`

/**
 * A revision that is absent or 0 is shown as 1.
 */
const title = (item: Item): Markup =>
  html`<div class="beside"><h2 class="cut">${displayLabel(item, selectedIndex())}</h2>
    <span class="quiet small push">版本 ${item.revision || 1}</span></div>`

const laterHere = '图片生成好后，就能在这里调整和下载。可以先去做别的。'

/** The item's status and its actions. */
function content(result: Result, item: Item): Markup {
  // Texts, request box, facts and the copy for sharing all need a finished poster. Other statuses
  // leave the title, a hint or error, and the ways to recover.
  const isReady = item.status === 'ready'
  const disabled = isBusy(result.items) && html`disabled`
  // `failed` and `unknown` don't count as coming, so these items don't promise a picture.
  const isComing = item.status === 'pending' || isAtWork(item)
  // A ready item shows the findings of its check, any other its error. Reloading is offered if the
  // receipt says `succeeded` but the item isn't ready: the picture exists and needs no new order.
  return html`${title(item)}
    ${isComing && html`<p class="quiet">${laterHere}</p>`}
    ${isReady ? qualitySummary(item) : item.error && html`<p class="trouble" role="status">${item.error}</p>`}
    ${!isReady && item.status !== 'running' && item.receipt?.status === 'succeeded' && html`<button type="button" class="button outline sm" data-action="reload-image">重新载入图片</button>`}
    ${isReady && isTextOurs(item) && copyFields(item)}
    ${isReady && rewriting(item, disabled)}
    ${redoing(item, disabled)}
    ${missing(result, item)}
    ${isReady && state.route === 'activity' && html`<details class="more" id="activity-facts">${activityFacts(item)}</details>`}
    ${isReady && state.route === 'moments' && momentsCopy()}`
}

export function previewBottom(): Markup {
  const [result, item] = [current(), currentItem()]
  // Without an item the comparison is `undefined !== 'ready'`, so both footer buttons are disabled
  // and the body above them stays empty.
  const disabled = item?.status !== 'ready' && html`disabled`
  return html`<aside class="sheet adjustments" aria-label="调整当前海报">
    <div class="scrolls" data-scroll="adjustments" data-key="${selectedIndex()}">${result && item && content(result, item)}</div>
    <footer class="step-footer">
      <button type="button" class="button outline" data-action="step" data-step="4" ${disabled}>直接下载</button>
      <button type="button" class="button" data-action="attachments" ${disabled}>添加附加信息</button>
    </footer>
  </aside>`
}

/** Removes phrases like "ready to use" from the description of a problem. */
const toned = (problem: unknown) => String(problem).replace(/可直接使用|可以直接使用|可直接发布/g, '需人工核对')

/** The problems found by the quality check. */
export function qualitySummary({ receipt, copyEdited }: Item): Markup | null {
  const quality = receipt?.quality
  // Once the texts were edited, the findings are dropped too, as they describe the poster before
  // the edit.
  if (!quality || copyEdited || quality.status === 'pass') return null
  const { hard_failures: failures, user_note: note } = quality
  // The list of failures wins over the note, which is used only if that list is empty or no array.
  // No failures and the note "A" give `['A']`; with neither, the list is empty and no summary is
  // drawn.
  const problems = Array.isArray(failures) && failures.length > 0 ? failures : note ? [note] : []
  if (problems.length === 0) return null
  return html`<details class="more quality">
    <summary>图片核对${quality.status === 'hard_fail' && ' · 发现问题'}${icon('fold')}</summary>
    ${problems.map(problem => html`<p>${toned(problem)}</p>`)}
    ${quality.repair_operation === 'compose_fix' && html`<button type="button" class="button outline sm" data-action="recompose">修复排版</button>`}
  </details>`
}
