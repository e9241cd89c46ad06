import type { PosterPlace } from '#common/posters/frame.ts'
import { pageName } from '../state/scenes.ts'
import { state } from '../state/state.ts'
import { tellHost } from './request.ts'

/** What the host's address says, as far as the page knows. */
let told: PosterPlace | null = null

export function hostIsAt(place: PosterPlace): void {
  told = place
}

/**
 * Lets the host's address follow the page. It is told of moves only: repeating where the page stands could undo a move that
 * the user has just begun in the side navigation.
 */
export function tellPosition(): void {
  const place = { scene: state.route, step: pageName(state.step) }
  if (told?.scene === place.scene && told.step === place.step) return
  tellHost({ type: 'position', args: place, from: told })
  told = place
}
