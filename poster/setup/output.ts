import { posterRatios } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'
import { field, segments } from './controls.ts'
import { asset } from './materials.ts'

/** The output settings of all scenes except the remake. */
export const outputSettings = (): Markup =>
  html`${segments('画幅', 'ratio', posterRatios)}
    <div class="${state.route === 'product' ? 'pair' : ''}">
      ${field('视觉风格', 'style')}
      ${
        state.route === 'product' &&
        field('图片用途', 'platform', 'text', [
          ['', '通用展示'],
          ['taobao', '淘宝 / 天猫'],
          ['douyin', '抖音商品'],
          ['wechat', '微信小店'],
        ])
      }
    </div>
    <details class="more">
      <summary>更多设置${icon('fold')}</summary>
      <div class="stack further">${asset('reference', '风格参考图')}${field('补充要求', 'notes', 'textarea')}</div>
    </details>`
