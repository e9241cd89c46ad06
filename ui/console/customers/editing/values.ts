import type { Customer, CustomerFieldDefinition } from '#common/console/customers.ts'

/** How the fields of a name card are read and changed. */

export type FieldValue = string | string[]

/** Written there for whoever may not see the field. */
const HIDDEN = '***'
/** A customer may have several phone numbers and accounts. */
const contacts: Record<string, 'phone' | 'wechat'> = { tel: 'phone', weixin: 'wechat' }

export const isContact = (key: string): boolean => key in contacts
export const keyOf = ({ data }: CustomerFieldDefinition): string => data.key ?? ''
export const isChoice = ({ data }: CustomerFieldDefinition): boolean => data.type === '单选' || data.type === '多选'

export function fieldValue({ data }: Customer, key: string): FieldValue {
  const stored: unknown = data.fields?.[key]
  if (Array.isArray(stored)) return stored.map(String)
  if (stored !== undefined && stored !== null) return String(stored)
  const contact = contacts[key]
  if (!contact) return ''
  return data[contact] ? [data[contact]] : []
}

export const listOf = (value: FieldValue): string[] => (Array.isArray(value) ? value : value ? [value] : [])
export const wordsOf = (value: FieldValue): string => listOf(value).join('、')

const hasValue = (value: FieldValue) => (Array.isArray(value) ? value.some(item => item.trim()) : value !== '')

export const visibleTo = (customer: Customer, definitions: readonly CustomerFieldDefinition[]) =>
  definitions.filter(definition => fieldValue(customer, keyOf(definition)) !== HIDDEN)

/** Those that stand there by themselves: the others wait behind "添加更多信息". */
export const filledIn = (customer: Customer, definition: CustomerFieldDefinition): boolean =>
  hasValue(fieldValue(customer, keyOf(definition)))

/**
 * The whole value after one row was typed; null when nothing has changed. `was` is the value that the typing began with:
 * what a colleague, or the customer in a message, has put there meanwhile stays.
 */
export function typedValue(
  customer: Customer,
  key: string,
  row: number,
  text: string,
  was = fieldValue(customer, key),
): FieldValue | null {
  const value = fieldValue(customer, key)
  if (!isContact(key)) return [was, value].map(wordsOf).includes(text) ? null : text
  const before = listOf(value)
  const old = listOf(was)[row]
  if (text === old) return null
  const place = old === undefined ? -1 : before[row] === old ? row : before.indexOf(old)
  const after = place < 0 ? [...before.filter(item => item !== text), text] : before.with(place, text)
  const kept = after.filter(item => item.trim())
  return JSON.stringify(kept) === JSON.stringify(before) ? null : kept
}

export function chosenValue(customer: Customer, definition: CustomerFieldDefinition, option: string): FieldValue {
  if (definition.data.type === '单选') return option
  const value = fieldValue(customer, keyOf(definition))
  const chosen = Array.isArray(value) ? value : []
  return chosen.includes(option) ? chosen.filter(each => each !== option) : [...chosen, option]
}

/** The same choice of an option by now; null where the customer has it already. */
export function chosenAgain(
  before: Customer,
  definition: CustomerFieldDefinition,
  option: string,
  now: Customer,
): FieldValue | null {
  const isOn = (customer: Customer) => {
    const value = fieldValue(customer, keyOf(definition))
    return Array.isArray(value) ? value.includes(option) : definition.data.type === '单选' && value === option
  }
  const wanted = definition.data.type === '单选' || !isOn(before)
  return isOn(now) === wanted ? null : chosenValue(now, definition, option)
}

type Ids = readonly string[]

export const toggledTag = (ids: Ids, id: string): string[] =>
  ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id]

/** All of a category at once: away when the customer has every one of them, otherwise those that are missing. */
export const toggledGroup = (ids: Ids, group: Ids): string[] =>
  group.every(id => ids.includes(id))
    ? ids.filter(id => !group.includes(id))
    : [...ids, ...group.filter(id => !ids.includes(id))]

/** The same change of tags by now: what a colleague has put on or taken off meanwhile stays. Null where nothing is left. */
export function changedAgain(before: Ids, after: Ids, now: Ids): string[] | null {
  const added = after.filter(id => !before.includes(id) && !now.includes(id))
  const kept = now.filter(id => after.includes(id) || !before.includes(id))
  return added.length === 0 && kept.length === now.length ? null : [...kept, ...added]
}
