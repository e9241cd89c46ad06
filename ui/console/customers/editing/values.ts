import type { Customer, CustomerFieldDefinition } from '#common/console/customers.ts'

/** Reads and changes the values of a customer's fields. */

export type FieldValue = string | string[]

/** The cloud sends this in place of a value that the user may not see. */
const HIDDEN = '***'
/** Fields that can have several values: phone numbers and accounts. */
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

/** A list counts as hidden only as a whole: one that holds a number beside "***" can still be read and put right. */
const isHidden = (value: FieldValue) => value.length > 0 && listOf(value).every(item => item === HIDDEN)

export const visibleTo = (customer: Customer, definitions: readonly CustomerFieldDefinition[]) =>
  definitions.filter(definition => !isHidden(fieldValue(customer, keyOf(definition))))

/** Fields with a value are shown; the others are listed behind "添加更多信息". */
export const filledIn = (customer: Customer, definition: CustomerFieldDefinition): boolean =>
  hasValue(fieldValue(customer, keyOf(definition)))

/**
 * The field's new value after one of its rows was edited; null if nothing has changed. `was` is the value when the
 * editing began: what a colleague or the customer has added meanwhile is kept.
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

/** Applies the same choice to the newest record; null if it is there already. */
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

/** Toggles all tags of a category: removes them if the customer has every one, otherwise adds the missing ones. */
export const toggledGroup = (ids: Ids, group: Ids): string[] =>
  group.every(id => ids.includes(id))
    ? ids.filter(id => !group.includes(id))
    : [...ids, ...group.filter(id => !ids.includes(id))]

/**
 * Applies the same change of tags to the newest record, keeping a colleague's changes; null if nothing is left to do.
 */
export function changedAgain(before: Ids, after: Ids, now: Ids): string[] | null {
  const added = after.filter(id => !before.includes(id) && !now.includes(id))
  const kept = now.filter(id => after.includes(id) || !before.includes(id))
  return added.length === 0 && kept.length === now.length ? null : [...kept, ...added]
}
