import { exactly } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import { type ConsoleRows, change, id, named, paging, parameters, version } from './forms.ts'

/** Allowed requests that the program doesn't send at present. They have no types for callers. */
export const uncalled = {
  'GET /channels/<id>/revocations/<key>': bare,
  'GET /exports/customers': bare,
  'GET /summary': bare,
  'GET /tasks': parameters({ conversation_id: id, limit: paging.limit }),
  'PUT /team/groups/<id>': change(exactly({ name: named(50), expected_version: version })),
  'DELETE /roles/<id>?version=<version-number>': bare,
} as const satisfies ConsoleRows
