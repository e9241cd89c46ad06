import { stopPolling } from '../protocol/index.ts'
import { sceneDefaults } from '../state/scenes.ts'
import { resetProductDrafts, state } from '../state/state.ts'
import { closeDrawer, render, toast } from '../view/index.ts'

/** Clears the scene that is shown, with all that was made in it. The other scenes keep theirs. */
export function newCreation(): void {
  const scene = state.route
  const belongs = (name: string) => name === scene || name.startsWith(`${scene}-`)
  // The work of every product mode goes, so none of them may be about to order something.
  const plans = Object.entries(state.scenePlans).filter(([name]) => belongs(name))
  if (plans.some(([, { preparing, confirming }]) => preparing || confirming)) {
    toast('本次提交正在处理，请稍后开始新创作。')
    return
  }
  state.drafts[scene] = sceneDefaults(scene)
  state.assets = {}
  if (scene === 'product') resetProductDrafts()
  for (const kept of [state.results, state.scenePlans, state.selected, state.downloadModes])
    for (const name of Object.keys(kept)) if (belongs(name)) delete kept[name]
  state.step = 1
  stopPolling()
  closeDrawer()
  render()
}
