import type { HostMessage } from '#common/posters/frame.ts'
import { type PosterScene, type PosterStep, posterScenes, posterSteps } from '#common/posters/places.ts'
import { followAgain } from '../protocol/index.ts'
import { goStep } from '../results/steps.ts'
import { openAttachmentDrafts } from '../state/attachments.ts'
import { type Step, stepOf } from '../state/scenes.ts'
import { current, draft, planState, readyItems, state } from '../state/state.ts'
import { closeDrawer, render } from '../view/index.ts'
import { routing } from '../view/render.ts'
import { hostIsAt, tellPosition } from './position.ts'
import { refreshBrandAssets, refreshCapabilities } from './service.ts'

/** The page's place follows the main window's address and the window's history. */

const isScene = (value: unknown): value is PosterScene => (posterScenes as readonly unknown[]).includes(value)
const isPage = (value: unknown): value is PosterStep => (posterSteps as readonly unknown[]).includes(value)

/** Without a result there is only its planning to be seen. */
const withoutResult = (): Step => (planState().preparing || planState().confirming ? 2 : 1)

let startLoad: Promise<unknown> | undefined

/** Shows what the host's address names, as far as it can be shown. */
export async function applyRoute({ scene, step: page }: HostMessage & { type: 'route' }): Promise<void> {
  startLoad ??= Promise.all([refreshCapabilities(false), refreshBrandAssets()])
  await startLoad
  if (!isScene(scene) || !isPage(page)) return
  hostIsAt({ scene, step: page })
  const asked = stepOf(page)
  routing.routeBusy = true
  try {
    if (scene !== state.route || asked !== state.step) closeDrawer()
    state.route = scene
    if (scene === 'product') draft().ratio = state.productRatios[state.mode]
    state.step = asked
    if (asked > 1 && !current()) state.step = withoutResult()
    else if (asked > 2 && !readyItems().length) state.step = 2
    if (state.step === 3) openAttachmentDrafts()
    routing.routed = true
    render()
  } finally {
    routing.routeBusy = false
  }
  tellPosition()
  // Whoever pressed a step that can't be shown yet is told why, unless the form says it already.
  if (state.step !== asked && !planState().error) goStep(asked)
  followAgain()
}

const places = /^#\/poster\/(moments|remake|product|activity)\/(main|angles|detail|bundle|scene)\/(\w+)$/

/** Goes where the window's history leads. */
export function applyHistory(): void {
  const [, scene, mode, page] = places.exec(window.location.hash) ?? []
  if (!routing.routed || !isScene(scene) || !isPage(page)) return
  closeDrawer()
  state.route = scene
  state.mode = mode as typeof state.mode
  if (scene === 'product') draft().ratio = state.productRatios[state.mode]
  const result = current()
  const isFinished = ['ready', 'partial'].includes(result?.status ?? '') && readyItems().length > 0
  const most = !result ? withoutResult() : isFinished ? 4 : 2
  routing.fromHistory = true
  try {
    goStep(Math.min(stepOf(page), most) as Step)
  } finally {
    routing.fromHistory = false
  }
}
