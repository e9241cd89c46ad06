import { messageOf } from '#common/failure.ts'
import type { PosterBrief } from '#common/posters/brief.ts'
import { briefBody } from '../brief/brief.ts'
import { validate } from '../brief/validate.ts'
import { isRefused } from '../frame/request.ts'
import { draft, key, planState, state } from '../state/state.ts'
import { inputsChanged, type Page, stillRunning } from './page.ts'

const hasLocalPictures = ({ brief }: PosterBrief) => /"local-[0-9a-f]{32}"/.test(JSON.stringify(brief.materials))

/** Turns the form into a plan and orders its pictures. */
export function createPlanning(page: Page, runPlan: () => Promise<void>) {
  const { api, render, toast } = page

  return async function preparePlan(): Promise<void> {
    const scope = planState()
    if (scope.preparing || scope.confirming) return
    scope.regenerateIndex = undefined
    if (state.serviceError) return toast(state.serviceError)
    if (scope.planUnknown) return toast(stillRunning)
    scope.error = validate()
    if (scope.error) {
      render()
      return page.showAlert()
    }

    const [values, work, version] = [draft(), key(), scope.inputVersion]
    const hasChanged = () => scope.inputVersion !== version
    let body = briefBody()
    let wasSent = false
    let isUsable = false
    scope.preparing = true
    state.step = 2
    render()
    try {
      if (hasLocalPictures(body)) {
        scope.preparationStage = '正在上传素材'
        render()
        const resolved = await api({ action: 'resolve_local', body })
        if (hasChanged() || key() !== work) throw new Error(inputsChanged)
        body = { ...body, ...resolved }
        scope.preparationStage = undefined
        render()
      }
      wasSent = true
      const plan = await api({ action: 'prepare', body, key: crypto.randomUUID() })
      wasSent = false
      if (hasChanged()) {
        scope.planDirty = true
        throw new Error(inputsChanged)
      }
      if (!plan.plan?.items?.length || plan.plan.questions?.some(({ required }) => required))
        throw new Error('生成准备失败，请重试。')
      scope.pendingPlan = plan
      scope.planDirty = false
      if (plan.plan.moments_copy) values.copy = plan.plan.moments_copy
      isUsable = key() === work
    } catch (error) {
      scope.planUnknown = wasSent && !isRefused(error)
      scope.error = scope.planUnknown ? stillRunning : messageOf(error)
    } finally {
      scope.preparing = false
      scope.preparationStage = undefined
      if (key() === work && !isUsable) state.step = 1
      render()
    }
    if (isUsable) await runPlan()
  }
}
