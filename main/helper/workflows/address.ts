import type { PlainRecord } from '#common/checks.ts'
import { rowOf, type StepType } from '#common/workflow-steps/table.ts'
import { type FrozenRequest, rules } from './flow.ts'

/** Where a step's request goes, and what of its input isn't in the address. */
export function addressOf(
  type: StepType,
  input: PlainRecord,
): Pick<FrozenRequest, 'method' | 'route'> & { rest: PlainRecord } {
  const { request } = rowOf(type)
  const rest = { ...input }
  const route = request.slice(request.indexOf('/')).replace(/<(\w+)>/g, (_, field: string) => {
    delete rest[field]
    return rules.id(input[field])
  })
  return { method: request.startsWith('GET') ? 'GET' : 'POST', route, rest }
}
