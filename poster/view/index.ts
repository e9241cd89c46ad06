/**
 * How the page is drawn. It is rebuilt from the state by `render()` after every change, and what hasn't changed stays in
 * the document as it is: pictures aren't loaded again, and the user keeps focus, caret, open folds and scroll offsets.
 *
 * A view is a function `(state) => Markup`. All markup comes from `html`, which escapes what it is given; attribute values
 * stand in double quotes. main.ts names the view of each step.
 *
 * - A press: the control bears `data-action="name"` and what the action must know in further `data-…` (`data-role`,
 *   `data-index`, `data-id` …). Its folder exports a table `…Actions: Actions` with `name: (marks, control) => …`,
 *   which changes the state and calls `render()`. A failure that escapes an action becomes a notice.
 * - A value: the control bears `data-input="name"`; its folder exports a table `…Entries: Entries` with what happens at
 *   every key (`input`: store it, draw a region at most) and when the user is done (`change`). A control's value stands in
 *   its markup and in the state, else the next rebuild clears it. In a text area a line feed stands before the value:
 *   the first one is dropped.
 * - Part of a screen again: `draw(place, markup)`. Repeated elements that come and go bear a `data-key`.
 * - What scrolls by itself bears `data-scroll="name"`.
 * - Pictures are drawn from `pictureAddress(dataUrl)`; data addresses go into saved files only.
 * - Over the page: `openDrawer`, `drawerBody`, `showImage`, `closeDrawer`; notices: `toast`.
 *
 * main.ts joins the tables of all folders. Nothing here and in `state/` imports a screen.
 */
export { type Control, draw } from './draw.ts'
export type { Action, Actions, Entries, Entry, Marks } from './events.ts'
export { controlWith, focusIn, marksOf } from './focus.ts'
export { html, type Markup } from './html.ts'
export { type IconName, icon } from './icons.ts'
export { closeDrawer, drawerBody, isOverlayOpen, openDrawer, showImage, toast } from './overlay.ts'
export { pictureAddress, warmFonts } from './pictures.ts'
export { render } from './render.ts'
