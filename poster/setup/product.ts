/*
 * Builds the product scene's part of the form: the mode tabs, the facts about the product and the
 * requirements. The facts look the same in each mode, apart from slots that the chosen angles call
 * for, while the requirements end in a planner that depends on the mode. The planners read the
 * draft and put positions or values into data attributes, through which the input and action
 * handlers change it.
 */
import { angleLabels, modeLabels, posterAngles, productModes } from '../state/scenes.ts'
import { draft, materialAngles, state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'
import { field, section } from './controls.ts'
import { drawings } from './drawings.ts'
import { asset, extraMaterials } from './materials.ts'
import { outputSettings } from './output.ts'

/** The tabs of the five product modes. */
export const modeTabs = (): Markup =>
  html`<nav class="tabs modes" aria-label="商品图片任务">${productModes.map(
    mode => html`<button type="button" data-action="mode" data-mode="${mode}" aria-pressed="${String(mode === state.mode)}"
      >${modeLabels[mode]}</button>`,
  )}</nav>`

export const productFacts = (): Markup =>
  section(
    '商品资料',
    html`<div class="materials">${asset('product', '商品图', { drawing: drawings.product })}${extraMaterials()}</div>
      <div class="pair">${field('商品名称', 'name')}${field('价格 / 优惠', 'price')}</div>
      ${field('核心卖点', 'benefits', 'textarea')}`,
  )

export const productWishes = (): Markup =>
  html`${section(`${modeLabels[state.mode]}要求`, html`${field('创作要求', 'brief', 'textarea')}${planning()}`)}
    ${section('生成设置', outputSettings())}`

/**
 * Two modes ask for an amount. In the other three the amount follows from the ticked angles, the
 * listed screens or both, so they have no `count` field.
 */
function planning(): Markup {
  switch (state.mode) {
    case 'main':
      return html`<div class="pair">
        ${field('主图类型', 'scene', 'text', ['卖点展示', '白底商品', '场景展示'])}
        ${field('图片数量', 'count', 'text', amounts(1, 3, 5))}
      </div>`
    case 'scene':
      return html`<div class="pair">
        ${field('场景方向', 'scene')}
        ${field('图片数量', 'count', 'text', [...amounts(1), ['4', '4 张不同场景']])}
      </div>`
    case 'angles':
      return angleChecks()
    case 'detail':
      return moduleList()
    case 'bundle':
      return bundlePlan()
  }
}

/**
 * Gives pairs of value and label for `field` and `segments`: `amounts(1, 3)` yields ['1', '1 张']
 * and ['3', '3 张']. The value is a string so that it can equal the draft's value.
 */
export const amounts = (...numbers: number[]) => numbers.map(number => [String(number), `${number} 张`] as const)

/** The checkboxes of the angles, which say whether a photograph or the AI provides the view. */
function angleChecks(): Markup {
  // `covered` affects only the caption under an angle, and `chosen` only the tick. An angle can
  // therefore be ticked without a picture, or have a picture without being ticked.
  const covered = materialAngles()
  const chosen = draft().angles ?? []
  return html`<div class="angles" role="group" aria-label="需要的角度">${posterAngles.map(
    angle => html`<label class="check">
      <input type="checkbox" data-input="angle" data-value="${angle}" ${chosen.includes(angle) && html`checked`} />
      <span><b>${angleLabels[angle]}</b><small class="quiet">${covered.includes(angle) ? '有对应素材' : 'AI 推演'}</small></span>
    </label>`,
  )}</div>`
}

/** The ordered list of the detail page's screens. */
function moduleList(): Markup {
  // The first screen cannot move up and the last cannot move down, so with a single screen both
  // buttons are disabled. Without screens just the button that adds one is left.
  const screens = draft().modules ?? []
  const move = (index: number, way: 'up' | 'down') => {
    const isAtEnd = index === (way === 'up' ? 0 : screens.length - 1)
    return html`<button type="button" class="tool" data-action="module-${way}" data-index="${index}"
      aria-label="${way === 'up' ? '上移' : '下移'}第${index + 1}屏" ${isAtEnd && html`disabled`}>${icon(way)}</button>`
  }
  // `data-index` is the position in the list counted from 0, and typing writes to that position.
  // After a move or deletion the list must be rendered again, or the inputs would write to the
  // wrong screens. The visible number is one higher.
  return html`<ol class="screens">${screens.map(
    (title, index) => html`<li class="beside">
      <span class="quiet">${index + 1}</span>
      <input class="input" type="text" maxlength="120" value="${title}" data-input="module" data-index="${index}"
        aria-label="第${index + 1}屏标题" />
      ${move(index, 'up')}${move(index, 'down')}
      <button type="button" class="button link" data-action="module-delete" data-index="${index}"
        aria-label="删除第${index + 1}屏">移除</button>
    </li>`,
  )}</ol>
  <button type="button" class="button outline sm" data-action="module-add">${icon('plus')}添加一屏</button>`
}

/** The parts of the bundle, with links to the tabs on which they are configured. */
function bundlePlan(): Markup {
  // The main picture and the angles show the ratio of the draft, while the detail screens show a
  // fixed 3:4. With 2 angles and 4 screens the amounts read 1, 2 and 4.
  const { ratio, angles = [], modules = [] } = draft()
  const parts = [
    ['main', `1 张 · ${ratio}`],
    ['angles', `${angles.length} 张 · ${ratio}`],
    ['detail', `${modules.length} 屏 · 3:4`],
  ] as const
  // These buttons use the same action as the mode tabs, so pressing one leaves the bundle and
  // opens that mode.
  return html`<div class="bundle">${parts.map(
    ([mode, amount]) => html`<button type="button" class="choice" data-action="mode" data-mode="${mode}">
      <b>${modeLabels[mode]}</b><span>${amount}</span><span class="quiet">调整 →</span>
    </button>`,
  )}</div>`
}
