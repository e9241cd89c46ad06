import { messageOf, statusOf } from '#common/failure.ts'
import type { PosterBrief, PosterPlan } from '#common/posters/orders.ts'
import { pause } from '#common/waiting.ts'
import { isRefused } from '../host.ts'
import type { PlanScope } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { current, key, planState, state } from '../state/state.ts'
import { ownWorkOn } from '../state/unsaved.ts'
import { briefBody, validate } from './brief.ts'
import { mayClear } from './clearing.ts'
import { inputsChanged, interrupted, notOrdered, type Page, stillRunning, tellFailure } from './page.ts'

const notPrepared = '生成准备失败，请重试。'

/** One planning request, with the state of the form at that moment. */
type Attempt = {
  scope: PlanScope
  work: string
  version: number | undefined
  /** The session in which the user has pressed the button. */
  session: number
  /** The idempotency key of the planning request. */
  planKey: string
  /** The number of lookups for which the cloud didn't know the key. */
  missed: number
  /** What the user has made on his earlier posters and agrees to lose with them. */
  given: readonly string[]
}

const hasLocalPictures = ({ brief }: PosterBrief) => /"local-[0-9a-f]{32}"/.test(JSON.stringify(brief.materials))
const hasChanged = ({ scope, version }: Attempt) => scope.inputVersion !== version
/** The user still waits here, and has not worked on with his earlier posters, which the new ones replace. */
const isAwaited = ({ work, given }: Attempt) =>
  key() === work && ownWorkOn([current()]).every(part => given.includes(part))
/** The user has started a new creation since, which has a new plan scope. */
const isAbandoned = ({ scope, work }: Attempt) => state.scenePlans[work] !== scope

/** Accepts the plan for the next order; throws if it is outdated or incomplete. */
function accept(plan: PosterPlan, attempt: Attempt): void {
  const { scope } = attempt
  if (hasChanged(attempt)) {
    scope.planDirty = true
    throw new Error(inputsChanged)
  }
  if (!plan.plan?.items?.length || plan.plan.questions?.some(({ required }) => required)) throw new Error(notPrepared)
  scope.freshPlan = plan
  scope.planDirty = false
}

/** Has the form planned, then orders the plan's pictures. */
export function createPlanning(page: Page, runPlan: () => Promise<void>) {
  const { api, render, toast } = page

  async function uploadPictures(body: PosterBrief, attempt: Attempt): Promise<PosterBrief> {
    const { scope, work } = attempt
    if (!hasLocalPictures(body)) return body
    scope.preparationStage = '正在上传素材'
    render()
    const resolved = await api({ action: 'resolve_local', body })
    if (hasChanged(attempt)) throw new Error(inputsChanged)
    if (key() !== work) throw new Error(notOrdered)
    scope.preparationStage = undefined
    render()
    return { ...body, ...resolved }
  }

  /** Looks up a planning request whose answer was lost. Resolves to its plan, or null if the outcome is unknown. */
  async function findPlan(attempt: Attempt): Promise<PosterPlan | null> {
    const found = await api({ action: 'plan_status', key: attempt.planKey }).catch(error => {
      // The request may only be delayed, so it counts as lost at the second 404.
      if (statusOf(error) === 404 && ++attempt.missed > 1) return { status: 'failed', result: null }
      return null
    })
    // A poster is being ordered again from the present plan, which must not be replaced now.
    if (attempt.scope.confirming) return null
    if (found?.status === 'failed' || found?.status === 'cancelled') throw new Error(notPrepared)
    return found?.status === 'succeeded' ? (found.result ?? null) : null
  }

  /** Stores the outcome of a lookup. Resolves to true if there is a plan to order. */
  async function storeOutcome(attempt: Attempt, find: () => Promise<PosterPlan | null>): Promise<boolean> {
    const { scope } = attempt
    try {
      const plan = await find()
      if (plan) accept(plan, attempt)
      scope.planUnknown = !plan
      scope.error = plan ? '' : stillRunning
      return plan !== null
    } catch (error) {
      scope.planUnknown = false
      scope.error = messageOf(error)
      return false
    }
  }

  /** Orders the plan, unless the session was interrupted after the press: then the plan waits for another one. */
  async function order(scope: PlanScope, session: number): Promise<void> {
    if (session !== state.session) {
      scope.error = interrupted
      state.step = 1
      render()
      return tellFailure(page, key(), interrupted)
    }
    scope.pendingPlan = scope.freshPlan
    scope.freshPlan = undefined
    await runPlan()
  }

  /** Polls for the plan; orders it only if the user is still waiting at the form, which else says why not. */
  async function follow(attempt: Attempt): Promise<void> {
    const { scope, work } = attempt
    while (scope.planUnknown) {
      await pause(limits.pollMs)
      if (isAbandoned(attempt)) return
      const isPlanned = await storeOutcome(attempt, () => findPlan(attempt))
      if (isAbandoned(attempt)) return
      // Who looks at his earlier posters by now keeps them.
      const isUsable = isPlanned && isAwaited(attempt) && state.step === 1
      if (isPlanned && !isUsable) scope.error = notOrdered
      if (key() === work) render()
      if (isUsable) await order(scope, attempt.session)
      else if (scope.error && !scope.planUnknown) tellFailure(page, work, scope.error)
    }
  }

  return async function preparePlan(): Promise<void> {
    const scope = planState()
    if (scope.preparing || scope.confirming) return
    scope.regenerateIndex = undefined
    if (state.serviceError) return toast(state.serviceError)
    if (scope.planUnknown) return toast(stillRunning)
    scope.error = validate(page.unreadDate())
    if (scope.error) {
      render()
      return page.showAlert()
    }
    if (!(await mayClear(page, [current()]))) return

    const { session } = state
    if (scope.freshPlan && !scope.planDirty) return order(scope, session)

    const work = key()
    const planKey = crypto.randomUUID()
    const attempt: Attempt = {
      scope,
      work,
      version: scope.inputVersion,
      session,
      planKey,
      missed: 0,
      given: ownWorkOn([current()]),
    }
    const brief = briefBody()
    scope.preparing = true
    state.step = 2
    render()
    const isPlanned = await storeOutcome(attempt, async () => {
      const body = await uploadPictures(brief, attempt)
      return api({ action: 'prepare', body, key: planKey }).catch(error => {
        if (isRefused(error)) throw error
        return findPlan(attempt)
      })
    })
    const isUsable = isPlanned && isAwaited(attempt)
    if (isPlanned && !isUsable) scope.error = notOrdered
    scope.preparing = false
    scope.preparationStage = undefined
    // Who is already working on his earlier posters isn't taken away from them.
    if (key() === work && !isUsable && state.step === 2) state.step = 1
    render()
    if (isUsable) return order(scope, session)
    if (scope.planUnknown) void follow(attempt)
    else tellFailure(page, work, scope.error)
  }
}
