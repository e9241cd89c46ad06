import type { Item, Layer, TextLayer } from '../state/records.ts'
import { currentItem, dimensions } from '../state/state.ts'
import { html, type Markup, pictureAddress } from '../view/index.ts'
import { posterArt } from './art.ts'
import { fitLayer, heldInBox } from './fitting.ts'
import { textLines } from './text-lines.ts'

/** How a poster is drawn: on the screen, in the editor and in the saved file by the same lines of code. */
export { isSameList } from './same.ts'
export { textLines }

/** Changes the layer so that it lies whole inside the item's poster. */
export function constrainLayer(layer: Layer, item: Item | undefined = currentItem()): void {
  if (item) fitLayer(layer, dimensions(item), textLines)
}

/** The base layers as they are drawn. A layer of these is never changed, only replaced. */
const held = new WeakMap<TextLayer, TextLayer>()
function heldLayer(layer: TextLayer): TextLayer {
  const known = held.get(layer) ?? heldInBox(layer, textLines)
  held.set(layer, known)
  return known
}

const drawn = (item: Item, extra: readonly Layer[], addressOf = pictureAddress): Markup =>
  item.src
    ? posterArt(dimensions(item), item.src, [...item.baseLayers.map(heldLayer), ...extra], { textLines, addressOf })
    : nothingYet

const nothingYet = html`<div class="face"><span class="star" aria-hidden="true">✦</span><h2>从一句话开始创作</h2>
  <p>提供素材与需求，AI 会先整理创意方案。<br />生成后可在这里查看、调整并下载海报。</p></div>`

/** The poster as it was generated, with the text that belongs to it. */
export const posterSvg = (item: Item): Markup => drawn(item, [])

/** The poster with the layers that the user is working on. */
export const draftSvg = (item: Item): Markup => drawn(item, item.attachmentDraft ?? [])

/** The poster with the user's confirmed layers, or without them. */
export const compositeSvg = (item: Item, original: boolean): Markup => drawn(item, original ? [] : item.attachments)

/** The same drawing as a document that needs nothing else: every picture is in it. */
export const compositeFile = (item: Item, original: boolean): Markup =>
  drawn(item, original ? [] : item.attachments, source => source)
