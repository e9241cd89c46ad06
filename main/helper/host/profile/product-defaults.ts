import { builtIn } from '#common/agent/names.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import type { ProfileManifest } from '#platform/agent/contract.ts'

const retired = builtIn('vav-experimental-schedule-bundle')

export type ProgramProfile = ProfileManifest & { morvia?: { defaultFeaturesRevision?: number } }

/** The list of enabled bundles, made where it is missing. */
export function bundlesOf(manifest: ProgramProfile): string[] {
  manifest.vav ??= {}
  manifest.vav.profile ??= {}
  manifest.vav.profile.bundles ??= []
  return manifest.vav.profile.bundles
}

/**
 * Switches on what a release of the program wants on, once a revision: what the user has switched off since stays off.
 * Answers whether it changed anything.
 */
export function applyProductDefaults(manifest: ProgramProfile, defaults: unknown): boolean {
  const { revision, enabledBundles } = isRecord(defaults) ? defaults : {}
  const isOutside = (name: unknown): name is string => typeof name === 'string' && name.startsWith(builtIn(''))
  if (!isWhole(revision, 1) || !Array.isArray(enabledBundles) || !enabledBundles.every(isOutside))
    throw new Error('Invalid Harness product defaults')

  const before = manifest.vav?.profile?.bundles
  const at = before?.indexOf(retired) ?? -1
  if (at >= 0) before?.splice(at, 1)
  if ((manifest.morvia?.defaultFeaturesRevision ?? 0) >= revision) return at >= 0

  const bundles = bundlesOf(manifest)
  bundles.push(...new Set(enabledBundles.filter(name => !bundles.includes(name))))
  manifest.morvia = { ...manifest.morvia, defaultFeaturesRevision: revision }
  return true
}
