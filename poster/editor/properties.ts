/*
 * Renders the properties panel: controls for the selected layer, with the list of all layers
 * below. Each control names its layer property in data-name, which is how an edit and a redraw
 * find the matching field. Values come from the layer, except that the control being typed in
 * shows its remembered raw text, so a redraw doesn't overwrite a half-finished entry. The layer
 * list can also be drawn alone, when the controls have to stay untouched.
 */
import { dropDown } from '../setup/controls.ts'
import { fontRole, fontRoles, posterFonts } from '../state/fonts.ts'
import type { ImageLayer, Item, Layer, TextLayer } from '../state/records.ts'
import { currentItem, dimensions, layers, selectedLayer } from '../state/state.ts'
import { html, type Markup } from '../view/index.ts'

/**
 * Null while no text is remembered.
 */
let typed: { layer: Layer | undefined; name: string; text: string } | null = null

/** Remembers the raw text of the control being edited, as an incomplete colour can't be stored in the layer. */
export function keepTyped(name?: string, text = ''): void {
  // The layer object is stored along with the text, so that the text can't show up in the same
  // field of another layer. A call without a name forgets it.
  typed = name === undefined ? null : { layer: selectedLayer(), name, text }
}

/**
 * Remembered text counts only while its name, its layer and the focus all match. Once the focus
 * moves to a control with another name, the stored value is shown again.
 */
const isTypingIn = (name: string) =>
  typed?.name === name &&
  typed.layer === selectedLayer() &&
  document.activeElement instanceof HTMLElement &&
  document.activeElement.dataset.name === name

/** The value to render: the raw text while the user is editing this control. */
const typedOr = (name: string, value: number | string): number | string =>
  typed && isTypingIn(name) ? typed.text : value

/** The panel beside the board: the selected layer's properties, and the list of all layers. */

type Bounds = readonly [least: number, most: number]

/**
 * Both parts of a colour control get the same name, which lets a change in one be copied to the
 * other.
 */
const marks = (name: string) => html`data-input="layer" data-name="${name}"`

/** The control of a property: a bounded number, or a colour with a text field. */
function prop(label: string, name: string, value: number | string, bounds?: Bounds) {
  // The bounds decide which kind of control appears. They also limit the stored value, since the
  // change handler reads min and max from the input: 250 typed as a font size with bounds 12 to
  // 200 is stored as 200.
  if (bounds)
    return html`<label class="field"><span>${label}</span><input class="input" type="number" step="1" min="${bounds[0]}" max="${bounds[1]}"
      value="${typedOr(name, value)}" ${marks(name)} /></label>`
  // The swatch gets the stored colour because a colour input can't hold a partial one. With "#12a"
  // typed over "#000000", the text field shows "#12a" and the swatch stays black. Seven characters
  // are enough for "#" and six digits.
  return html`<div class="field"><span aria-hidden="true">${label}</span><span class="colour">
    <input type="color" value="${value}" aria-label="${label}色板" ${marks(name)} />
    <input class="input" type="text" maxlength="7" value="${typedOr(name, value)}" aria-label="${label}色值" ${marks(name)} /></span></div>`
}

/**
 * In HTML the mere presence of "checked" ticks the box, so the attribute is left out entirely when
 * the value is off.
 */
const check = (label: string, name: string, isOn: boolean): Markup =>
  html`<label class="check"><input type="checkbox" ${marks(name)} ${isOn && html`checked`} />${label}</label>`

const part = (title: Markup | string, content: Markup, extra?: Markup): Markup =>
  html`<section class="stack"><div class="beside"><h3>${title}</h3>${extra}</div>${content}</section>`

const deleting = html`<button type="button" class="button link push" data-action="layer-delete">删除</button>`

/**
 * The line break after the opening textarea tag is deliberate: the HTML parser drops one there, so
 * a text that itself begins with a line break keeps it. The text needs no typedOr, as any string
 * can be stored as it stands.
 */
const textPart = (layer: TextLayer): Markup =>
  part(
    '文字内容',
    html`<textarea class="input" rows="3" maxlength="300" aria-label="文字内容" ${marks('text')}>
${layer.text}</textarea>
      <div class="pair">
        <label class="field"><span>字体</span>${dropDown(
          marks('font'),
          fontRole(layer.font),
          fontRoles.map(role => [role, posterFonts[role].label] as const),
        )}</label>
        ${prop('字号', 'fontSize', layer.fontSize, [12, 200])}
        ${prop('颜色', 'color', layer.color)}
        ${check('加粗', 'bold', layer.bold)}
      </div>`,
    deleting,
  )

