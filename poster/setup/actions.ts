/*
 * Handles the actions of the setup controls and two larger ones, changing a finished poster and
 * starting anew. Handlers receive a control's marks as strings, check or convert them, and change
 * the shared state. Edits to the inputs then call `markInputsChanged` and render; where the
 * pressed control may vanish, `renderAt` also moves the focus. `rewrite` applies simple text
 * wishes on the spot and leaves the rest to `generate`, while `newCreation` clears all entries of
 * one scene.
 */
import { upload } from '../pictures/upload.ts'
import { correct, generate, mayClear, refreshCapabilities, saveHistory, stopPolling } from '../protocol/index.ts'
import { nextRevision } from '../protocol/versions.ts'
import { isTextOurs } from '../results/adjustments.ts'
import { type DraftField, isMaterialRole, limits, posterRatios, sceneDefaults } from '../state/scenes.ts'
import {
  current,
  currentItem,
  draft,
  markInputsChanged,
  planState,
  replacementAssets,
  resetProductDrafts,
  state,
} from '../state/state.ts'
import {
  type Actions,
  ask,
  closeDrawer,
  controlWith,
  html,
  type Marks,
  pictureAddress,
  render,
  showImage,
  toast,
} from '../view/index.ts'
import { clearError } from './controls.ts'
import { openExtraMaterials } from './materials.ts'
import { insertImageReference } from './remake/form.ts'
import { remakeReferencePrompt, syncReplacementPrompt } from './remake/guidance.ts'
import { readWish } from './wishes.ts'

/**
 * Doubles as the list of fields that `set-field` may change: a field without an entry here is
 * refused.
 */
const segmentValues: Partial<Record<DraftField, readonly string[]>> = { ratio: posterRatios, count: ['1', '3', '5'] }

/** Renders after the focused control was removed, and focuses the first available of the given controls. */
function renderAt(...next: Record<string, string>[]): void {
  render()
  // The lookup must follow the render, which may replace or disable controls. If none of the given
  // ones is available, the focus isn't moved.
  const found = next.map(marks => controlWith(document.body, marks))
  found.find(control => control && !control.matches(':disabled'))?.focus({ preventScroll: true })
}

/** Changes the list of detail screens, which is shared with the bundle. */
function editScreens(change: (screens: string[]) => void, ...next: Record<string, string>[]): void {
  // The change works on a copy, and the draft gets the new list in one assignment. A draft without
  // screens starts from an empty list.
  const screens = [...(draft().modules ?? [])]
  change(screens)
  draft().modules = screens
  markInputsChanged(state.route, true)
  renderAt(...next)
}

/** Moves a screen up or down and keeps the focus on it. */
const moveScreen =
  (way: -1 | 1) =>
  ({ index, action = '' }: Marks) => {
    // Moving index 2 up gives `from` 2 and `to` 1. A mark without an index becomes `NaN`, which
    // matches no screen.
    const [from, to] = [Number(index), Number(index) + way]
    const change = (screens: string[]) => {
      const [moved, other] = [screens[from], screens[to]]
      // At either end there is no neighbour: moving the first screen up looks for index -1, finds
      // `undefined` and leaves the list as it was.
      if (moved === undefined || other === undefined) return
      screens[to] = moved
      screens[from] = other
    }
    // The focus follows the screen to its new place: first the same arrow, so that it can be
    // pressed repeatedly, or the text field if that arrow isn't available there.
    editScreens(change, { action, index: String(to) }, { input: 'module', index: String(to) })
  }

const look = (material?: { url: string; name: string }) => {
  if (material?.url) showImage(html`<img src="${pictureAddress(material.url)}" alt="${material.name}" />`)
}

