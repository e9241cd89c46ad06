/**
 * The page's small view library. `render()` renders the page from the state after each change, by DOM diffing:
 * unchanged elements stay, so pictures aren't reloaded, and focus, caret, open `details` and scroll positions are kept.
 *
 * A view is a function `(state) => Markup`. All markup comes from `html`, which escapes its values; attribute values
 * must be in double quotes. main.ts registers the view of each step.
 *
 * - Clicks: the control has `data-action="name"` and passes parameters in further `data-…` attributes (`data-role`,
 *   `data-index`, `data-id` …). Its folder exports a table `…Actions: Actions` with `name: (marks, control) => …`,
 *   which changes the state and calls `render()`. Uncaught errors are shown as a toast.
 * - Input: the control has `data-input="name"`; its folder exports a table `…Entries: Entries` with handlers for each
 *   key press (`input`: stores the value, redraws a region at most) and for the finished input (`change`). The value
 *   must also be in the state and the markup, otherwise the next render clears it. In a `textarea` it follows a line
 *   feed, as HTML drops the first one.
 * - `draw(place, markup)` redraws a part of a screen. Elements that can be added and removed need a `data-key`.
 * - Scroll containers need `data-scroll="name"`.
 * - Pictures are displayed from `pictureAddress(dataUrl)`; data URLs are only for saved files.
 * - Dialogs: `openDrawer`, `drawerBody`, `showImage`, `ask`, `closeDrawer`. Notices: `toast`.
 *
 * main.ts joins the tables of all folders. Neither this folder nor `state/` imports a screen.
 */
export { type Control, draw } from './draw.ts'
export type { Action, Actions, Entries, Entry, Marks } from './events.ts'
export { controlWith, focusIn, marksOf } from './focus.ts'
export { html, type Markup } from './html.ts'
export { type IconName, icon } from './icons.ts'
export {
  agree,
  ask,
  closeDrawer,
  drawerBody,
  isOverlayOpen,
  openDrawer,
  type Question,
  showImage,
  toast,
} from './overlay.ts'
export { pictureAddress, warmFonts } from './pictures.ts'
export { render } from './render.ts'
