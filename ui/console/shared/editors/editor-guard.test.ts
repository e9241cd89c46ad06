/*
 * Checks that the stack of open editors combines the flags of its entries and saves from the
 * newest down, stopping at the first refusal.
 */
import { expect, test, vi } from 'vitest'
import { createOpenEditors } from './editor-guard.tsx'

const editor = (saves = true) => ({ dirty: true, save: vi.fn(async () => saves), discard: vi.fn() })

test('a form stays guarded when the editor on top of it is gone', async () => {
  const editors = createOpenEditors()
  const form = editor()
  editors.register(form)
  const leave = editors.register({ ...editor(), locked: true })
  expect(editors.flags.read()).toEqual({ dirty: true, locked: true })
  // The lock goes with the upper entry, while `dirty` now comes from the form alone.
  leave()
  expect(editors.flags.read()).toEqual({ dirty: true, locked: false })
  expect(await editors.save()).toBe(true)
  expect(form.save).toHaveBeenCalledOnce()
})

test('what can’t be saved keeps everything below it as it is', async () => {
  const editors = createOpenEditors()
  const form = editor()
  editors.register(form)
  editors.register(editor(false))
  expect(await editors.save()).toBe(false)
  // The refusing editor was registered last, so it is asked first and its false ends the loop.
  expect(form.save).not.toHaveBeenCalled()
})
