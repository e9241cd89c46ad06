/** Signed releases for tests. */
import { generateKeyPairSync, sign } from 'node:crypto'
import { canonical, type ReleaseConfig } from './manifest.ts'

/** A publisher's key pair; the private half stays in here. */
export function createReleaseKey() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  return {
    /** In the form of the release configuration. */
    publicKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    sign: (message: string | Uint8Array) => sign(null, Buffer.from(message), privateKey).toString('base64'),
  }
}
export type ReleaseKey = ReturnType<typeof createReleaseKey>

export type Published = { version: string; artifacts: readonly object[] }

/** The signed feed. `change` overrides members before it is signed. */
export function signedRelease(config: ReleaseConfig, key: ReleaseKey, release: Published, change: object = {}) {
  const { productName, downloadBaseUrl, updateKeyId } = config
  const own = { schema: 'morvia-desktop-downloads/v1', productName, testLoginPackage: false, downloadBaseUrl }
  const manifest = { ...own, ...release, ...change }
  return {
    ...manifest,
    signature: { algorithm: 'Ed25519', keyId: updateKeyId, value: key.sign(canonical(manifest)) },
  }
}
