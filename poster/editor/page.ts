/*
 * Lays out the attachment step: the tools and the board on one side, the properties on the other,
 * and the footer that leads back or on to the download. It reads the current result and item from
 * shared state and returns markup without changing anything. Buttons carry their meaning in data
 * attributes. The ids of the board and the panel matter beyond the layout, because refreshLayers
 * finds both by id and does nothing if either is absent.
 */
import { displayLabel } from '../protocol/index.ts'
import { itemSwitcher } from '../results/item-pictures.ts'
import { current, currentItem, dimensions, selectedIndex, state } from '../state/state.ts'
import { html, type IconName, icon, type Markup } from '../view/index.ts'
import { board } from './board.ts'
import { layerProperties } from './properties.ts'
import './editor.css'

/**
 * Extra attributes come as markup, so that they land inside the opening tag; without them nothing
 * is added.
 */
const tool = (sign: IconName, label: string, action: string, more?: Markup): Markup =>
  html`<button type="button" class="button ghost sm" data-action="${action}" ${more}>${icon(sign)}${label}</button>`

/**
 * The flag decides the state at render time only. A later pushUndo enables the button in the
 * document, without drawing the toolbar again.
 */
function toolbar(canUndo: boolean): Markup {
  return html`<div class="beside tools">
    <div class="toolbar" role="toolbar" aria-label="添加附加信息">
      ${tool('text', '文字', 'add-text')}
      ${tool('picture', '图片', 'add-image', html`data-role="图片"`)}
      ${tool('sparkle', 'Logo', 'asset-picker', html`data-role="layer" data-category="logo"`)}
      ${tool('code', '二维码', 'asset-picker', html`data-role="layer" data-category="qr"`)}
      ${tool('library', '从我的资料选择', 'asset-picker', html`data-role="layer"`)}
    </div>
    <button type="button" class="button ghost sm push" data-action="layer-undo" ${!canUndo && html`disabled`}>${icon('undo')}撤销</button>
  </div>`
}

/** Step 3: the editor that adds text, pictures, a logo or a QR code to finished posters. */
export function attachmentPage(): Markup {
  const [result, item] = [current(), currentItem()]
  // The switcher needs the result and the rest needs the item, so without either the page is
  // empty.
  if (!result || !item) return html``
  const { width, height } = dimensions(item)
  // The back button leads to step 2 on each route; only its label depends on the route.
  return html`<div class="editor">
    <section class="workbench" aria-label="海报画板">
      ${toolbar(Boolean(item.layerUndo?.length))}
      ${itemSwitcher(result.items)}
      <div class="easel">${board(item)}</div>
    </section>
    <aside class="sheet properties" aria-label="图层属性"><div class="scrolls" id="layer-panel" data-scroll="properties">${layerProperties()}</div></aside>
    <footer class="step-footer">
      <p class="caption quiet small">${displayLabel(item, selectedIndex())} · ${width} × ${height}</p>
      <button type="button" class="button ghost" data-action="step" data-step="2">${state.route === 'remake' ? '返回结果' : '返回调整'}</button>
      <button type="button" class="button outline" data-action="skip-attachments">跳过，下载原海报</button>
      <button type="button" class="button" data-action="confirm-attachments">确认合成，去下载${icon('arrow')}</button>
    </footer>
  </div>`
}