export const setupActions: Actions = {
  generate: () => generate(),
  'new-creation': newCreation,
  'set-field': ({ name, value = '' }) => {
    const field = name as 'ratio' | 'count'
    // The cast above checks nothing; this line does. An unknown field or a value outside its list
    // ends here, before the draft is touched.
    if (!segmentValues[field]?.includes(value)) return
    draft()[field] = value
    // Product modes each have a ratio of their own, so the choice is also stored under the current
    // mode.
    if (field === 'ratio' && state.route === 'product') state.productRatios[state.mode] = value
    markInputsChanged()
    render()
  },
  'add-material': openExtraMaterials,
  upload: ({ role }) => (isMaterialRole(role) ? upload(role) : undefined),
  'remove-asset': ({ role }) => {
    if (!isMaterialRole(role)) return
    delete state.assets[role]
    markInputsChanged(state.route, true)
    // The removed material takes its button along, so the focus goes to the picker for the same
    // role or else to the button for adding materials.
    renderAt({ action: 'material-picker', role }, { action: 'add-material' })
  },
  'preview-asset': ({ role }) => (isMaterialRole(role) ? look(state.assets[role]) : undefined),
  'remove-replacement': ({ index }) => {
    const list = replacementAssets()
    // `splice` changes the list in place, so the copy must be taken before it. The prompt is then
    // adapted by comparing the old list with the new one.
    const previous = [...list]
    list.splice(Number(index), 1)
    syncReplacementPrompt(previous, list)
    markInputsChanged()
    renderAt({ action: 'material-picker', role: 'replacement' })
  },
  'preview-replacement': ({ index }) => look(replacementAssets()[Number(index)]),
  'insert-image-reference': ({ number }) => insertImageReference(Number(number)),
  'refresh-service': async (_, control) => {
    // Unlike `disabled`, `aria-disabled` lets the button keep the focus during the request.
    control.ariaDisabled = 'true'
    await refreshCapabilities()
    if (state.serviceError) toast(state.serviceError)
  },
  rewrite: () => (state.route === 'remake' ? undefined : rewrite()),
  'reset-remake-prompt': () => {
    draft().brief = remakeReferencePrompt(replacementAssets())
    clearError('brief')
    markInputsChanged()
    render()
  },
  'module-up': moveScreen(-1),
  'module-down': moveScreen(1),
  'module-delete': ({ index }) => editScreens(screens => screens.splice(Number(index), 1), { action: 'module-add' }),
  'module-add': () => {
    // The limit is checked before the list is touched, so a refused press changes nothing.
    if ((draft().modules?.length ?? 0) >= limits.screens) return toast('最多10屏，请先合并重复内容。')
    editScreens(screens => screens.push('补充信息'), { action: 'module-add' })
  },
}

/** Renders, and shows the note on the request, which may stand below the panel's edge. */
function renderNote(): void {
  // The note must be drawn before it can be scrolled to.
  render()
  document.getElementById('wish-note')?.scrollIntoView({ block: 'center' })
}

/**
 * "修改这张": applies a new title or price directly; any other request orders a new picture. As that wouldn't change the
 * texts that the page draws, wishes about them are only ordered at the second press.
 */
export async function rewrite(): Promise<void> {
  // Plan, result and item are read once, before any waiting. If the user switches scenes during
  // the order, the prompt is still cleared on the plan that it was set on.
  const scope = planState()
  const [result, item] = [current(), currentItem()]
  const request = scope.rewriteText?.trim()
  if (!request) return toast('请说明希望调整什么。')
  if (!result || !item) return

  // If the page doesn't draw the texts, they can't be replaced here, so the request counts as one
  // for a new picture.
  const wish = isTextOurs(item) ? readWish(request, item.baseLayers.map(({ text }) => text).join('\n')) : 'picture'
  // An object names a text and its new value. This branch returns before the check for a running
  // order, so a correction also works during one.
  if (typeof wish === 'object') {
    correct(item, wish.name, wish.text)
    item.revision = nextRevision(item)
    renderNote()
    saveHistory(result, state.route, state.mode)
    return toast('文字已更新，没有调用生成模型。')
  }

  if (scope.preparing || scope.confirming) return
  // Traced for a wish about texts: at the first press `heldWish` differs from the request, so it
  // is stored and only the note appears. At the second press both are equal, so it is cleared and
  // the order goes out. Other words in between are held anew.
  const isHeld = wish === 'texts' && item.heldWish !== request
  item.heldWish = isHeld ? request : undefined
  if (isHeld) return renderNote()
  scope.revisionPrompt = request
  await generate(true)
  // Cleared if nothing was ordered, as it would otherwise be sent with the next order.
  if (!scope.confirming) scope.revisionPrompt = undefined
}

/** "新建项目": clears the current scene with its results; other scenes are unaffected. */
export async function newCreation(): Promise<void> {
  const scene = state.route
  // Keys are the scene alone or the scene, a dash and more. For `product`, `product-detail`
  // belongs; the dash keeps out a scene whose name merely starts the same.
  const belongs = (name: string) => name === scene || name.startsWith(`${scene}-`)
  /** All product modes are cleared together. */
  const ofScene = <Value>(all: Record<string, Value>) =>
    Object.entries(all).flatMap(([name, value]) => (belongs(name) ? [value] : []))
  // A function instead of a value, as it is asked twice: an order may start while the question to
  // the user is still open.
  const isOrdering = () => ofScene(state.scenePlans).some(({ preparing, confirming }) => preparing || confirming)
  // With an order under way the question is skipped, and the next line explains why nothing is
  // cleared.
  if (!isOrdering() && !(await mayClear({ ask }, ofScene(state.results), scene === 'moments'))) return
  if (isOrdering()) return toast('本次提交正在处理，请稍后开始新创作。')
  state.drafts[scene] = sceneDefaults(scene)
  state.assets = {}
  if (scene === 'product') resetProductDrafts()
  // Only this scene's keys are deleted from the shared records. `Object.keys` returns a list of
  // its own, so deleting during the loop skips none.
  for (const kept of [state.results, state.scenePlans, state.selected, state.downloadModes])
    for (const name of Object.keys(kept)) if (belongs(name)) delete kept[name]
  state.step = 1
  stopPolling()
  closeDrawer()
  render()
}
