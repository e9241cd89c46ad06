/*
 * Runs a view against a fake system window whose methods only record their names, and has its
 * owner hide it in the middle of answering whether it has the keyboard.
 */
import { expect, test, vi } from 'vitest'
import type { SystemWindow } from '../browser/x11.ts'
import type { PageHandle } from '../pages/page.ts'
import { openView } from './view.ts'

test('a view that is hidden while it gets the keyboard never takes it afterwards', async () => {
  const calls: string[] = []
  const call = (name: string) => async () => void calls.push(name)
  const [moveInto, place, show, hide] = ['moveInto', 'place', 'show', 'hide'].map(call)
  const own = { moveInto, place, show, hide, takeKeyboard: call('takeKeyboard') } as unknown as SystemWindow
  const handle = { page: { closed: false }, session: { on() {} }, system: own, destroy() {} }
  const { view, attach } = openView(handle as unknown as PageHandle)
  const owner = {
    async hasKeyboard() {
      view.show(false)
      return true
    },
  } as SystemWindow
  attach({ page: view.page, system: owner, scale: () => 1, onScreen: async area => area })
  view.takeKeyboard()
  await vi.waitFor(() => expect(calls.at(-1)).toBe('hide'))
  // The keyboard may be taken just before the hiding, but nothing may come after `hide`, or a
  // hidden view would hold the keyboard.
  expect(calls.slice(-2)).toEqual(['takeKeyboard', 'hide'])
})
