import { refusal } from '../../core/route.ts'
import type { Kind } from '../store/kinds.ts'
import { flowTrouble } from './trouble.ts'

/** Flows are checked and stored; nothing runs them here. */
export const flowKind: Kind = {
  byHand: true,
  check(_, data) {
    const trouble = flowTrouble(data)
    if (trouble) throw refusal(422, trouble)
  },
  keeps: ({ created_by: _, ...data }) => data,
  adds: (_, { owner }) => ({ created_by: owner }),
}
