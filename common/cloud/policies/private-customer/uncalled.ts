import { bare } from '../../allow-list/rows.ts'
import { type ConsoleRows, id, paging, parameters } from './forms.ts'

/** Requests that may be sent, although nothing in the program sends them today. The compiler offers none of them. */
export const uncalled = {
  'GET /channels/<id>/revocations/<key>': bare,
  'GET /tasks': parameters({ conversation_id: id, limit: paging.limit }),
} as const satisfies ConsoleRows
