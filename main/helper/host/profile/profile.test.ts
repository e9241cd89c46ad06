/*
 * Tests the two functions that edit a profile's manifest. Both change the object they are given,
 * so the tests compare that same object afterwards.
 */
import { expect, test } from 'vitest'
import { builtIn } from '#common/agent/names.ts'
import { applyProductDefaults, enterPackages, type ProgramProfile } from './manifest.ts'

const one = builtIn('one')
const two = builtIn('two')
/**
 * Without a revision the `morvia` key is left out entirely, as in a profile that never received
 * defaults.
 */
const withBundles = (bundles: string[], revision?: number): ProgramProfile => ({
  vav: { profile: { bundles } },
  ...(revision && { morvia: { defaultFeaturesRevision: revision } }),
})

test("a release's bundles are switched on once, and stay off once the user has switched them off", () => {
  const defaults = { revision: 4, enabledBundles: [one, two] }
  const retired = builtIn('vav-experimental-schedule-bundle')

  // Revision 3 is below 4, so the defaults apply: the retired bundle goes, `two` is not doubled,
  // and `one` is added at the end.
  const older = withBundles([two, retired], 3)
  expect(applyProductDefaults(older, defaults)).toBe(true)
  expect(older).toEqual(withBundles([two, one], 4))

  // Revision 4 has been applied already, so the missing `one` counts as the user's choice.
  const current = withBundles([two], 4)
  expect(applyProductDefaults(current, defaults)).toBe(false)
  expect(current).toEqual(withBundles([two], 4))
})

// Each change spoils one field of defaults that are otherwise valid.
test.each([{ revision: 0 }, { revision: 1.5 }, { revision: '1' }, { enabledBundles: ['@morvia/vav-brand'] }])(
  'unsound defaults end the boot: %j',
  change => {
    const apply = () => applyProductDefaults({}, { revision: 1, enabledBundles: [], ...change })
    expect(apply).toThrow('Invalid Harness product defaults')
  },
)

test('a new profile gets all packages; in an old one the user decides, but on the brand', () => {
  const fresh: ProgramProfile = {}
  enterPackages(fresh)
  // Twelve packages, one of which is also entered under the different name that it replaces.
  expect(Object.keys(fresh.dependencies ?? {})).toHaveLength(13)
  expect(fresh.vav?.profile?.bundles).toEqual(
    ['brand', 'merchant-advisor', 'wechat-growth', 'ip-mentor', 'video-skills']
      .concat(['browser-skills', 'productivity-skills', 'independent-skills', 'my-context', 'multimodal'])
      .map(name => `@morvia/vav-${name}`),
  )

  const retired = '@morvia/vav-business-skills'
  // All program packages are known here, so of the missing bundles only the brand returns.
  const old = { ...fresh, dependencies: { ...fresh.dependencies, [retired]: 'file:x', other: '1' } }
  old.vav = { profile: { bundles: ['other', retired, '@morvia/vav-my-context'] } }
  enterPackages(old)
  expect(old.dependencies).toEqual({ ...fresh.dependencies, other: '1' })
  expect(old.vav.profile?.bundles).toEqual(['other', '@morvia/vav-my-context', '@morvia/vav-brand'])
})
