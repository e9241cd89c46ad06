import { current, planState, state } from '../state/state.ts'
import type { Format } from './names.ts'

export type Choices = { scope: 'current' | 'all' | 'long'; format: Format }

/** The screens of a detail page can be saved as one picture as soon as none of them is missing. */
export function canBeLong(): boolean {
  const result = current()
  const isDetail =
    state.route === 'product'
      ? state.mode === 'detail'
      : state.route === 'remake' && result?.plan.brief?.mode === 'detail_remake'
  return isDetail && Boolean(result?.items.every(({ status }) => status === 'ready'))
}

/** What is to be saved, and as what. */
export function choices(): Choices {
  const { 'download-scope': scope, 'download-format': format } = planState()
  return {
    scope: scope === 'all' || (scope === 'long' && canBeLong()) ? scope : 'current',
    format: format === 'jpg' ? 'jpg' : 'png',
  }
}
