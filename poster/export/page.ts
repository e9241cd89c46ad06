/*
 * Builds the markup of the download step: the preview beside the settings for range and format.
 * The preview, the enlarged view and the notice about a QR code all follow state.downloadOriginal,
 * so they agree on whether added layers are included. A changed setting is written to the current
 * plan, from where later steps read it, and the export button leads to exportFiles.
 */
import { compositeSvg } from '../layers/index.ts'
import { itemSwitcher, shapeOf } from '../results/item-pictures.ts'
import { dropDown } from '../setup/controls.ts'
import type { Item } from '../state/records.ts'
import { current, currentItem, dimensions, planState, readyItems, state } from '../state/state.ts'
import { type Actions, type Entries, html, type Markup, showImage } from '../view/index.ts'
import { canBeLong, choices, exportButton, exportFiles } from './export.ts'
import './download.css'

/** Step 4: preview and download. */

const choice = (label: string, name: string, value: string, texts: readonly (readonly [string, string])[]): Markup =>
  html`<label class="field"><span>${label}</span>${dropDown(html`data-input="${name}"`, value, texts)}</label>`

/**
 * An original is saved without its attachments, so it holds no code that would need checking, even
 * if the item has one.
 */
const hasCode = ({ attachments }: Item) =>
  !state.downloadOriginal && attachments.some(layer => layer.type === 'image' && layer.role === '二维码')

function settings(item: Item): Markup {
  const { scope, format } = choices()
  const scopes: [string, string][] = [
    ['current', '当前图片'],
    ['all', `全部已完成 · ${readyItems().length} 张 ZIP`],
  ]
  // The long picture is offered only when canBeLong allows it, so the list of ranges can differ
  // from one result to another.
  if (canBeLong()) scopes.push(['long', '整页长图'])
  return html`<aside class="sheet stack" aria-labelledby="download-title">
    <h2 id="download-title">下载设置</h2>
    ${choice('下载范围', 'download-scope', scope, scopes)}
    ${choice('文件格式', 'download-format', format, [
      ['png', 'PNG'],
      ['jpg', 'JPG'],
    ])}
    ${hasCode(item) && html`<p class="quiet">含二维码，下载后请确认可扫码。</p>`}
    <div class="stack ways"><span id="export">${exportButton()}</span>
      <button type="button" class="button ghost" data-action="attachments">返回附加信息</button></div>
  </aside>`
}

export function downloadPage(): Markup {
  const [result, item] = [current(), currentItem()]
  // Everything below needs a result and an item; without either the page is left empty.
  if (!result || !item) return html``
  const { width, height } = dimensions(item)
  return html`<div class="download">
    <section class="preview" aria-labelledby="final-title">
      <header class="beside"><h2 id="final-title">最终预览</h2><span class="quiet small">${width} × ${height}</span></header>
      <div class="easel"><button type="button" class="poster-button" data-action="preview-final" style="${shapeOf(item)}"
        aria-label="查看最终预览大图">${compositeSvg(item, state.downloadOriginal)}</button></div>
      ${itemSwitcher(result.items)}
    </section>
    ${settings(item)}
  </div>`
}

export const downloadActions: Actions = {
  export: exportFiles,
  'preview-final': () => {
    const item = currentItem()
    // The action can arrive when the item isn't ready or there is none; nothing is opened then.
    if (item?.status === 'ready') showImage(compositeSvg(item, state.downloadOriginal))
  },
}

/**
 * The input's name is also the key in the plan. The plan is looked up at the moment of the change,
 * not when the entries are set up, so the value goes to whichever plan is current by then.
 */
const kept = (name: 'download-scope' | 'download-format') => ({
  change: ({ value }: { value: string }) => {
    planState()[name] = value
  },
})
export const downloadEntries: Entries = {
  'download-scope': kept('download-scope'),
  'download-format': kept('download-format'),
}
