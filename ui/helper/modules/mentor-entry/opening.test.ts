/*
 * Tests the switching between helper and mentor against a simulated page. `start` keeps
 * conversations, drafts and the current view in plain variables, which the tests change directly
 * to play the user or the server. Openings are recorded in `opened`, so the order of its entries
 * shows which conversation was picked for each request.
 */
import { expect, test } from 'vitest'
import { MENTOR_PRESET } from '#common/agent/names.ts'
import type { OpenRequest, PageServices, SessionsState } from '../../chat/contract.ts'
import { createOpening } from './opening.ts'

/**
 * Ids of 32 digits, because `open` ignores a mentor request whose id fails `isId`.
 */
const [one, two] = ['1', '2'].map(digit => digit.repeat(32)) as [string, string]

/** A page with a conversation of the helper and two of the mentor. */
function start(shown: string) {
  const kinds: Record<string, string> = { helper: 'standard', [one]: MENTOR_PRESET, [two]: MENTOR_PRESET }
  const opened: string[] = []
  const drafts: Record<string, string> = {}
  const removed: string[] = []
  const answering: string[] = []
  let view = shown
  // Built anew on each call, so changes to `kinds`, `removed` and `view` show up in the next
  // snapshot.
  const list = (): SessionsState => ({
    phase: 'ready',
    byId: Object.fromEntries(
      Object.entries(kinds).map(([id, agentPreset]) => [
        id,
        {
          projectionValues: { agentPreset, title: '' },
          retainedBy: { mainView: id === view ? 1 : 0 },
          running: answering.includes(id),
          blank: false,
          archived: removed.includes(id),
          listed: !removed.includes(id),
          updatedAt: id === one ? 2 : 1,
        },
      ]),
    ),
  })
  // Reports the change at once, as the page's list would; this is what lets a waiting question be
  // delivered after the opening.
  const show = (id: string) => {
    opened.push(id)
    view = id
    opening.changed()
  }
  const opening = createOpening({
    sessions: { list: { getSnapshot: list, subscribe: () => () => {} }, binding: sessionId => ({ sessionId }) },
    workspaces: {
      list: {
        getSnapshot: () => ({ phase: 'ready', items: [{ workspaceId: 'default', name: '' }] }),
        subscribe: () => () => {},
      },
    },
    uiWorkspace: { openSession: show, openWorkspace: show } as PageServices['uiWorkspace'],
    layout: { beginNavigation() {} },
    conversation: {
      input: {
        requestDraftInitialization({ sessionId }, { prompt, clearPreviousDraft }) {
          // An empty draft counts as none, so clearing it makes the composer accept a question
          // again.
          if (drafts[sessionId] && !clearPreviousDraft) return 'preserved'
          drafts[sessionId] = prompt
          return 'applied'
        },
      },
    },
  })
  // Plays the page restoring its last conversation; this isn't recorded in `opened`.
  const restore = async (id: string) => {
    view = id
    opening.changed()
    await Promise.resolve()
  }
  const openIn = async (mode: OpenRequest['mode'], more: Partial<OpenRequest> = {}) => {
    // A fresh id by default, since a prompt whose delivery id has come before is not inserted
    // again.
    opening.open({ mode, deliveryId: crypto.randomUUID(), ...more })
    // The conversation is opened in a microtask, which has to run before the test looks at
    // `opened`.
    await Promise.resolve()
  }
  return { opening, opened, drafts, kinds, removed, answering, openIn, restore }
}

test('helper and mentor each come back with the conversation that was open last', async () => {
  const { opened, openIn, opening } = start('helper')
  await openIn('mentor', { sessionId: one })
  await openIn('mentor', { sessionId: two })
  expect(opening.presetOfNew()).toBe(MENTOR_PRESET)
  await openIn('mentor', { sessionId: two, forceSession: true })
  await openIn('helper')
  await openIn('mentor', { sessionId: one })
  // The second entry is `one` although `two` was asked for: the conversation last open wins,
  // unless `forceSession` is set. In the same way the last request, for `one`, leads back to
  // `two`.
  expect(opened).toEqual([one, one, two, 'helper', two])
  expect(opening.presetOfNew()).toBe(MENTOR_PRESET)
})

// The mentor is asked for `two` here. After a start with the helper, `one` opens instead, as the
// mentor's most recently updated conversation (2 against 1). 'default' is the workspace, opened
// for a new conversation because no helper conversation is known.
test.each<[restored: string, mode: OpenRequest['mode'], shown: string]>([
  [one, 'helper', 'default'],
  ['helper', 'helper', 'helper'],
  [one, 'mentor', one],
  ['helper', 'mentor', one],
])('after a start with the conversation %s, the %s opens %s', async (restored, mode, shown) => {
  const { opened, openIn, restore } = start('')
  await openIn(mode, mode === 'mentor' ? { sessionId: two } : {})
  // While no conversation is in view, the request is kept and not carried out.
  expect(opened).toEqual([])
  await restore(restored)
  expect(opened).toEqual([shown])
})

test('a conversation that was removed, or belongs to the other one now, is not the last any more', async () => {
  const { opened, openIn, kinds, removed } = start('helper')
  await openIn('mentor', { sessionId: one })
  removed.push('helper')
  await openIn('helper')
  kinds[one] = 'standard'
  await openIn('mentor', { sessionId: two })
  // The archived helper conversation gives way to a new one in 'default'. `one` now counts as the
  // helper's, which leaves `two` as the mentor's newest.
  expect(opened).toEqual([one, 'default', two])
})

test('a question is delivered once, and never over a draft of the user’s own', async () => {
  const { drafts, openIn, opening, answering } = start('helper')
  drafts[one] = '我写的'
  const question = { sessionId: one, prompt: '怎么拍？', deliveryId: 'first' }
  await openIn('mentor', question)
  expect([drafts[one], opening.store.read().offer?.text]).toEqual(['我写的', '怎么拍？'])
  // The draft is sent: the second click of a double click must find nothing to send.
  drafts[one] = ''
  answering.push(one)
  opening.changed()
  expect([drafts[one], opening.store.read().offer?.text]).toEqual(['', '怎么拍？'])
  opening.replaceDraft()
  expect([drafts[one], opening.store.read().offer]).toEqual(['怎么拍？', null])
  drafts[one] = ''
  // The repeated delivery id still leads to the conversation, but its question is not inserted a
  // second time.
  await openIn('mentor', question)
  expect(drafts[one]).toBe('')
})
