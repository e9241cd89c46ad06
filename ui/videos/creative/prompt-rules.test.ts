/*
 * Walks one form through typing, going stale, confirming, replacing and undoing a prompt, applying
 * each returned change as the page would.
 */
import { expect, test } from 'vitest'
import { type CreationForm, creationFormDefaults } from '#ui/creation/model/form/form.ts'
import { confirmedPrompt, isStalePrompt, promptFromIdea, typedPrompt, undonePrompt } from './prompt-rules.ts'

test('a prompt stays current until a wish changes, and comes back when it was replaced', () => {
  let form: CreationForm = { ...creationFormDefaults(), intent: '清晨的面包店' }
  const change = (fields: Partial<CreationForm>) => {
    form = { ...form, ...fields }
  }
  change(typedPrompt(form, '热气从可颂上升起'))
  expect(isStalePrompt(form)).toBe(false)
  // The style is part of the fingerprint, so changing it makes the prompt stale although its text
  // is the same.
  change({ style: '电影质感' })
  expect(isStalePrompt(form)).toBe(true)
  change(confirmedPrompt(form))
  expect([isStalePrompt(form), form.prompt]).toEqual([false, '热气从可颂上升起'])
  change(promptFromIdea(form))
  expect(form.prompt).toBe('清晨的面包店')
  change(undonePrompt(form))
  expect(form.prompt).toBe('热气从可颂上升起')
  // The first undo stored the replaced text, so this one brings the idea back, marked as current.
  change(undonePrompt(form))
  expect([form.prompt, isStalePrompt(form)]).toEqual(['清晨的面包店', false])
})
