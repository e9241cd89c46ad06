/*
 * Rows that the console policy merges with those of its other subjects. Reads use `bare`; the two
 * POST requests use `change('none')`, so they take no body and need no idempotency key.
 */
import type { ConsoleAccess, ConsoleBootstrap, ConsoleEvents, Workspace } from '../../../console/access.ts'
import type { ConsoleMember } from '../../../console/conversations.ts'
import { trusted } from '../../answers/shapes.ts'
import { bare } from '../../request-rows.ts'
import { type ConsoleRows, change } from './forms.ts'

/**
 * Shared by both event rows, as the answer is the same with or without `after`. A position of 13
 * digits fits neither row.
 */
const events = { ...bare, answer: trusted<ConsoleEvents>() }

/** Access to the console, its enterprises and members, and its event stream. */
export const access = {
  'GET /capabilities': { ...bare, answer: trusted<ConsoleAccess>() },
  'GET /workspaces': { ...bare, answer: trusted<{ items: Workspace[] }>() },
  'POST /bootstrap': { ...change('none'), answer: trusted<ConsoleBootstrap>() },
  'POST /presence': change('none'),
  'GET /members': { ...bare, answer: trusted<{ items: ConsoleMember[] }>() },
  'GET /events': events,
  'GET /events?after=<[0-9]{1,12}>': events,
} as const satisfies ConsoleRows
