/*
 * Checks which pages a set of permissions opens, and where users land when a page, section or help
 * target is closed to them.
 */
import { expect, test } from 'vitest'
import { allowedPlace, type ConsolePage, canOpenHelpTarget, pagesFor } from './places.ts'

test.each([
  [[], ['home', 'chat', 'intro']],
  [['comments_wx_video'], ['home', 'chat', 'comments', 'intro']],
  [['knowledge'], ['home', 'chat', 'knowledge', 'staff', 'intro']],
  [['open_platform'], ['home', 'chat', 'settings', 'intro']],
])('the menus %j open %j', (menus, pages) => expect(pagesFor(menus).map(({ id }) => id)).toEqual(pages))

// Usage depends on the reports permission though it isn't in the menu; help needs none. Anything
// closed leads to the chat.
test.each([
  ['usage', ['reports'], 'usage'],
  ['usage', [], 'chat'],
  ['help', [], 'help'],
  ['customers', [], 'chat'],
] as [ConsolePage, string[], string][])('on %s with %j one stands on %s', (page, menus, expected) =>
  expect(allowedPlace({ page, section: 'automation' }, menus).page).toBe(expected),
)

// Of the sections that "materials" opens, tags comes first in SETTINGS_SECTIONS.
test('a section that was lost gives way to the first that is left', () => {
  expect(allowedPlace({ page: 'settings', section: 'api' }, ['materials']).section).toBe('tags')
})

// Settings need a permitted section as well as the page, and a page that isn't listed is refused.
test('help leads only where the user may go', () => {
  const open = (target: { page: string; setting?: string }) => canOpenHelpTarget(target, ['chat', 'settings'], ['api'])
  expect([{ page: 'chat' }, { page: 'settings', setting: 'api' }].map(open)).toEqual([true, true])
  expect([{ page: 'settings' }, { page: 'settings', setting: 'tags' }, { page: 'help' }].map(open)).toEqual([
    false,
    false,
    false,
  ])
})
