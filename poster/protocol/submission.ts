import { messageOf } from '#common/failure.ts'
import type { PosterOrder, PosterPanel, PosterPlan, ProductMode } from '#common/posters/orders.ts'
import type { Item, PlanScope, Result, TextLayer } from '../state/records.ts'
import type { Draft } from '../state/scenes.ts'
import { clone, current, draft, key, planState, selectedIndex, state } from '../state/state.ts'
import { hasUncopiedCaption } from '../state/unsaved.ts'
import { soundPanel } from './base-layers.ts'
import { isUntraceable } from './history.ts'
import { sendOrder } from './jobs.ts'
import { inputsChanged, notOrdered, type Page, tasksRunning, tellFailure } from './page.ts'
import { keepVersion } from './versions.ts'

type CopyLayers = (panel: PosterPanel, fields: Draft) => TextLayer[]

/** Pictures ordered together. Holds its own scene's data, as `state` refers to another scene once the user has left. */
type Batch = { result: Result; work: string; scope: PlanScope; isRedo: boolean; session: number }

/** The panel's prompt for the image model; in a remake, picture references are written as 图1, 图2 … */
const executableImagePrompt = ({ prompt }: PosterPanel, work: string): string =>
  work === 'remake' ? prompt.replace(/@(?:图片|图像|图)\s*(\d+)/g, '图$1') : prompt

/** The kind of a planned picture. A bundle consists of the main picture, one for each angle, then the screens. */
function kindOf(index: number, { angles = [] }: Draft): ProductMode {
  if (state.route !== 'product') return 'main'
  if (state.mode !== 'bundle') return state.mode
  return index === 0 ? 'main' : index <= angles.length ? 'angles' : 'detail'
}

function newResult(plan: PosterPlan, copyLayers: CopyLayers): Result {
  const fields = clone(draft())
  const items = plan.plan.items.map((planned, index): Item => {
    const panel = soundPanel(clone(planned))
    const kind = kindOf(index, fields)
    const own = clone(fields)
    if (state.route === 'product' && state.mode === 'bundle' && kind === 'detail') own.ratio = '3:4'
    return {
      label: panel.label,
      kind,
      fields: own,
      panel,
      status: 'pending',
      revision: 1,
      baseLayers: copyLayers(panel, own),
      attachments: [],
    }
  })
  return { id: state.nextId++, fields, plan, items, status: 'running' }
}

/** Shows the caption that was written for the new posters, unless the user has one of his own that he still needs. */
function takeCaption({ plan: { moments_copy: caption } }: PosterPlan, form: Draft, scope: PlanScope): void {
  if (!caption || hasUncopiedCaption()) return
  form.copy = caption
  scope.caption = caption
}

/** The cloud has refused the order, for example as the user's credit is used up: nothing is made or charged. */
const isRefusedOrder = ({ status, job_id }: Item) => status === 'failed' && !job_id

const hasPicture = ({ src, versions = [] }: Item) => src !== undefined || versions.length > 0

function orderOf({ panel, status, order }: Item, index: number, { result, work, scope }: Batch): PosterOrder {
  // A poster that has failed is still owed as it was wished.
  const owed = status === 'failed' ? order?.revision : undefined
  return {
    plan_id: result.plan.id,
    index,
    revision: scope.revisionPrompt ?? owed ?? '',
    ...(state.capabilities?.modular_references && { approved_prompt: executableImagePrompt(panel, work) }),
    ...(panel.design?.text_mode === 'native' && {
      approved_copy: { headline: panel.headline, body: panel.subtitle },
    }),
  }
}

/**
 * Prepares the item for a new order with a new idempotency key. Only a lost order that is repeated unchanged keeps its
 * own: it may just be delayed. Data of the former request is cleared, so that its late answers are ignored. The user's
 * text edits (`copyEdited`) stay, as the new picture would come with the original text.
 */
function prepareOrder(item: Item, order: PosterOrder, { isRedo, session }: Batch): void {
  if (isRedo && item.status === 'ready') keepVersion(item)
  const isLost = item.isLost && JSON.stringify(order) === JSON.stringify(item.order)
  Object.assign(item, {
    key: isLost ? item.key : crypto.randomUUID(),
    order,
    session,
    isLost,
    src: undefined,
    job_id: undefined,
    receipt: undefined,
    artifact_id: undefined,
    error: undefined,
    previewAttempts: 0,
  } satisfies Partial<Item>)
}

