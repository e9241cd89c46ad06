import type { PosterScene } from '#common/posters/places.ts'
import { key, state } from '../state/state.ts'

/**
 * Records that what would be planned for a scene has changed, so that no plan of the former inputs is ordered. `shared`:
 * the change concerns every mode of the product scene.
 */
export function markInputsChanged(scene: PosterScene = state.route, shared = false): void {
  const isConcerned = (name: string) =>
    scene !== 'product' ? name === scene : shared ? name.startsWith('product-') : name === key()
  for (const [name, scope] of Object.entries(state.scenePlans)) {
    if (!isConcerned(name)) continue
    scope.inputVersion = (scope.inputVersion ?? 0) + 1
    scope.planDirty = true
  }
}
