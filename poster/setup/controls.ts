import { latestDates } from '#common/latest-dates.ts'
import { type DraftField, limits } from '../state/scenes.ts'
import { draft, planState, state } from '../state/state.ts'
import { html, icon, type Markup } from '../view/index.ts'

/** An option: value and label, or a text for both. */
type Choice = string | readonly [value: string, text: string]
type FieldKind = 'text' | 'textarea' | 'date'

/** Fields whose visible label is the title of their section. */
const isNamedBySection = (name: DraftField) =>
  name === 'fullCopy' || (name === 'brief' && ['moments', 'remake'].includes(state.route))

const isRequired = (name: DraftField) =>
  name === 'name' ? state.route !== 'remake' : name === 'brief' && state.route === 'remake'

/** The visible rows and maximum length of a text area. */
function room(name: DraftField): { rows: number; most: number } {
  if (name !== 'brief') return { rows: 2, most: 2000 }
  return state.route === 'remake' ? { rows: 5, most: 1500 } : { rows: 3, most: 3000 }
}

export const must: Markup = html`<span class="must" role="img" aria-label="必填">*</span>`

/** The placeholder of a text area without a visible label. */
const example = (name: DraftField): string => {
  if (name === 'fullCopy') return '例如：周末第二杯半价，仅限本周六、周日'
  return name === 'brief' && state.route === 'moments' ? '例如：新出的桂花拿铁，想要温暖的秋天感觉，请老顾客来尝尝' : ''
}

/** The validation error of this field, or "". */
export const troubleAt = (place: string): string => {
  const { error, errorField } = planState()
  return errorField === place ? (error ?? '') : ''
}

/** Clears the validation error of this field. Returns false if there was none. */
export function clearError(place: string): boolean {
  const scope = planState()
  if (scope.errorField !== place) return false
  Object.assign(scope, { error: undefined, errorField: undefined })
  return true
}

/** A labelled control for a field of the draft. */
export function field(label: string, name: DraftField, kind: FieldKind = 'text', choices?: readonly Choice[]): Markup {
  const value = String(draft()[name] ?? '')
  const id = `field-${name}`
  const trouble = troubleAt(name)
  const common = html`id="${id}" data-input="field" data-name="${name}"
    ${isRequired(name) && html`aria-required="true"`} ${trouble && html`aria-invalid="true" aria-describedby="${id}-trouble"`}`
  return html`<div class="field" data-key="${id}">
    <label class="${isNamedBySection(name) ? 'only-spoken' : ''}" for="${id}">${label}${isRequired(name) && must}</label>
    ${choices ? dropDown(common, value, choices) : kind === 'textarea' ? textArea(common, name, value) : line(common, kind, value)}
    ${trouble && html`<small id="${id}-trouble" role="alert">${trouble}</small>`}
  </div>`
}

const line = (common: Markup, kind: FieldKind, value: string) =>
  html`<input class="input" type="${kind}" value="${value}" ${common}
    ${kind === 'date' ? html`max="${latestDates.date}"` : html`maxlength="${limits.line}"`} />`

function textArea(common: Markup, name: DraftField, value: string): Markup {
  const { rows, most } = room(name)
  return html`<textarea class="input" rows="${rows}" maxlength="${most}" placeholder="${example(name)}" ${common}>
${value}</textarea>`
}

/** A `select` element; `control` contains its attributes. */
export const dropDown = (control: Markup, value: string, choices: readonly Choice[]): Markup =>
  html`<span class="select"><select class="input" ${control}>${choices.map(choice => {
    const [own, text] = typeof choice === 'string' ? [choice, choice] : choice
    return html`<option value="${own}" ${own === value && html`selected`}>${text}</option>`
  })}</select>${icon('fold')}</span>`

/** A group of buttons of which one is selected. */
export function segments(label: string, name: 'ratio' | 'count', choices: readonly Choice[]): Markup {
  const value = String(draft()[name] ?? '')
  return html`<div class="field">
    <span aria-hidden="true">${label}</span>
    <div class="segments" role="group" aria-label="${label}">${choices.map(choice => {
      const [own, text] = typeof choice === 'string' ? [choice, choice] : choice
      return html`<button type="button" data-action="set-field" data-name="${name}" data-value="${own}"
        aria-pressed="${String(own === value)}">${name === 'ratio' && shape(own)}${text}</button>`
    })}</div>
  </div>`
}

/** An icon with the aspect ratio. */
function shape(ratio: string): Markup {
  const [width = 1, height = 1] = ratio.split(':').map(Number)
  const scale = 14 / Math.max(width, height)
  return html`<i class="ratio" style="width: ${Math.round(width * scale)}px; height: ${Math.round(height * scale)}px"></i>`
}

/** A section of the form, with an optional number before its title and `extra` after it. */
export const section = (title: string, content: Markup, extra?: Markup | string, number?: number): Markup =>
  html`<section class="part" data-key="${title}">
    <h2 class="beside">${number && html`<span class="number">${number}</span>`}${title}${extra && html`<span class="quiet extra">${extra}</span>`}</h2>
    ${content}
  </section>`
