/** Signed releases for tests. */
import { generateKeyPairSync, sign } from 'node:crypto'
import { canonical, type ReleaseConfig } from './manifest.ts'

/** A publisher's key pair; the private half stays in here. */
export function createReleaseKey() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  return {
    /** As the program's configurations hold it. */
    publicKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    sign: (message: string | Uint8Array) => sign(null, Buffer.from(message), privateKey).toString('base64'),
  }
}
export type ReleaseKey = ReturnType<typeof createReleaseKey>

export type Published = { version: string; artifacts: readonly object[] }

/** The feed as its publisher signs it; `change` is signed like the rest. */
export function signedRelease(config: ReleaseConfig, key: ReleaseKey, release: Published, change: object = {}) {
  const { productName, downloadBaseUrl, updateKeyId } = config
  const own = { schema: 'morvia-desktop-downloads/v1', productName, testLoginPackage: false, downloadBaseUrl }
  const manifest = { ...own, ...release, ...change }
  return {
    ...manifest,
    signature: { algorithm: 'Ed25519', keyId: updateKeyId, value: key.sign(canonical(manifest)) },
  }
}