const imagePart = ({ role, name }: ImageLayer): Markup => part(role, html`<p class="quiet cut">${name}</p>`, deleting)

function boxPart(layer: Layer, item: Item): Markup {
  // The item's size limits position and size alike: on a width of 1080, x runs from 0 to 1080 and
  // the width from 24 to 1080. The lower limit of 24 matches the smallest width that dragging the
  // handle allows.
  const { width, height } = dimensions(item)
  // Only images get a height field. Editing it changes the width by the aspect ratio, whereas a
  // text layer's height follows from its text.
  return part(
    '位置与大小',
    html`<div class="pair">
      ${prop('横向位置', 'x', layer.x, [0, width])}
      ${prop('纵向位置', 'y', layer.y, [0, height])}
      ${prop('宽度', 'w', layer.w, [24, width])}
      ${
        layer.type === 'image'
          ? prop('高度', 'h', layer.h, [24, height])
          : html`<p class="field"><span>高度随文字</span><span class="quiet automatic">自动适应</span></p>`
      }
    </div>`,
    html`<small class="quiet small push">成图像素</small>`,
  )
}

/**
 * The checkbox that switches an effect serves as the heading of its section. The settings below
 * stay visible and editable while the effect is off.
 */
const effects = (layer: TextLayer): Markup =>
  html`${part(
    check('文字阴影', 'shadow', layer.shadow),
    html`<div class="pair">
      ${prop('阴影颜色', 'shadowColor', layer.shadowColor)}
      ${prop('模糊', 'shadowBlur', layer.shadowBlur, [0, 40])}
      ${prop('横向偏移', 'shadowX', layer.shadowX, [-40, 40])}
      ${prop('纵向偏移', 'shadowY', layer.shadowY, [-40, 40])}
    </div>`,
  )}${part(
    check('文字描边', 'stroke', layer.stroke),
    html`<div class="pair">
      ${prop('描边颜色', 'strokeColor', layer.strokeColor)}
      ${prop('粗细', 'strokeWidth', layer.strokeWidth, [1, 12])}
    </div>`,
  )}`

/**
 * Built once, as it depends on no layer. The buttons carry no id and are rendered only while a
 * layer is selected.
 */
const order = html`<div class="beside order">
  <button type="button" class="button outline sm" data-action="layer-up">上移一层</button>
  <button type="button" class="button outline sm" data-action="layer-down">下移一层</button>
  <button type="button" class="button outline sm" data-action="layer-duplicate">复制图层</button>
</div>`

const signOf = (layer: Layer) => (layer.type === 'text' ? 'T' : layer.role === '二维码' ? '▦' : '▧')
const titleOf = (layer: Layer) => (layer.type === 'text' ? layer.text || '空文字' : layer.name)

/** All layers, the topmost first. */
export const layerList = (): Markup =>
  html`<div class="beside"><h3>图层</h3><span class="quiet push">${layers().length} 项</span></div>
    ${layers().length === 0 && html`<p class="quiet">暂无图层</p>`}
    ${layers()
      .toReversed()
      .map(
        layer => html`<button type="button" class="row" data-key="row-${layer.id}" data-action="layer-select" data-id="${layer.id}"
          aria-pressed="${String(layer === selectedLayer())}"><span class="sign" aria-hidden="true">${signOf(layer)}</span
          ><span class="cut">${titleOf(layer)}</span></button>`,
      )}`

export function layerProperties(): Markup {
  // The layer's id goes into data-key of the wrapper. The change handler compares it with the
  // selection, so that a late event from a control of the previous layer doesn't alter the new
  // one.
  const [item, layer] = [currentItem(), selectedLayer()]
  // The list stands outside the condition, so it remains when nothing is selected. Its own id lets
  // refreshLayers redraw it without the controls.
  return html`${
    item &&
    layer &&
    html`<div class="stack selected-layer" data-key="${layer.id}">
      ${layer.type === 'text' ? textPart(layer) : imagePart(layer)}
      ${boxPart(layer, item)}
      ${layer.type === 'text' && effects(layer)}
      ${order}
    </div>`
  }<section class="layer-list" id="layer-list">${layerList()}</section>`
}
