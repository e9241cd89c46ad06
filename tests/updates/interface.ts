/** A program whose interface is updated from the local cloud. Independent of the test runner. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { encodeManifest, type WebRelease } from '#main/web-resources/contract.ts'
import { type Entry, inventory } from '#main/web-resources/tree.ts'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { hurriedClock } from '../support/moves.ts'
import { dist, samples, startProgram } from '../support/program.ts'
import { createReleaseKey, interfaceFeed, publishInterface } from '../support/releases.ts'

/**
 * Reads from the built program, so a build has to exist before the tests run.
 */
const read = (name: string) => JSON.parse(readFileSync(join(dist, name), 'utf8'))

/** The shipped interface with a text replaced, and the number of changed files. */
async function withText(text: string, other: string) {
  // Files without the text are passed on as they are, so a check can reuse them and has to
  // download exactly `changed` files. A text that occurs nowhere gives 0 and no error.
  let changed = 0
  const entries = (await inventory(join(dist, 'ui'))).map((entry): Entry => {
    if (!entry.path.endsWith('.js')) return entry
    const script = Buffer.from(entry.bytes).toString()
    if (!script.includes(text)) return entry
    changed++
    return { ...entry, bytes: Buffer.from(script.replaceAll(text, other)) }
  })
  return { entries, changed }
}

/**
 * Starts a signed-in program whose interface feed is a new local cloud. The shipped settings are
 * written to a temporary folder with the cloud's addresses and a new public key, and the program
 * learns of them through an environment variable; the build itself stays untouched. The caller has
 * to call `stop`.
 */
export async function startRemote() {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-remote-'))
  const codes = new Map<string, string>()
  const cloud = await createLocalCloud({
    folder: join(folder, 'cloud'),
    samples,
    clock: hurriedClock(),
    onSms: (to, code) => void codes.set(to, code),
  })
  const key = createReleaseKey()
  const { feedURL, artifactBase } = interfaceFeed(cloud)

  const settings = read('web-resource-config.json')
  const shipped: WebRelease = read('web-resource-builtin.json')
  // The archive's address moves along with `artifactBase`, so that the built-in manifest and the
  // contract below name the same place.
  const archive = { ...shipped.archive, url: `${artifactBase}builtin.zip` }
  const builtinEnvelope = join(folder, 'builtin.json')
  writeFileSync(builtinEnvelope, encodeManifest({ ...shipped, archive }))
  const contract = { ...settings.contract, artifactBase, allowLoopback: true }
  const config = join(folder, 'config.json')
  // The replacements stand after the spread settings, since the later value of a key wins.
  writeFileSync(config, JSON.stringify({ ...settings, feedURL, publicKey: key.publicKey, contract, builtinEnvelope }))

  const program = await startProgram({ cloud, codes, env: { MORVIA_WEB_CANDIDATE_CONFIG: config } })
  await program.signIn()

  // Releases take over these values of the shipped interface, so that they differ from it in
  // content, revision and sequence, but not in what they demand of the program.
  const { platforms, minShell, epoch, bridge, api, data } = shipped
  return {
    program,
    withText,
    publish(revision: string, entries: readonly Entry[], signer = key) {
      // The time serves as sequence: a later release gets a higher number without a counter, as
      // long as a millisecond lies between two calls.
      const change = { revision, sequence: Date.now(), platforms, minShell, epoch, bridge, api, data }
      publishInterface(cloud, signer, { entries, as: 'objects', change })
    },
    /** Has the program check for a published release. */
    async check() {
      const found = await program.call('webResourceCheck')
      // An automatic check may have been running since before the release: checks again then.
      const isOld = (found as { status: string }).status === 'current'
      // Only `current` leads to a second check, whose result then counts even if it is `current`
      // again. A first check that fails rejects at once.
      return isOld ? program.call('webResourceCheck') : found
    },
    async stop() {
      // The program goes first, while its cloud still answers, and the folder last, since the
      // cloud keeps its records there.
      await program.stop()
      await cloud.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
