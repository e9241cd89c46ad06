/*
 * Checks the feed validation in manifest.ts from signing to the installer on disk. A key pair made
 * for the run signs feeds built from the rows of the real release plan, and `judge` turns each
 * outcome into one string, so that accepted and refused feeds are compared in the same way. The
 * last tests cover the version comparison and the check of a file, for which a folder is made and
 * removed again.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { codeOf, messageOf } from '#common/failure.ts'
import { createReleaseKey, signedRelease } from './fixture.ts'
import { checksum, newer, release, verified, verifyManifest } from './manifest.ts'
import shipped from './release-config.json' with { type: 'json' }
import { releasePlan } from './release-policy.ts'

const key = createReleaseKey()
/**
 * Only the public key is exchanged. Names, base URLs and the key id stay as shipped, so the plan
 * and the validation work from the same values.
 */
const config = { ...shipped, updatePublicKey: key.publicKey }
const digest = 'a'.repeat(64)
/**
 * `bytes` and `sha256` are what the plan lacks and the validation asks for: a whole number from 1
 * to 8 GiB and a hash in small letters.
 */
const rows = releasePlan({ productName: 'Morvia AI', name: 'morvia-agent', version: '1.10.0' }, config).artifacts.map(
  row => ({ ...row, bytes: 5, sha256: digest }),
)
/**
 * Relies on the plan listing the Windows installer first.
 */
const [windows] = rows
/**
 * The change has to be covered by the signature. Otherwise the cases below would all end at the
 * signature check and never reach the rule they are about.
 */
const signed = (change: object = {}) => signedRelease(config, key, { version: '1.10.0', artifacts: rows }, change)
/**
 * The changed row stands alone, so it can't be refused as a duplicate of the unchanged one.
 */
const withRow = (change: object) => signed({ artifacts: [{ ...windows, ...change }] })

/** Validates a feed: the installer's file name, or the code and message of the failure. */
function judge(feed: unknown, machine = 'win32-x64') {
  const [platform = '', arch = ''] = machine.split('-')
  try {
    return release(feed, platform, arch, config).artifact.file
  } catch (error) {
    return `${codeOf(error)} ${messageOf(error)}`
  }
}

test('what is published as planned can be installed on each of the three machines', () => {
  // Each Mac has two rows in the plan, dmg and zip. The selection by format leaves one of them;
  // without it both would fit and count as duplicates.
  expect(['win32-x64', 'darwin-arm64', 'darwin-x64'].map(machine => judge(signed(), machine))).toEqual([
    'morvia-v1.10.0-win-x64.exe',
    'morvia-v1.10.0-mac-arm64.dmg',
    'morvia-v1.10.0-mac-x64.dmg',
  ])
  // Reverses the outer members and adds one that the validation doesn't know. The signature must
  // still hold, and the very same object is returned.
  const reordered = Object.fromEntries(Object.entries(signed({ 备注: '修复' })).reverse())
  expect(verifyManifest(reordered, config)).toBe(reordered)
})

/**
 * The three messages tell how far a feed got: signature, then content, then the row for this
 * machine.
 */
const unsigned = 'INVALID_RELEASE 更新发布校验失败'
const wrong = 'INVALID_RELEASE 更新清单无效'
const unusable = 'INVALID_RELEASE 更新安装包无效'
const { signature } = signed()

// Feeds altered by spreading are changed after signing and stop at the signature; those made by
// `signed` or `withRow` get past it. The size case is 8589934593 bytes, one more than allowed.
test.each<[string, unknown, string, string?]>([
  ['no object', [signed()], unsigned],
  ['no signature', { ...signed(), signature: undefined }, unsigned],
  ['one more member', { ...signed(), note: '' }, unsigned],
  ['another row for another machine', { ...signed(), artifacts: rows.slice(0, 4) }, unsigned],
  ['another key', signedRelease(config, createReleaseKey(), { version: '1.10.0', artifacts: rows }), unsigned],
  ['another key id', { ...signed(), signature: { ...signature, keyId: 'x' } }, unsigned],
  ['a loose signature', { ...signed(), signature: { ...signature, value: signature.value.slice(0, -1) } }, unsigned],
  ['a candidate', signed({ version: '1.3.0-rc.1' }), 'INVALID_RELEASE 更新版本无效'],
  ['a test package', signed({ testLoginPackage: true }), wrong],
  ['another place', signed({ downloadBaseUrl: 'https://other.example/' }), wrong],
  ['no place, as unused ones are written', signed({ downloadBaseUrl: '' }), wrong],
  ['a row that is none', signed({ artifacts: [...rows, null] }), wrong],
  ['no row for this machine', signed(), 'NO_COMPATIBLE_RELEASE 当前设备暂没有适配的更新', 'linux-x64'],
  ['a row for a machine that has no updates', withRow({ platform: 'linux' }), unusable, 'linux-x64'],
  ['the same twice', signed({ artifacts: [windows, windows] }), 'INVALID_RELEASE 更新清单包含重复安装包'],
  ['the installer of another version', withRow({ file: 'morvia-v1.9.0-win-x64.exe' }), unusable],
  ['an installer elsewhere', withRow({ url: 'https://other.example/morvia-v1.10.0-win-x64.exe' }), unusable],
  ['nothing to fetch', withRow({ bytes: 0 }), unusable],
  ['more than 8 GiB', withRow({ bytes: 8 * 1024 ** 3 + 1 }), unusable],
  ['a digest in capitals', withRow({ sha256: digest.toUpperCase() }), unusable],
])('refused: %s', (_, feed, refusal, machine) => {
  expect(judge(feed, machine)).toBe(refusal)
})

test('versions compare as numbers, and only released ones do', () => {
  // As text, "1.10.0" would sort before "1.9.9"; as numbers, 10 is more than 9.
  expect([newer('1.10.0', '1.9.9'), newer('1.2.3', '1.2.3')]).toEqual([true, false])
  expect(() => newer('1.2.3', '1.2.3-rc.1')).toThrow('更新版本无效')
})

test('an installer is verified at its own path only', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-installer-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'a.exe')
  writeFileSync(file, 'setup')
  symlinkSync(file, join(folder, 'link.exe'))
  const artifact = { bytes: 5, sha256: await checksum(file) }
  // The link leads to the right bytes but is refused, because `lstat` looks at the link itself. A
  // folder is no regular file, and the missing path gives false instead of an error.
  const outcomes = [file, join(folder, 'link.exe'), folder, join(folder, 'none')].map(path => verified(path, artifact))
  expect(await Promise.all(outcomes)).toEqual([true, false, false, false])
  // Still five bytes, so the size fits and only the hash can tell the difference.
  writeFileSync(file, 'Setup')
  expect(await verified(file, artifact)).toBe(false)
})
