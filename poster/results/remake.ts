/*
 * Draws the results of a remake: the reference poster on one side, the generated posters on the
 * other, and a footer with the progress and the next steps. `remakeResultPage` is the entry, and
 * the parts read the shared state themselves. Each item goes through `output`; until there are
 * items, a placeholder in the draft's shape stands in their place. The footer's line and its extra
 * button both rely on `isInVain`, so they agree on when only the settings can help.
 */
import type { Item, ItemStatus } from '../state/records.ts'
import { current, draft, isMissing, planState, readyItems, state } from '../state/state.ts'
import { html, type Markup, pictureAddress } from '../view/index.ts'
import { pictureButton, stateBox } from './item-pictures.ts'

/** Step 2 of a remake: the reference next to the results. */

const texts: Partial<Record<ItemStatus, string>> = {
  submitting: '正在提交',
  running: '正在生成图片',
  loading: '正在载入图片',
  unknown: '结果待确认',
  failed: '生成未完成',
}

function reference(): Markup {
  // No reference and a reference without an address are treated alike: the text says that it isn't
  // loaded.
  const material = state.assets.reference
  return html`<section class="reference" aria-label="参考海报"><h2>参考海报</h2><div class="easel">${
    material?.url
      ? html`<button type="button" class="poster-button" data-action="preview-reference" aria-label="查看参考海报大图"
          ><img src="${pictureAddress(material.url)}" alt="" /></button>`
      : html`<p class="quiet">参考海报未载入</p>`
  }</div></section>`
}

function output(item: Item, index: number, count: number): Markup {
  const { status, error, receipt } = item
  // Unlike the default in `stateBox`, this also spins for `pending`, which has no entry in `texts`
  // and gets the fallback "等待生成".
  const isTurning = !['failed', 'unknown', 'ready'].includes(status)
  const text = html`<span class="waiting-text"><b>${texts[status] ?? '等待生成'}</b>${status === 'failed' && error && html`<span>${error}</span>`}</span>`
  // The heading is numbered only among several: index 1 of 3 gives "复刻结果 2", a lone result just
  // "复刻结果". The index on the reload button is needed because each output has its own.
  return html`<section aria-label="复刻结果${index + 1}" data-key="output-${index}">
    <h2>复刻结果${count > 1 && ` ${index + 1}`}</h2>
    <div class="easel">${status === 'ready' ? pictureButton(item, index) : stateBox(item, text, isTurning)}</div>
    ${status !== 'ready' && receipt?.status === 'succeeded' && html`<button type="button" class="button outline sm" data-action="reload-image" data-index="${index}">重新载入图片</button>`}
  </section>`
}

/**
 * `stateBox` needs only fields and a status. The draft supplies the shape, and `running` turns the
 * spinner on.
 */
const placeholder = (): Markup =>
  html`<section aria-label="复刻结果1"><h2>复刻结果</h2><div class="easel">${stateBox(
    { fields: draft(), status: 'running' },
    html`<span class="waiting-text" role="status"><b>${planState().preparationStage || '正在生成图片'}</b></span>`,
  )}</div></section>`

function remakeComparison(): Markup {
  const items = current()?.items ?? []
  // The tab stop lets keyboard users reach the list and scroll it. A single result needs none.
  const many = items.length > 1 && html`tabindex="0" role="region" aria-label="复刻结果列表"`
  return html`<div class="comparison">
    ${reference()}
    <div class="outputs" data-scroll="remake-results" ${many}>${
      items.length > 0 ? items.map((item, index) => output(item, index, items.length)) : placeholder()
    }</div>
  </div>`
}

/**
 * Without a result this is false, so nothing is called failed before an order. `every` is true for
 * an empty list, so a result without items would count as in vain.
 */
const isInVain = () => current()?.items.every(isMissing) ?? false

/** The progress, or why there is nothing to download yet. */
function progress(): Markup | string | false {
  // The first match wins, so the order of the checks matters: a new order, total failure, the
  // count, an unclear outcome, then the hint to wait.
  const { preparing, confirming, preparationStage } = planState()
  const [items, ready] = [current()?.items ?? [], readyItems().length]
  const count = items.length
  // Another order is being planned while the earlier posters are still shown.
  if (count > 0 && preparing) return html`<span class="spinner"></span>${preparationStage || '正在生成图片'}`
  if (isInVain()) return '没有可以下载的海报，请回到设置重新生成'
  // One ready poster out of three gives "已完成 1 / 3". The count also stays while an order is being
  // confirmed, even if all are ready.
  if (count > 1 && (ready < count || confirming)) return html`已完成 ${ready} / ${count}`
  if (items.some(({ status }) => status === 'unknown')) return '生成服务正在核实请求，请勿重复提交。'
  // `every` is true without items, so the hint also stands below the placeholder. As soon as one
  // item is ready or failed, the result is false and the line stays empty.
  return items.every(({ status }) => !['ready', 'failed'].includes(status)) && '海报生成好后就能下载，可以先去做别的'
}

export function remakeResultPage(): Markup {
  // One ready poster is enough to go on; the others needn't be finished.
  const disabled = readyItems().length === 0 && html`disabled`
  return html`<div class="result remake">
    ${remakeComparison()}
    <footer class="step-footer">
      <p class="reason beside" role="status">${progress()}</p>
      <button type="button" class="button link" data-action="attachments" ${disabled}>添加附加信息</button>
      <button type="button" class="button" data-action="step" data-step="4" ${disabled}>下载海报</button>
      ${isInVain() && html`<button type="button" class="button" data-action="settings">返回设置</button>`}
    </footer>
  </div>`
}
