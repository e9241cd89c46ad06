/** What the build writes beside the program about its own interface. */
import { readdir } from 'node:fs/promises'
import { MACHINES } from '../updater/manifest.ts'
import release from '../updater/release-config.json' with { type: 'json' }
import { encodeManifest, OBJECT_RELEASE, safePath, type WebRelease } from '../web-resources/contract.ts'
import { fileRows, inventory } from '../web-resources/tree.ts'
import type { WebSettings } from './loader.ts'

/** Where releases of the interface lie beside those of the program, signed with the same key. */
const base = `${release.downloadBaseUrl}web/`
const { updatePublicKey: publicKey } = release

export const webSettings: WebSettings = {
  enabled: true,
  // Unsigned releases must never run: without a public key there is no feed.
  ...(publicKey && { feedURL: `${base}current.json`, publicKey }),
  contract: { target: 'desktop', epoch: 1, bridge: 2, api: 1, data: 1, capabilities: [], artifactBase: base },
}

/**
 * The manifest of the built-in interface. It has the form of a release; its archive doesn't exist and is never fetched.
 */
export async function builtinManifest(folder: string, version: string): Promise<WebRelease> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const refused = entries.filter(entry => entry.isFile() && !safePath(entry.name)).map(({ name }) => name)
  if (refused.length > 0) throw new Error(`The interface can't be published with these files: ${refused.join(', ')}`)
  const now = Date.now()
  const { artifactBase, capabilities, ...contract } = webSettings.contract
  return {
    ...contract,
    schema: OBJECT_RELEASE,
    product: 'morvia-ai',
    platforms: [...new Set([...MACHINES, `${process.platform}-${process.arch}`])],
    revision: 'builtin',
    // The build time as sequence: a newer program replaces an interface that an older one has downloaded.
    sequence: now,
    minShell: version,
    capabilities: [...capabilities],
    issuedAt: now,
    expiresAt: Number.MAX_SAFE_INTEGER,
    entry: 'index.html',
    archive: { url: `${artifactBase}builtin.zip`, bytes: 1, sha256: '0'.repeat(64) },
    files: fileRows(await inventory(folder)),
  }
}

export { encodeManifest }
