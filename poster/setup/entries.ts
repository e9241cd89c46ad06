/*
 * Carries what is typed or chosen in the form's controls into the draft or a material, and then
 * reports the inputs as changed. Typing does not render: the error message and the look of the
 * footer buttons are patched in the DOM. Choices in select boxes and angle checkboxes do render.
 */
import type { PosterAngle, PosterMaterialRole } from '#common/posters/orders.ts'
import type { DraftField } from '../state/scenes.ts'
import { draft, markInputsChanged, state } from '../state/state.ts'
import { type Control, type Entries, render } from '../view/index.ts'
import { clearError } from './controls.ts'
import { markNextStep } from './form.ts'
import { noteVisit } from './remake/form.ts'

/** Fields that are shared by all product modes. */
const shared: readonly string[] = ['name', 'price', 'benefits']

/** Removes a field's validation error from the DOM without a render. */
function clearTrouble(control: Control, name: string): void {
  // The state is cleared first, and the DOM is left alone if the error belonged to another field.
  // The message is found through aria-describedby, so that attribute has to be read before it is
  // removed.
  if (!clearError(name)) return
  document.getElementById(control.getAttribute('aria-describedby') ?? '')?.remove()
  control.removeAttribute('aria-invalid')
  control.removeAttribute('aria-describedby')
}

/**
 * An equal value stops before anything is marked, so the change event that follows typing has no
 * further effect. The field's error is cleared even then.
 */
function store(control: Control, name: string): void {
  clearTrouble(control, name)
  if (draft()[name as DraftField] === control.value) return
  draft()[name as DraftField] = control.value
  markInputsChanged(state.route, shared.includes(name))
  markNextStep()
}

export const setupEntries: Entries = {
  field: {
    input: (control, { name = '' }) => store(control, name),
    change: (control, { name = '' }) => {
      store(control, name)
      // A text box gets no render here, because its change event fires when a press elsewhere ends
      // the typing, and that press must still hit its button.
      if (control instanceof HTMLSelectElement) render()
    },
    focus: noteVisit,
  },
  module: {
    input: (control, { index }) => {
      const screens = draft().modules
      if (!screens) return
      screens[Number(index)] = control.value
      markInputsChanged(state.route, true)
      markNextStep()
    },
  },
  angle: {
    change: (control, { value }) => {
      const angle = value as PosterAngle
      // Taking the angle out before adding it again keeps it from appearing twice. The list
      // therefore follows the order of ticking, not the display order.
      const others = (draft().angles ?? []).filter(each => each !== angle)
      draft().angles = control instanceof HTMLInputElement && control.checked ? [...others, angle] : others
      markInputsChanged(state.route, true)
      render()
    },
  },
  'material-view': {
    change: (control, { role }) => {
      const material = state.assets[role as PosterMaterialRole]
      if (!material) return
      material.view = control.value as PosterAngle | ''
      markInputsChanged(state.route, true)
      // Updates the angle checkboxes, which show the angles that have a picture.
      render()
    },
  },
}
