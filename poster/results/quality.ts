import type { Item } from '../state/records.ts'
import { html, icon, type Markup } from '../view/index.ts'

/** A picture with a problem isn't called ready to use, whatever the check wrote. */
const toned = (problem: unknown) => String(problem).replace(/可直接使用|可以直接使用|可直接发布/g, '需人工核对')

/** What the check of a finished picture found. */
export function qualitySummary({ receipt, copyEdited }: Item): Markup | null {
  const quality = receipt?.quality
  if (!quality || copyEdited || quality.status === 'pass') return null
  const { hard_failures: failures, user_note: note } = quality
  const problems = Array.isArray(failures) && failures.length > 0 ? failures : note ? [note] : []
  if (problems.length === 0) return null
  return html`<details class="more quality">
    <summary>图片核对${quality.status === 'hard_fail' && ' · 发现问题'}${icon('fold')}</summary>
    ${problems.map(problem => html`<p>${toned(problem)}</p>`)}
    ${quality.repair_operation === 'compose_fix' && html`<button type="button" class="button outline sm" data-action="recompose">修复排版</button>`}
  </details>`
}
