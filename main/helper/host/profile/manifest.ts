import { builtIn } from '#common/agent/names.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import type { ProfileManifest } from '#platform/agent/contract.ts'
import { packages } from './packages.ts'

const retiredSchedule = builtIn('vav-experimental-schedule-bundle')

export type ProgramProfile = ProfileManifest & { morvia?: { defaultFeaturesRevision?: number } }

/** The list of enabled bundles, created if missing. */
function bundlesOf(manifest: ProgramProfile): string[] {
  manifest.vav ??= {}
  manifest.vav.profile ??= {}
  manifest.vav.profile.bundles ??= []
  return manifest.vav.profile.bundles
}

/**
 * Enables the bundles of a release once per revision; bundles that the user has disabled since stay disabled. Returns
 * whether anything changed.
 */
export function applyProductDefaults(manifest: ProgramProfile, defaults: unknown): boolean {
  const { revision, enabledBundles } = isRecord(defaults) ? defaults : {}
  const isOutside = (name: unknown): name is string => typeof name === 'string' && name.startsWith(builtIn(''))
  if (!isWhole(revision, 1) || !Array.isArray(enabledBundles) || !enabledBundles.every(isOutside))
    throw new Error('Invalid Harness product defaults')

  const before = manifest.vav?.profile?.bundles
  const at = before?.indexOf(retiredSchedule) ?? -1
  if (at >= 0) before?.splice(at, 1)
  if ((manifest.morvia?.defaultFeaturesRevision ?? 0) >= revision) return at >= 0

  const bundles = bundlesOf(manifest)
  bundles.push(...new Set(enabledBundles.filter(name => !bundles.includes(name))))
  manifest.morvia = { ...manifest.morvia, defaultFeaturesRevision: revision }
  return true
}

const brand = '@morvia/vav-brand'
const retiredSkills = '@morvia/vav-business-skills'

/** Enabled at their first installation, in this order; a user's later choice stays. */
const switchedOnOnce = [
  'merchant-advisor',
  'wechat-growth',
  'ip-mentor',
  'video-skills',
  'browser-skills',
  'productivity-skills',
  'independent-skills',
  'my-context',
  'multimodal',
].map(folder => `@morvia/vav-${folder}`)

/** The source of each package: the account's staged folders, relative to the profile. */
const sources = Object.fromEntries(
  packages.flatMap(({ folder, name, replaces = name }) =>
    [name, replaces].map(entry => [entry, `file:../../extensions/${folder}`]),
  ),
)

/** Adds the program's packages to an account's profile, and leaves all other entries as they are. */
export function enterPackages(manifest: ProgramProfile): void {
  const known = manifest.dependencies ?? {}
  const isNew = (name: string) => !Object.hasOwn(known, name)
  const { [retiredSkills]: _, ...kept } = known
  manifest.dependencies = { ...kept, ...sources }

  const bundles = bundlesOf(manifest).filter(name => name !== retiredSkills)
  const wanted = [brand, ...switchedOnOnce.filter(isNew)]
  bundles.push(...wanted.filter(name => !bundles.includes(name)))
  bundlesOf(manifest).splice(0, Number.POSITIVE_INFINITY, ...bundles)
}
