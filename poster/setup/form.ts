/*
 * Lays out step 1 as two columns chosen by the route, with the footer that starts the generation
 * below the right one. The markup is built afresh from the shared state and the draft on each
 * call, and the controls carry data attributes instead of handlers. Between renders, typing
 * changes only the emphasis of the footer buttons. That emphasis moves between viewing the
 * existing result and generating, depending on whether the result still matches the form.
 */
import type { ProductMode } from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import { readingNotice } from '../protocol/brief.ts'
import { isOpen } from '../protocol/index.ts'
import { stillRunning, tasksRunning } from '../protocol/page.ts'
import type { Draft } from '../state/scenes.ts'
import { current, draft, planState, state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'
import { field, section } from './controls.ts'
import { drawings } from './drawings.ts'
import { asset } from './materials.ts'
import { outputSettings } from './output.ts'
import { modeTabs, productFacts, productWishes } from './product.ts'
import { remakePictures, remakeWishes } from './remake/form.ts'
import './setup.css'

/** The controls next to the heading of step 1. */
export const setupHead = (): Markup =>
  html`${state.route === 'product' && modeTabs()}
    <button type="button" class="button outline push" data-action="new-creation">${icon('plus')}新建项目</button>`

/** Step 1: materials and facts on the left, requirements and settings on the right. */
export function form(): Markup {
  const [given, wanted] = columns()
  return html`<div class="setup" data-scene="${state.route}">
    <div class="sheet given">${given}</div>
    <div class="sheet wanted"><div class="parts">${wanted}</div>${generateRow()}</div>
  </div>`
}

/**
 * The first element becomes the left column and the second the right one, above the footer. Each
 * route needs its own case, because there is no fallback pair.
 */
function columns(): [given: Markup, wanted: Markup] {
  switch (state.route) {
    case 'remake':
      return [remakePictures(), remakeWishes()]
    case 'product':
      return [productFacts(), productWishes()]
    case 'moments':
      return [section('素材', asset('product', '商品或门店图', { drawing: drawings.product })), momentsWishes()]
    case 'activity':
      return [activityFacts(), activityWishes()]
  }
}

/**
 * Plain strings serve as both value and label, so the text shown here is also what is stored in
 * the draft's `scene` field.
 */
const momentsThemes = ['自动按需求设计', '新品推荐', '日常种草', '到店邀约', '营业通知', '节日问候', '其它创作']
/**
 * The values are strings because a select box yields strings and the draft's value is compared as
 * one. The label on the generate button turns them back into numbers.
 */
const momentsAmounts = [
  ['1', '1 张'],
  ['3', '3 图系列'],
  ['6', '6 图系列'],
] as const

const momentsWishes = () =>
  html`${section(
    '创作要求',
    html`${field('创作主题', 'scene', 'text', momentsThemes)}
      ${field('创作要求', 'brief', 'textarea')}
      <div class="pair">${field('店铺或商品名', 'name')}${field('价格 / 优惠', 'price')}</div>`,
  )}
  ${section('生成设置', html`${field('图片数量', 'count', 'text', momentsAmounts)}${outputSettings()}`)}`

const activityFacts = () =>
  section(
    '活动信息',
    html`${field('活动主题', 'name')}
      ${field('创作要求', 'brief', 'textarea')}
      <div class="pair">
        ${field('活动类型', 'scene', 'text', ['促销优惠', '开业周年庆', '节日活动', '限时预约'])}
        ${field('价格 / 优惠', 'price')}
      </div>
      ${field('活动内容', 'benefits', 'textarea')}
      <div class="pair">${field('开始日期', 'start', 'date')}${field('结束日期', 'end', 'date')}</div>
      ${field('适用条件', 'conditions')}
      ${field('门店地址或联系方式', 'contact')}`,
  )

const activityAmounts = [
  ['1', '主海报'],
  ['3', '预热 / 当天 / 截止'],
] as const

const activityWishes = () =>
  html`${section('素材', asset('product', '商品或门店图'))}
    ${section(
      '生成设置',
      html`<div class="pair">
          ${field('行动方式', 'cta', 'text', ['到店选购', '咨询了解', '扫码预约'])}
          ${field('图片数量', 'count', 'text', activityAmounts)}
        </div>
        ${outputSettings()}`,
    )}`

/** Whether the shown posters were ordered from this very form: they are the next step then, not another set. */
function isOrdered(): boolean {
  // All three conditions must hold. Without a result there is nothing to view, and a set
  // `planDirty` or `freshPlan` moves the emphasis back to the generate button.
  const { planDirty, freshPlan } = planState()
  return current() !== undefined && !planDirty && !freshPlan
}

const buttonClass = (isNext: boolean) => (isNext ? 'button lg' : 'button lg outline')

/** Marks the next step after typing. A redraw would replace the buttons, and the press that ends the typing miss them. */
export function markNextStep(): void {
  // The keys have to equal the data-action values of the two footer buttons, since each button
  // looks up its own entry. Exactly one entry is true. Without a result only the generate button
  // exists, and it is the emphasised one.
  const isNext = { step: isOrdered(), generate: !isOrdered() }
  for (const button of document.querySelectorAll<HTMLElement>('.generate .step-footer button'))
    button.className = buttonClass(isNext[button.dataset.action as keyof typeof isNext])
}

/** The button that starts the generation, with the reason if it is disabled. */
function generateRow(): Markup {
  const { error, errorField, preparing, confirming, planUnknown } = planState()
  const result = current()
  // If there is an error, it is shown in place of the waiting reason. The button stays disabled
  // all the same, because `planUnknown` is tested separately below.
  const isLocked = planUnknown && !error
  // The first reason that applies wins: pictures still being read, then a result that is still
  // open, then an unsettled plan.
  const reason = readingNotice() || (result && isOpen(result) && tasksRunning) || (isLocked && stillRunning)
  // Some causes disable the button without a text beside it. While `preparing` is set, the button
  // itself shows a spinner, and a service error appears above the row with its own button to
  // reconnect.
  const isDisabled = reason || preparing || confirming || planUnknown || state.serviceError
  // An error that has an `errorField` is left out here, because the control or slot it names shows
  // it through `troubleAt`.
  return html`<footer class="generate">
    ${error && !errorField && failure(error)}
    ${state.serviceError && failure(state.serviceError, html`<button type="button" class="button outline sm" data-action="refresh-service">重新连接</button>`)}
    <div class="step-footer">
      ${reason && html`<span class="reason">${reason}</span>`}
      ${result && html`<button type="button" class="${buttonClass(isOrdered())}" data-action="step" data-step="2">查看生成结果</button>`}
      <button type="button" class="${buttonClass(!isOrdered())}" data-action="generate" ${isDisabled && html`disabled`} ${preparing && html`aria-busy="true"`}>${
        preparing ? html`<span class="spinner"></span>正在生成…` : generateLabel(state.route, state.mode, draft())
      }</button>
    </div>
  </footer>`
}

const failure = (text: string, action?: Markup): Markup =>
  html`<div class="failure" role="alert">${icon('trouble', 20)}<div><b>${text}</b></div>${action}</div>`

/** The number of pictures that the form would order. */
function countItems(scene: PosterScene, mode: ProductMode, { count, angles, modules }: Draft): number {
  // A bundle is one main picture plus a picture for each angle and each screen: 3 angles and 5
  // screens give 1 + 3 + 5 = 9.
  const [views, screens] = [angles?.length ?? 0, modules?.length ?? 0]
  if (scene === 'product' && mode === 'angles') return views
  if (scene === 'product' && mode === 'detail') return screens
  if (scene === 'product' && mode === 'bundle') return 1 + views + screens
  // With `||` an empty string also becomes 1, whereas `??` would let it through and `Number('')`
  // is 0. A stored '3' gives 3.
  return Number(count || 1)
}

export const generateLabel = (scene: PosterScene, mode: ProductMode, draft: Draft): string =>
  `生成 ${countItems(scene, mode, draft)} 张${scene === 'product' ? '图片' : '海报'}`
