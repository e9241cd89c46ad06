import { hasOnly, isId } from '../../checks.ts'
import { consoleRoot } from '../../console/access.ts'
import type { RequestsOf } from '../contract.ts'
import { type RequestRule, rowFinder, rowsOf } from '../request-rows.ts'
import { access } from './private-customer/access.ts'
import { channels } from './private-customer/channels.ts'
import { customers } from './private-customer/customers.ts'
import { figures } from './private-customer/figures.ts'
import { inbox } from './private-customer/inbox.ts'
import { materials } from './private-customer/materials.ts'
import { outreach } from './private-customer/outreach.ts'
import { records } from './private-customer/records.ts'
import { staff } from './private-customer/staff.ts'
import { team } from './private-customer/team.ts'
import { uncalled } from './private-customer/uncalled.ts'
import { webhooks } from './private-customer/webhooks.ts'

const rows = {
  ...access,
  ...records,
  ...inbox,
  ...customers,
  ...figures,
  ...team,
  ...materials,
  ...staff,
  ...channels,
  ...outreach,
  ...webhooks,
}

/** The types of the console's requests. Their paths are relative to `consoleRoot`. */
export type ConsoleRequests = RequestsOf<typeof rows>

/** Created at the console's first request, to keep the program's start fast. */
let findRow: ReturnType<typeof rowFinder> | undefined

const readOnly = /^\/v1\/private-customer\/records\/(?:conversation|role|comment)(?:\/|$)/

/**
 * The row of a request that the customer-service console may send; undefined for all others. The console has no access
 * to other parts of the cloud.
 */
export function consoleRow(input: unknown): RequestRule | undefined {
  if (!hasOnly(input, ['method', 'path', 'body', 'idempotencyKey', 'workspaceId'])) return undefined
  const { method, path, workspaceId } = input
  if (typeof path !== 'string' || !path.startsWith(`${consoleRoot}/`) || /[#\\\0-\x20]/.test(path)) return undefined
  if (workspaceId !== undefined && !isId(workspaceId)) return undefined
  const [address = '', , more] = path.split('?')
  if (more !== undefined || (method !== 'GET' && readOnly.test(address))) return undefined
  findRow ??= rowFinder(
    rowsOf({
      rows: Object.fromEntries(
        Object.entries({ ...rows, ...uncalled }).map(([name, rule]) => [name.replace(' ', ` ${consoleRoot}`), rule]),
      ),
    }),
  )
  return findRow(input)
}

export const validRequest = (input: unknown): boolean => consoleRow(input) !== undefined
