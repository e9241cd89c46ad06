import { expect, test } from 'vitest'
import { defaultMassAudience, type MassAudience } from '#common/channels/outreach.ts'
import { recipientsOf } from './rules.ts'

const audienceOf = (part: Partial<MassAudience>): MassAudience => ({ ...defaultMassAudience(), ...part })

test.each<[string, Partial<MassAudience>, number | null, string]>([
  ['chosen ones', { selection: 'specific', customer_ids: ['a', 'b', 'c'] }, null, '所选的 3 位顾客'],
  ['as many as were counted', { selection: 'specific', customer_ids: ['a', 'b', 'c'] }, 2, '所选的 2 位顾客'],
  ['conditions, with the chosen ones of the other tab', { customer_ids: ['a', 'b'] }, null, '所有符合条件的顾客'],
])('the question before sending says to whom: %s', (_, part, sendable_count, words) => {
  const estimate = sendable_count === null ? null : { estimated_count: 9, non_sendable_count: 7, sendable_count }
  expect(recipientsOf(audienceOf(part), estimate)).toBe(words)
})
