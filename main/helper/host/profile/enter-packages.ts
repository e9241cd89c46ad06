import { packages } from './packages.ts'
import { bundlesOf, type ProgramProfile } from './product-defaults.ts'

const brand = '@morvia/vav-brand'
const retired = '@morvia/vav-business-skills'

/** Switched on at their first installation, in this order; whoever switches one off keeps it off. */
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

/** Where each package of the profile comes from: the account's staged folders, relative to the profile. */
const sources = Object.fromEntries(
  packages.flatMap(({ folder, name, replaces = name }) =>
    [name, replaces].map(entry => [entry, `file:../../extensions/${folder}`]),
  ),
)

/** Enters the program's packages into an account's profile, and leaves everything else in it as it is. */
export function enterPackages(manifest: ProgramProfile): void {
  const known = manifest.dependencies ?? {}
  const isNew = (name: string) => !Object.hasOwn(known, name)
  const { [retired]: _, ...kept } = known
  manifest.dependencies = { ...kept, ...sources }

  const bundles = bundlesOf(manifest).filter(name => name !== retired)
  const wanted = [brand, ...switchedOnOnce.filter(isNew)]
  bundles.push(...wanted.filter(name => !bundles.includes(name)))
  bundlesOf(manifest).splice(0, Number.POSITIVE_INFINITY, ...bundles)
}