/** Orders the pictures of the pending plan, one at a time, each with its own idempotency key. */
export function createSubmission(page: Page, copyLayers: CopyLayers, queryJobs: () => Promise<void>) {
  const { api, render } = page

  /** Everything that can fail before the first order. Null if there is nothing to order any more. */
  async function begin(scope: PlanScope, work: string, isRedo: boolean): Promise<Result | null> {
    const plan = scope.pendingPlan
    render()
    await page.warmFonts()
    if (!plan || scope.pendingPlan !== plan) return null
    if (key() !== work) throw new Error(notOrdered)
    if (!isRedo && scope.planDirty) throw new Error(inputsChanged)
    return isRedo ? (current() ?? null) : newResult(plan, copyLayers)
  }

  function giveUp(scope: PlanScope, work: string, error: unknown): void {
    scope.error = messageOf(error)
    if (key() === work) {
      state.step = current() ? 2 : 1
      render()
    }
    tellFailure(page, work, scope.error)
  }

  /**
   * After an order with unknown outcome, the remaining ones aren't sent. They count as failed and can be retried,
   * except in a remake, which has no retry button: there, the next poll sends them.
   */
  function postponeRest(batch: Batch): void {
    for (const [index, item] of batch.result.items.entries()) {
      if (item.status !== 'pending') continue
      if (batch.work === 'remake') prepareOrder(item, orderOf(item, index, batch), batch)
      else item.status = 'failed'
    }
  }

  async function orderAll(items: readonly Item[], batch: Batch): Promise<void> {
    const { result, work } = batch
    for (const item of items) {
      const index = result.items.indexOf(item)
      // The user has restored an earlier version, which has replaced this item.
      if (index < 0) continue
      prepareOrder(item, orderOf(item, index, batch), batch)
      await sendOrder(api, item)
      const isClear = item.status !== 'unknown'
      if (!isClear) postponeRest(batch)
      if (key() === work) render()
      if (!isClear) return
    }
  }

  return async function runPlan(): Promise<void> {
    const scope = planState()
    if (!scope.pendingPlan || scope.confirming) return
    const isRedo = scope.regenerateIndex !== undefined
    if (!isRedo && scope.planDirty) {
      scope.error = inputsChanged
      state.step = 1
      return render()
    }

    const work = key()
    const { session } = state
    scope.confirming = true
    const result = await begin(scope, work, isRedo).catch(error => {
      scope.confirming = false
      giveUp(scope, work, error)
    })
    if (!result) {
      scope.confirming = false
      return
    }

    page.closeDrawer()
    const indexes = scope.retryIndexes ?? [scope.regenerateIndex]
    const items = isRedo ? result.items.filter((_, index) => indexes.includes(index)) : result.items
    scope.retryIndexes = undefined
    scope.regenerateIndex = undefined
    if (!isRedo) delete state.selected[work]
    const [former, form] = [current(), draft()]
    state.results[work] = result
    state.step = 2
    result.status = 'running'
    render()
    await orderAll([...items], { result, work, scope, isRedo, session })
    scope.revisionPrompt = undefined
    scope.confirming = false
    if (!isRedo && former?.items.some(hasPicture) && result.items.every(isRefusedOrder)) {
      // The earlier posters stay, and the plan waits for another press.
      state.results[work] = former
      scope.freshPlan = result.plan
      scope.error = result.items[0]?.error ?? ''
      tellFailure(page, work, scope.error)
    } else if (!isRedo) takeCaption(result.plan, form, scope)
    if (key() === work) await queryJobs()
  }
}

/** Orders new posters, the selected one again, or the failed ones. */
export function createGenerate(page: Page, preparePlan: () => Promise<void>, runPlan: () => Promise<void>) {
  const isUnfinished = ({ status, receipt }: Item) =>
    ['unknown', 'running', 'submitting', 'loading'].includes(status) ||
    (receipt?.status === 'succeeded' && status !== 'ready')

  return async function generate(single = false, failedOnly = false): Promise<void> {
    const scope = planState()
    if (scope.preparing || scope.confirming) return
    if (!failedOnly) scope.retryIndexes = undefined
    if (!single && !failedOnly) return preparePlan()
    const [result, work] = [current(), key()]
    if (!result) return
    // An untraceable poster isn't ordered again, but it mustn't block the failed ones forever.
    if (result.items.some(item => isUnfinished(item) && !(failedOnly && isUntraceable(item))))
      return page.toast(tasksRunning)
    scope.pendingPlan = result.plan
    scope.regenerateIndex = selectedIndex()
    try {
      await runPlan()
    } catch (error) {
      page.toast(messageOf(error))
    } finally {
      if (key() === work) page.render()
    }
  }
}
