import { api, tellHost } from '../host.ts'
import { fonts } from '../layers/index.ts'
import type { Item, TextLayer, Words } from '../state/records.ts'
import { state } from '../state/state.ts'
import { ask, closeDrawer, render, toast, warmFonts } from '../view/index.ts'
import { baseLayersOf, correctWords, type Worded } from './base-layers.ts'
import { createJobs } from './jobs.ts'
import type { Page } from './page.ts'
import { createPlanning } from './planning.ts'
import { createGenerate, createSubmission } from './submission.ts'

export { wordsOf } from './base-layers.ts'
/** Planning, ordering and polling of posters, connected to the page. */
export { mayClear } from './clearing.ts'
export { countStatus, displayLabel, isOpen, isUntraceable, saveHistory } from './history.ts'

/** The text layers over a poster's picture, with the user's corrections. */
const copyLayers = (item: Worded): TextLayer[] => baseLayersOf(item, fonts)

/** Applies an edited text to a poster, without ordering a new picture. */
export const correct = (item: Item, name: keyof Words, text: string) => correctWords(item, name, text, fonts)

const page: Page = {
  api,
  render,
  toast,
  notify: notice => tellHost({ type: 'notice', ...notice }),
  closeDrawer,
  ask,
  unreadDate: () => document.querySelector<HTMLInputElement>('input[type="date"]:invalid')?.dataset.name,
  showAlert: () => document.querySelector('[role="alert"]')?.scrollIntoView({ block: 'center' }),
  warmFonts,
}

export const { queryJobs, followAgain, stopPolling } = createJobs(page, copyLayers)
const runPlan = createSubmission(page, (panel, fields) => copyLayers({ panel, fields }), queryJobs)
const preparePlan = createPlanning(page, runPlan)
/** Orders new posters, the selected one again, or the failed ones. */
export const generate = createGenerate(page, preparePlan, runPlan)

const unavailable = '海报生成服务暂不可用，填写的资料会保留。'

/** Loads the poster service's current capabilities. */
export async function refreshCapabilities(redraw = true): Promise<void> {
  try {
    state.capabilities = await api({ action: 'capabilities' })
    state.serviceError = state.capabilities.enabled ? '' : unavailable
  } catch {
    state.serviceError = unavailable
  }
  if (redraw) render()
}
