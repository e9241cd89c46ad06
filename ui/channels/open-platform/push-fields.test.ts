/*
 * Checks that a stored selection survives a changed catalogue, and that what is shown can be
 * stored again without members foreign to a webhook.
 */
import { expect, test } from 'vitest'
import { chosenPushFields, shownPushFields } from './push-fields.ts'

const field = (key: string, more = {}) => ({ key, display_name: key, is_custom: false, ...more })

test('the fields of a push keep their order while the catalogue changes: the old leave, the new stand last and are off', () => {
  // The zeros are overwritten: chosenPushFields numbers the items 0, 1 and 2 by their position.
  const stored = chosenPushFields([
    { ...field('tel'), enabled: true, order: 0 },
    { ...field('gone'), enabled: true, order: 0 },
    { ...field('name'), enabled: false, order: 0 },
  ])
  // One field has an extra member, one a new name, one is new, and 'gone' is missing.
  const catalog = [field('name', { secret: 1 }), field('tel', { display_name: '电话' }), field('new')]
  const shown = shownPushFields(stored, catalog)
  expect(shown.map(({ key, enabled }) => [key, enabled])).toEqual([
    ['tel', true],
    ['name', false],
    ['new', false],
  ])
  expect(shown[0]?.display_name).toBe('电话')
  // Other members of the catalogue would be refused when the webhook is saved.
  expect(chosenPushFields(shown).items?.[1]).toEqual({ ...field('name'), enabled: false, order: 1 })
})
