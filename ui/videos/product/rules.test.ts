/*
 * Checks the rules that turn a choice of person, pictures or model into changes of the form. The
 * choosing rules return only the fields they touch, so the first two tests spread each result over
 * the form before the next step.
 */
import { expect, test } from 'vitest'
import { directorFingerprint } from '#ui/creation/model/form/director.ts'
import { formWith, modelWith, picture } from '#ui/creation/model/form/fixture.ts'
import { commerceBriefDefaults } from '#ui/creation/model/form/form.ts'
import { addSubjects, chooseModel, choosePerson, choosePhoto, choosePreset, remainingReferenceSlots } from './rules.ts'

const products = (count: number) => Array.from({ length: count }, (_, index) => picture(`p${index}`, 'product'))

test('a chosen person takes the place of a picture, one described in words doesn’t', () => {
  const form = formWith({ refs: products(8), commerce: commerceBriefDefaults() })
  const preset = { ...form, ...choosePreset(form, 'platform_1') }
  const described = {
    ...preset,
    ...choosePerson(preset, { ethnicity: '', gender: '女', age: '', avatarDescription: '' }),
  }
  const photo = { ...form, refs: [...products(8), picture('me', 'person')] }
  // With the default limit of 9, 8 products leave 1. A preset fills that place although refs holds
  // no picture for it, and a description in words takes none.
  expect([form, preset, described, photo].map(each => remainingReferenceSlots(each))).toEqual([1, 0, 1, 0])
  expect([form, photo].map(each => remainingReferenceSlots(each, 8, true))).toEqual([0, 0])
})

test('a look at a described person leaves the paid script, also if pictures were added after the photo', () => {
  const me = picture('me', 'person')
  const form = formWith({ refs: products(1), commerce: commerceBriefDefaults() })
  const chosen = { ...form, ...choosePhoto(form, me) }
  const planned = { ...chosen, ...addSubjects(chosen, [picture('p1', 'product'), picture('p2', 'product')]) }
  const looked = {
    ...planned,
    ...choosePerson(planned, { ethnicity: '', gender: '女', age: '', avatarDescription: '' }),
  }
  // The pictures stood as p0, p1, p2, me, and choosePhoto puts me last again. The gender from the
  // description stays in commerce, so the fingerprint has to match in spite of it.
  const back = { ...looked, ...choosePhoto(looked, me) }
  expect(directorFingerprint('product_oral', back)).toBe(directorFingerprint('product_oral', planned))
})

test.each([
  [12, [10, 12], 12],
  [12, [10, 15], 15],
  [12, [10], 10],
])('from %i seconds, a model with %j goes on with %i', (duration, durations, chosen) => {
  // 15 seconds is tried when the present duration is not offered, and the model's first choice
  // comes after that.
  const form = formWith({ duration, resolution: '1080P' })
  expect(chooseModel(form, modelWith({ durations, resolutions: ['480P'] }))).toMatchObject({
    duration: chosen,
    resolution: '480P',
  })
})
