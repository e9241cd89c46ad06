import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createReleaseKey, type ReleaseKey, signedRelease } from '#main/updater/fixture.ts'
import type { ReleaseConfig } from '#main/updater/manifest.ts'
/** Publishes releases of the program and of its interface in the local cloud. */
import shipped from '#main/updater/release-config.json' with { type: 'json' }
import { artifactName, downloadUrl } from '#main/updater/release-policy.ts'
import { ARCHIVE_RELEASE, encodeManifest, OBJECT_RELEASE, sha, type WebRelease } from '#main/web-resources/contract.ts'
import { manifestOf } from '#main/web-resources/fixture.ts'
import type { Entry } from '#main/web-resources/tree.ts'
import { pack } from '#main/web-resources/zip.ts'
import type { LocalCloud } from '#platform/cloud/index.ts'

export { createReleaseKey, type ReleaseKey }

type Place = Pick<LocalCloud, 'origin' | 'releases'>

function put({ releases }: Place, path: string, content: string | Uint8Array) {
  const file = join(releases, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** The configuration for a program that gets its updates from this cloud, signed with this key. */
export const releaseConfigFor = ({ origin }: Pick<Place, 'origin'>, { publicKey }: ReleaseKey): ReleaseConfig => ({
  ...shipped,
  downloadBaseUrl: `${origin}/downloads/`,
  updatePublicKey: publicKey,
})

type Installer = { platform: string; arch: string; format: string; content: Uint8Array }

/** Publishes a version of the program: installers and signed feed. `change` overrides fields before signing. */
export function publishProgram(
  cloud: Place,
  key: ReleaseKey,
  { version, installers, change = {} }: { version: string; installers: readonly Installer[]; change?: object },
) {
  const config = releaseConfigFor(cloud, key)
  const artifacts = installers.map(({ content, ...target }) => {
    const file = artifactName({ ...target, version }, config)
    put(cloud, file, content)
    return { ...target, file, url: downloadUrl(file, config), bytes: content.length, sha256: sha(content) }
  })
  put(cloud, 'release.json', JSON.stringify(signedRelease(config, key, { version, artifacts }, change)))
}

/** The URLs of `publishInterface`'s releases, for the program's configuration. */
export const interfaceFeed = ({ origin }: Pick<Place, 'origin'>) => ({
  artifactBase: `${origin}/downloads/web/`,
  feedURL: `${origin}/downloads/web/current.json`,
})

/** Publishes a release of the interface, as single files or as an archive. `change` sets fields of its manifest. */
export function publishInterface(
  cloud: Place,
  key: ReleaseKey,
  { entries, as, change }: { entries: readonly Entry[]; as: 'objects' | 'archive'; change: Partial<WebRelease> },
): WebRelease {
  const release = manifestOf(entries, { issuedAt: Date.now(), ...change })
  const archive = as === 'archive' ? pack(entries) : Buffer.from('nobody fetches it')
  release.schema = as === 'objects' ? OBJECT_RELEASE : ARCHIVE_RELEASE
  release.archive = {
    url: `${interfaceFeed(cloud).artifactBase}${release.revision}.zip`,
    bytes: archive.length,
    sha256: sha(archive),
  }
  if (as === 'archive') put(cloud, `web/${release.revision}.zip`, archive)
  else for (const { bytes } of entries) put(cloud, `web/objects/${sha(bytes)}.blob`, bytes)
  const envelope = encodeManifest(release)
  put(cloud, 'web/current.json.sig', key.sign(envelope))
  put(cloud, 'web/current.json', envelope)
  return release
}
