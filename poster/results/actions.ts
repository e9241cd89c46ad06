/*
 * Answers the presses and entries on the results page by changing the current scene's posters in
 * place and redrawing them. Handlers look up the result, the selected item and the scene key in
 * the shared `state` at the moment of the event, so a table entry holds no poster of its own. Work
 * for the cloud passes through `generate` or `api`, and reloading or typesetting again ends in
 * `queryJobs`. Edits of poster text are drawn while typing but saved only on `change`.
 */
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { api } from '../host.ts'
import { posterSvg } from '../layers/index.ts'
import { correct, countStatus, followAgain, generate, queryJobs, saveHistory } from '../protocol/index.ts'
import { nextRevision, previousVersion } from '../protocol/versions.ts'
import type { Item, Words } from '../state/records.ts'
import type { Step } from '../state/scenes.ts'
import { current, currentItem, draft, isMissing, key, planState, selectedIndex, state } from '../state/state.ts'
import { markCopied } from '../state/unsaved.ts'
import { type Actions, type Entries, html, pictureAddress, render, showImage, toast } from '../view/index.ts'
import { canRestore } from './adjustments.ts'
import { drawNote, drawSelected } from './page.ts'
import { downloadWith, goStep, selectFirst } from './steps.ts'

/** "恢复上一版": also leads back to the newer versions. */
function restoreVersion(): void {
  const [result, item, index] = [current(), currentItem(), selectedIndex()]
  if (!result || !item || !canRestore(item)) return
  // `previousVersion` hands back another object, so the slot in `items` must be replaced before
  // the counting and saving, which read the result.
  result.items[index] = previousVersion(item)
  countStatus(result)
  saveHistory(result, state.route, state.mode)
  render()
  followAgain()
}

/** Has the cloud typeset the text again over the existing picture, which is free. */
async function recompose(): Promise<void> {
  const [result, item] = [current(), currentItem()]
  if (!result || !item?.job_id) return
  // Bound to the item that was pressed: after the wait, the user may have selected another one.
  const show = (status: 'running' | 'ready') => {
    item.status = status
    countStatus(result)
    render()
  }
  show('running')
  try {
    await api({ action: 'recover', job_id: item.job_id, recompose: true })
  } catch (error) {
    // The existing picture still stands, so the item goes back to `ready` before the error is
    // passed on.
    show('ready')
    throw error
  }
  show('running')
  await queryJobs()
}

async function copyCaption(): Promise<void> {
  const { copy } = draft()
  try {
    await copyText(copy)
    markCopied(copy)
    toast('朋友圈配文已复制。')
  } catch {
    // The text is only selected here and not marked as copied; the `copy` entry below does that
    // once the user copies it.
    const field = document.getElementById('moments-copy')
    if (field instanceof HTMLTextAreaElement) field.select()
    toast('请使用系统复制操作复制已选中的配文。')
  }
}

/**
 * The route is checked at each press, not when the table is built.
 */
const outsideRemake = (act: () => void | Promise<void>) => () => (state.route === 'remake' ? undefined : act())

export const resultActions: Actions = {
  step: ({ step }) => goStep(Number(step) as Step),
  settings: () => goStep(1),
  attachments: () => goStep(3),
  'skip-attachments': () => downloadWith(true),
  'preview-picture': ({ index }, control) => {
    const item = current()?.items[Number(index)]
    if (item?.status !== 'ready') return
    if (selectedIndex() !== Number(index)) {
      state.selected[key()] = Number(index)
      render()
      control.focus({ preventScroll: true })
    }
    showImage(posterSvg(item))
  },
  'preview-reference': () => {
    const { reference } = state.assets
    if (reference?.url) showImage(html`<img src="${pictureAddress(reference.url)}" alt="${reference.name}" />`)
  },
  regenerate: outsideRemake(() => generate(true)),
  'retry-missing': outsideRemake(() => {
    // Keeps positions, not items: posters missing at 1 and 3 give [1, 3]. `generate` must get
    // `failedOnly` as true, or it would clear this list before `runPlan` reads it.
    const indexes = (current()?.items ?? []).flatMap((item, index) => (isMissing(item) ? index : []))
    if (indexes.length === 0) return
    planState().retryIndexes = indexes
    selectFirst(isMissing)
    return generate(true, true)
  }),
  'restore-version': restoreVersion,
  'reload-image': ({ index }) => {
    // Must come first, as `currentItem` follows the selection.
    if (index !== undefined) state.selected[key()] = Number(index)
    const item = currentItem()
    if (!item) return
    Object.assign(item, { status: 'loading', previewAttempts: 0 } satisfies Partial<Item>)
    render()
    return queryJobs()
  },
  recompose,
  copy: copyCaption,
}

export const resultEntries: Entries = {
  'item-copy': {
    input: ({ value }, { name }) => {
      const item = currentItem()
      if (!item) return
      correct(item, name as keyof Words, value)
      drawSelected(item)
    },
    // Raises the revision once per finished edit, not per keystroke: showing 2 with a kept version
    // 3 gives 4.
    change: () => {
      const [result, item] = [current(), currentItem()]
      if (!result || !item) return
      item.revision = nextRevision(item)
      saveHistory(result, state.route, state.mode)
    },
  },
  rewrite: {
    input: ({ value }) => {
      planState().rewriteText = value
      const item = currentItem()
      if (!item) return
      item.heldWish = undefined
      drawNote(item)
    },
  },
  'moments-copy': {
    input: ({ value }) => {
      draft().copy = value
    },
    copy: control => {
      if (!(control instanceof HTMLTextAreaElement)) return
      const { value, selectionStart, selectionEnd } = control
      // Only copying the whole caption counts, apart from blanks at its ends; a part leaves it
      // uncopied.
      if (value.slice(selectionStart, selectionEnd).trim() === value.trim()) markCopied(value)
    },
  },
}
