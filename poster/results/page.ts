import { modeLabels } from '../state/scenes.ts'
import { current, planState, state } from '../state/state.ts'
import { html, type Markup } from '../view/index.ts'
import { previewBottom } from './adjustments.ts'
import { remakeResultPage } from './remake.ts'
import { visual } from './visual.ts'
import './results.css'

/** Step 2: what was generated, and what can be done for it. */
export function resultPage(): Markup {
  if (state.route === 'remake') return remakeResultPage()
  const { preparing, confirming, preparationStage } = planState()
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
