import type { PosterPanel } from '#common/posters/orders.ts'
import { api } from '../frame/request.ts'
import { textLines } from '../layers/index.ts'
import type { TextLayer } from '../state/records.ts'
import type { Draft } from '../state/scenes.ts'
import { closeDrawer, render, toast, warmFonts } from '../view/index.ts'
import { layersOfPanel } from './base-layers.ts'
import { createJobs } from './jobs.ts'
import type { Page } from './page.ts'
import { createPlanning } from './planning.ts'
import { createGenerate, createSubmission } from './submission.ts'

/** Planning, ordering and following posters, joined to the page. */
export { countStatus, isOpen, saveHistory } from './history.ts'
export { markInputsChanged } from './inputs.ts'
export { displayLabel } from './labels.ts'

/** The text that the page draws over a panel's picture. */
export const copyLayers = (panel: PosterPanel, fields: Draft): TextLayer[] => layersOfPanel(panel, fields, textLines)

const page: Page = {
  api,
  render,
  toast,
  closeDrawer,
  showAlert: () => document.querySelector('[role="alert"]')?.scrollIntoView({ block: 'center' }),
  warmFonts,
}

export const { queryJobs, followAgain, stopPolling } = createJobs(page)
const runPlan = createSubmission(page, copyLayers, queryJobs)
const preparePlan = createPlanning(page, runPlan)
/** Starts what the user asked for: new posters, the selected one again, or those that failed. */
export const generate = createGenerate(page, preparePlan, runPlan)
