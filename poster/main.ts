/*
 * Starts the poster page: it hands over the functions that draw its parts, installs the guards for
 * presses and number fields, and joins the action and entry tables of all areas into one set of
 * listeners. Browser history and unsaved work are handled on the window. The host hears that the
 * page is ready only at the end, when the listener for its messages is in place.
 */
import '../ui/kit/look/tokens.css'
import '../ui/kit/look/base.css'
import '../ui/kit/look/shapes.css'
import './view/page.css'
import { dropSecondPresses } from '#ui/kit/presses/second-presses.ts'
import { keepPageUnmarked } from '#ui/kit/presses/select-all.ts'
import { keepNumbersFromWheel } from '#ui/kit/presses/wheel.ts'
import { editorActions, editorEntries } from './editor/actions.ts'
import { attachmentPage } from './editor/page.ts'
import { boardHandlers } from './editor/pointer.ts'
import { downloadActions, downloadEntries, downloadPage } from './export/page.ts'
import { tellHost } from './host.ts'
import { applyHistory, listenToHost, moveActions } from './navigation.ts'
import { pickerActions, pickerEntries } from './pickers/index.ts'
import { resultActions, resultEntries } from './results/actions.ts'
import { resultPage } from './results/page.ts'
import { setupActions } from './setup/actions.ts'
import { setupEntries } from './setup/entries.ts'
import { form, setupHead } from './setup/form.ts'
import { hasUnsavedWork } from './state/unsaved.ts'
import { listen } from './view/events.ts'
import { html } from './view/index.ts'
import { setUpPlaces } from './view/overlay.ts'
import { showViews } from './view/render.ts'

showViews({
  head: ({ step }) => (step === 1 ? setupHead() : html``),
  setup: form,
  adjust: resultPage,
  extras: attachmentPage,
  download: downloadPage,
})

dropSecondPresses()
keepNumbersFromWheel()
keepPageUnmarked()
setUpPlaces()
listenToHost()
// The tables share one set of names: if two define the same one, the later spread wins.
listen({
  actions: {
    ...moveActions,
    ...setupActions,
    ...pickerActions,
    ...resultActions,
    ...editorActions,
    ...downloadActions,
  },
  entries: { ...setupEntries, ...pickerEntries, ...resultEntries, ...editorEntries, ...downloadEntries },
  board: boardHandlers,
})
// Does nothing until a first route from the host has been shown.
window.addEventListener('popstate', applyHistory)
// The host window sends this event, too, before it closes and before a sign-out.
window.addEventListener('beforeunload', event => {
  // Cancelling this event makes the browser ask before the page is left.
  if (hasUnsavedWork()) event.preventDefault()
})
tellHost({ type: 'ready' })
