/*
 * Pins down how pictures are counted against a model's limits and how a new picture gets its role.
 */
import { expect, test } from 'vitest'
import type { ModelCapabilities } from '#common/creation/models.ts'
import { creationFormDefaults, type ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { brandImageRoles, pictureLimit, roleFor, usedPictures } from './rules.ts'

// The default form has no pictures, so the platform person alone makes the count 1 for seedance
// and 0 for kling_omni.
test('a person of the platform takes a place, and a video leaves room for fewer pictures', () => {
  const model = { adapter: 'seedance', imageLimit: 9, videoImageLimit: 4 } as ModelCapabilities
  const form = { ...creationFormDefaults(), platformPortraitId: 'platform_1' }
  expect([usedPictures(form, model), usedPictures(form, { ...model, adapter: 'kling_omni' })]).toEqual([1, 0])
  const video: ReferenceVideo = { id: 'v', name: 'v.mp4' }
  expect([pictureLimit({ video: null }, model), pictureLimit({ video }, model)]).toEqual([9, 4])
})

// The three cases are first wish allowed, second wish used instead, and no wish allowed, where the
// model's first role wins.
test('a picture of the library is for what it shows, unless the model has no such use', () => {
  expect(roleFor(['person', 'product'], brandImageRoles.ip, 'product')).toBe('person')
  expect(roleFor(['product', 'prop'], brandImageRoles.ip, 'prop')).toBe('prop')
  expect(roleFor(['product'], brandImageRoles.other, 'person')).toBe('product')
})
