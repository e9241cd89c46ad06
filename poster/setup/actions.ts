import { refreshCapabilities } from '../frame/service.ts'
import { upload } from '../pictures/upload.ts'
import { generate, markInputsChanged } from '../protocol/index.ts'
import { type DraftField, isMaterialRole, limits, posterRatios } from '../state/scenes.ts'
import { draft, replacementAssets, state } from '../state/state.ts'
import { type Actions, controlWith, html, type Marks, pictureAddress, render, showImage, toast } from '../view/index.ts'
import { clearError } from './controls.ts'
import { openExtraMaterials } from './materials.ts'
import { newCreation } from './new-creation.ts'
import { syncReplacementPrompt } from './remake/brief.ts'
import { remakeReferencePrompt } from './remake/guidance.ts'
import { insertImageReference } from './remake/insert.ts'
import { rewrite } from './rewrite.ts'

const segmentValues: Partial<Record<DraftField, readonly string[]>> = { ratio: posterRatios, count: ['1', '3', '5'] }

/** Draws the page after its focused control has gone, and goes on at the first of these that can take the focus. */
function renderAt(...next: Record<string, string>[]): void {
  render()
  const found = next.map(marks => controlWith(document.body, marks))
  found.find(control => control && !control.matches(':disabled'))?.focus({ preventScroll: true })
}

/** Changes the list of detail screens, which the bundle shares. */
function editScreens(change: (screens: string[]) => void, ...next: Record<string, string>[]): void {
  const screens = [...(draft().modules ?? [])]
  change(screens)
  draft().modules = screens
  markInputsChanged(state.route, true)
  renderAt(...next)
}

/** The keyboard follows the screen that it moves. */
const moveScreen =
  (way: -1 | 1) =>
  ({ index, action = '' }: Marks) => {
    const [from, to] = [Number(index), Number(index) + way]
    const change = (screens: string[]) => {
      const [moved, other] = [screens[from], screens[to]]
      if (moved === undefined || other === undefined) return
      screens[to] = moved
      screens[from] = other
    }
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
    if (!segmentValues[field]?.includes(value)) return
    draft()[field] = value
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
    renderAt({ action: 'material-picker', role }, { action: 'add-material' })
  },
  'preview-asset': ({ role }) => (isMaterialRole(role) ? look(state.assets[role]) : undefined),
  'remove-replacement': ({ index }) => {
    const list = replacementAssets()
    const previous = [...list]
    list.splice(Number(index), 1)
    syncReplacementPrompt(previous, list)
    markInputsChanged()
    renderAt({ action: 'material-picker', role: 'replacement' })
  },
  'preview-replacement': ({ index }) => look(replacementAssets()[Number(index)]),
  'insert-image-reference': ({ number }) => insertImageReference(Number(number)),
  'refresh-service': async (_, control) => {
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
    if ((draft().modules?.length ?? 0) >= limits.screens) return toast('最多10屏，请先合并重复内容。')
    editScreens(screens => screens.push('补充信息'), { action: 'module-add' })
  },
}
