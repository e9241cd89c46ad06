/*
 * Shows the helper's current portrait as a button that opens a dialog with the portraits to choose
 * from. The current id and the loading, saving and error states come from the store of the
 * `appearance` control, while this component itself holds just whether the dialog is open. A click
 * on a card goes to `appearance.select`, and the new portrait appears once the store's id changes.
 */
import { useState } from 'react'
import { oneStop } from '../../../kit/parts/fields/one-stop.ts'
import { useStore } from '../../../kit/store.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../../chat/primitives.ts'
import type { AppearanceControl } from './appearance.ts'
import { appearances } from './filled-in.ts'
import { useTexts } from './texts.ts'

// A relative URL, as a phone opens this page under a longer path.
const portraitOf = (id: string) => `morvia-brand/portraits/${id}.png`

/**
 * Keeps the order of the configured items. The dialog asks for 'female' and 'male', so an item
 * with another value wouldn't be offered.
 */
const ofGender = (gender: string) => appearances.items.filter(item => item.gender === gender)

/** Gives the initial focus to the current choice. */
function focusChosen(event: Event) {
  const chosen = event.target instanceof Element && event.target.querySelector<HTMLElement>('[aria-checked="true"]')
  // With no checked card in the dialog, the event goes on and the dialog sets its focus as usual.
  if (!chosen) return
  // Stops the dialog from moving the focus itself, which would undo the next line.
  event.preventDefault()
  chosen.focus()
}

/**
 * `form` affects the trigger's class and the portrait's alternative text, not the dialog.
 */
type PickerProps = { appearance: AppearanceControl; form: 'hero' | 'compact' }

/** The helper's portrait, with a dialog to choose another one. */
export function AppearancePicker({ appearance, form }: PickerProps) {
  const text = useTexts()
  const state = useStore(appearance.store)
  const [open, setOpen] = useState(false)
  // Undefined if the stored id isn't among the items; the compact form then has an empty
  // alternative text.
  const chosen = appearances.items.find(({ id }) => id === state.id)
  const choose = async (id: string) => {
    // After a failed choice the dialog stays open, so that the error from the store can be read
    // there.
    if (await appearance.select(id)) setOpen(false)
  }
  // Draws one choice for either group. Cards are disabled until the settings are ready and during
  // a save, which prevents a second choice while the first is still being stored.
  const card = ({ id, name }: (typeof appearances.items)[number]) => (
    // biome-ignore lint/a11y/useSemanticElements: arrow keys must not choose, since a choice is saved at once
    <button
      key={id}
      type="button"
      role="radio"
      className="choice appearance"
      aria-checked={id === state.id}
      aria-label={name}
      disabled={!state.ready || state.saving}
      onClick={() => choose(id)}
    >
      <img src={portraitOf(id)} width="128" height="160" alt="" />
      <span className="beside">
        <b>{name}</b>
        {id === appearances.default && <small className="quiet">{text('default')}</small>}
        {id === state.id && (
          <span className="push" role="img" aria-label={text('selected')}>
            ✓
          </span>
        )}
      </span>
    </button>
  )
  // Both groups share one `radiogroup`, as one choice is made across them. The retry button
  // appears just when the settings aren't ready: the cards are disabled then, whereas after a
  // failed save the user can simply click a card again.
  return (
    <Dialog open={open} onOpenChange={setOpen}>
      <DialogTrigger className={`appearance-trigger ${form}`} aria-label={text('choose')} title={text('choose')}>
        <span className="portrait">
          <img src={portraitOf(state.id)} alt={form === 'hero' ? '生意帮手' : (chosen?.name ?? '')} />
        </span>
        <span aria-hidden="true">⌄</span>
      </DialogTrigger>
      <DialogContent className="appearances" closeLabel={text('close')} onOpenAutoFocus={focusChosen}>
        <DialogHeader>
          <DialogTitle>{text('title')}</DialogTitle>
          <DialogDescription className="beside">
            {text('description')}
            {state.saving && (
              <b className="push" role="status">
                {text('saving')}
              </b>
            )}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <div ref={oneStop} className="appearance-grid" role="radiogroup" aria-label={text('title')}>
            {ofGender('female').map(card)}
            <hr />
            {ofGender('male').map(card)}
          </div>
        </DialogBody>
        {state.error && (
          <div className="beside">
            <p className="trouble" role="alert">
              {text(state.error)}
            </p>
            {!state.ready && (
              <Button variant="outline" className="push" onClick={() => appearance.load()}>
                {text('retry')}
              </Button>
            )}
          </div>
        )}
      </DialogContent>
    </Dialog>
  )
}
