/** Releases for tests. */
import { type ContractConfig, OBJECT_RELEASE, sha, type WebRelease } from './contract.ts'
import { type Entry, fileRows } from './tree.ts'

/**
 * `manifestOf` copies the target, platform and artefact base from here but repeats epoch, bridge,
 * api and data as literal 1, so a change to one of those must be made in both or `validate`
 * refuses the manifest. Shell 1.9.3 satisfies its `minShell` of 1.0.0, yet is older than 1.10.0.
 */
export const testContract: ContractConfig = {
  target: 'desktop',
  platform: 'win32-x64',
  shellVersion: '1.9.3',
  epoch: 1,
  bridge: 1,
  api: 1,
  data: 1,
  capabilities: ['video'],
  artifactBase: 'https://releases.example/web/',
  allowLoopback: false,
}

/** The manifest of these files; it comes as single files unless `change` says otherwise. */
export const manifestOf = (entries: readonly Entry[], change: Partial<WebRelease> = {}): WebRelease => ({
  schema: OBJECT_RELEASE,
  product: 'morvia-ai',
  target: testContract.target,
  platforms: [testContract.platform],
  revision: 'r1',
  sequence: 1,
  epoch: 1,
  bridge: 1,
  api: 1,
  data: 1,
  minShell: '1.0.0',
  capabilities: [],
  issuedAt: 0,
  expiresAt: Number.MAX_SAFE_INTEGER,
  entry: 'index.html',
  archive: { url: `${testContract.artifactBase}r1.zip`, bytes: 1, sha256: sha(Buffer.alloc(0)) },
  files: fileRows(entries),
  ...change,
})
