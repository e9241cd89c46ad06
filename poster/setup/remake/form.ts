/*
 * Builds the remake form: the reference poster, the replacement pictures and text, and the
 * instructions that refer to the pictures by number. The numbers link the two columns, so tiles
 * and reference buttons have to count alike. Inserting a reference changes the draft first,
 * renders, and then restores the caret in the new text area.
 */
import { limits, posterRatios, purposeLabels } from '../../state/scenes.ts'
import { draft, markInputsChanged, replacementAssets, state } from '../../state/state.ts'
import { type Control, html, icon, type Markup, render } from '../../view/index.ts'
import { clearError, field, section, segments } from '../controls.ts'
import { drawings } from '../drawings.ts'
import { asset, emptyPlace, imageTile, isReading } from '../materials.ts'
import { amounts } from '../product.ts'
import { pictureToken } from './guidance.ts'

/** The reference poster, and the pictures and texts that replace parts of it. */
export const remakePictures = (): Markup => {
  const amount = `${replacementAssets().length} / ${limits.replacements}`
  return html`${section('参考海报', asset('reference', '参考海报', { drawing: drawings.poster }), undefined, 1)}
    ${section('替换内容', html`${replacementList()}${replacementCopy()}`, amount, 2)}`
}

function replacementList(): Markup {
  // The reference poster is picture 1, so replacements are numbered from 2. The third one has
  // `data-index` 2 and is shown as picture 4. Once the limit is reached, the button that adds a
  // picture disappears.
  const list = replacementAssets()
  return html`<div class="replacements">${list.map(
    (picture, index) => html`<figure data-key="${picture.id}">
      ${imageTile(picture, {
        label: `图片${index + 2}`,
        show: 'preview-replacement',
        remove: 'remove-replacement',
        marks: html`data-index="${index}"`,
        number: index + 2,
      })}
      <figcaption class="quiet">${purposeLabels[picture.role ?? 'product']}</figcaption>
    </figure>`,
  )}
  ${
    list.length < limits.replacements &&
    html`<button type="button" class="upload" data-key="add" data-action="material-picker" data-role="replacement"
      ${isReading('replacement') && html`disabled`}>${emptyPlace(
        'replacement',
        html`${icon('plus', 24)}<b>添加替换素材</b>`,
      )}</button>`
  }</div>`
}

/**
 * The part starts open if the draft already has replacement text, so that existing text is not
 * hidden.
 */
const replacementCopy = (): Markup =>
  html`<details class="more" ${draft().fullCopy && html`open`}>
    <summary>替换文案${icon('fold')}</summary>
    ${field('替换文案', 'fullCopy', 'textarea')}
  </details>`

/** The instructions, with buttons that insert references to the pictures. */
export const remakeWishes = (): Markup => {
  // Without a reference poster number 1 is left out, but the replacements keep theirs: two of them
  // give 2 and 3, as on their tiles.
  const numbers = [...(state.assets.reference ? [1] : []), ...replacementAssets().map((_, index) => index + 2)]
  return html`${section(
    '复刻要求',
    html`${field('复刻要求', 'brief', 'textarea')}
      <div class="beside tokens">${numbers.map(
        number => html`<button type="button" class="tag" data-key="${number}" data-action="insert-image-reference" data-number="${number}"
          title="插入到光标处">${pictureToken(number)}</button>`,
      )}<button type="button" class="button link push" data-action="reset-remake-prompt">恢复默认</button></div>`,
    undefined,
    3,
  )}
  ${section(
    '生成设置',
    html`${segments('画幅', 'ratio', posterRatios)}${segments('生成数量', 'count', amounts(1, 3, 5))}`,
    undefined,
    4,
  )}`
}

/** Fields that have had the focus. In others the caret is at the start, so references are appended instead. */
const visited = new WeakSet<Control>()
/**
 * The set is weak, so text areas that a render has discarded can still be collected.
 */
export const noteVisit = (control: Control): void => void visited.add(control)

const briefField = () => document.querySelector<HTMLTextAreaElement>('textarea[data-name="brief"]')

/** Inserts a reference to a picture at the caret. */
export function insertImageReference(number: number): void {
  const token = pictureToken(number)
  const { brief } = draft()
  const field = briefField()
  const hasCaret = field && visited.has(field)
  // Equal start and end insert without replacing anything, which appends the token if the field
  // was never focused. With characters 2 to 4 of 'abcdef' selected, the result is 'ab', the token
  // and 'ef'.
  const [start, end] = hasCaret ? [field.selectionStart, field.selectionEnd] : [brief.length, brief.length]
  draft().brief = brief.slice(0, start) + token + brief.slice(end)
  clearError('brief')
  markInputsChanged()
  render()
  // The field is looked up again because the render may have replaced the element. The caret goes
  // behind the token, so that typing or a further insertion continues there.
  const now = briefField()
  now?.focus()
  now?.setSelectionRange(start + token.length, start + token.length)
}
