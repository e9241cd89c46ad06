/*
 * Checks the rules that a release of the interface must meet, often with input just on either side
 * of a limit. The manifest cases share one release and one fixed clock: a case changes fields of
 * that release and compares the code that is thrown. Further tests cover the exact bytes of an
 * envelope, file paths, download URLs, version order and signatures.
 */
import { generateKeyPairSync, sign } from 'node:crypto'
import { expect, test } from 'vitest'
import { compareVersions, isSignedBy } from '../releases.ts'
import { artifactURL, encodeManifest, parseEnvelope, safePath, sha, validate } from './contract.ts'
import { testContract as config, manifestOf } from './fixture.ts'

const now = 1_000_000_000
/**
 * Lives for one millisecond from `now`, so it passes only because the same `now` goes to
 * `validate` in place of the real clock.
 */
const release = manifestOf([{ path: 'index.html', bytes: Buffer.from('页面') }], { issuedAt: now, expiresAt: now + 1 })
/**
 * The merge is shallow: a changed `files` or `archive` replaces the whole field, so cases rebuild
 * it from the release's own value.
 */
const codeOf = (change: object) => {
  try {
    validate({ ...release, ...change }, config, { now })
    return 'valid'
  } catch (error) {
    return (error as Error).message
  }
}
const row = { path: 'a.js', bytes: 0, sha256: sha(Buffer.alloc(0)) }
const files = (...rows: object[]) => ({ files: [...release.files, ...rows] })

// The clock tolerance is 300,000 ms, so a release issued that far ahead passes and one at 300,001
// fails. A row of exactly 512 MiB breaks the budget because the bytes of the page are added to it.
test.each<[string, object]>([
  ['valid', files(row, { ...row, path: 'b/字体.WOFF2' })],
  ['INVALID_FIELDS', { more: 1 }],
  ['INVALID_FIELDS', files({ ...row, mode: 1 })],
  ['WRONG_TARGET', { target: 'other' }],
  ['WRONG_TARGET', { schema: 'morvia-web-release/v3' }],
  ['WRONG_PLATFORM', { platforms: ['darwin-x64'] }],
  ['INVALID_REVISION', { revision: 'lpt1' }],
  ['INVALID_SEQUENCE', { sequence: 0 }],
  ['WRONG_EPOCH', { epoch: 2 }],
  ['WRONG_BRIDGE', { bridge: '1' }],
  ['INVALID_VERSION', { minShell: '1.02.0' }],
  ['NEW_SHELL_REQUIRED', { minShell: '1.10.0' }],
  ['MISSING_CAPABILITY', { capabilities: ['video', 'video'] }],
  ['MISSING_CAPABILITY', { capabilities: ['print'] }],
  ['INVALID_TIME', { expiresAt: now }],
  ['valid', { issuedAt: now + 300_000, expiresAt: now + 300_001 }],
  ['EXPIRED_RELEASE', { issuedAt: now + 300_001, expiresAt: now + 300_002 }],
  ['EXPIRED_RELEASE', { issuedAt: now - 1, expiresAt: now }],
  ['INVALID_FILES', { files: [] }],
  ['INVALID_PATH', files(row, { ...row, path: 'A.js' })],
  ['INVALID_FILE', files({ ...row, bytes: -1 })],
  ['INVALID_BUDGET', { files: [row] }],
  ['INVALID_BUDGET', files({ ...row, bytes: 512 * 1024 * 1024 })],
  ['INVALID_ARCHIVE', { archive: { ...release.archive, bytes: 0 } }],
  ['INVALID_ARTIFACT_URL', { archive: { ...release.archive, url: 'https://other.example/web/a.zip' } }],
])('%s: %j', (code, change) => {
  expect(codeOf(change)).toBe(code)
})

test('an envelope counts only in its one form, and its id names the exact bytes', () => {
  const text = encodeManifest(release).toString()
  const read = (input: string | Uint8Array) => parseEnvelope(input, config, { now })
  expect(read(text).payload).toEqual(release)
  expect(read(text.trimEnd()).id).not.toBe(read(text).id)
  const { archive, ...others } = release
  // Each variant parses to the same manifest, so only the comparison with the canonical bytes can
  // refuse it. For the repeated `api`, `JSON.parse` keeps the last value, 1.
  for (const other of [
    `${text}\n`,
    text.replace('\n', '\r\n'),
    JSON.stringify({ ...others, archive }),
    text.replace('"api":1', '"api":1.0'),
    text.replace('"api":1', '"api":2,"api":1'),
    text.replace('index', '\\u0069ndex'),
  ]) {
    expect(() => read(other)).toThrow('NON_CANONICAL_MANIFEST')
  }
  // The size is checked before parsing; otherwise these zero bytes would fail as JSON instead.
  expect(() => read(Buffer.alloc(4 * 1024 * 1024 + 1))).toThrow('ENVELOPE_TOO_LARGE')
})

// The long name has 238 + 3 = 241 characters, one above the limit of 240.
test.each([
  ['/a.js', '../a.js', 'a//b.js', 'a/./b.js', 'a./b.js', 'a /b.js', 'a\\b.js', 'c:a.js', 'a\0.js', 'a.js/'],
  ['con.js', 'x/AUX.min.css', 'lpt1.txt', 'a.exe', 'a.js.map', 'html', `${'a'.repeat(238)}.js`, 5],
])('no path means another file elsewhere: %s, %s, …', (...paths) => {
  expect(paths.filter(safePath)).toEqual([])
})

test('files come from below the artefact base only', () => {
  const taken = (url: string, allowLoopback = false, artifactBase = config.artifactBase) => {
    try {
      return artifactURL(url, { artifactBase, allowLoopback })
    } catch {
      return null
    }
  }
  const base = config.artifactBase
  expect(taken(`${base}x/../a_1.zip`)).toBe(`${base}a_1.zip`)
  // The URL parser resolves `%2e%2e` like `..`, which leads above the base. An empty query
  // survives in `href`, which then no longer equals origin plus path.
  const refused = ['../a.zip', 'a.zip?', 'a.zip#b', 'a%20b.zip', '%2e%2e/a.zip'].map(path => base + path)
  refused.push(base.replace('//', '//user@'), base.replace('.example', '.example:444'), base.replace('https', 'http'))
  expect(refused.map(url => taken(url))).toEqual(refused.map(() => null))
  const local = 'http://127.0.0.1:81/'
  expect([taken(`${local}a.zip`, true, local), taken(`${local}a.zip`, false, local)]).toEqual([`${local}a.zip`, null])
})

test('versions compare as numbers, whatever their size', () => {
  // 9007199254740993 is 2^53 + 1, which a double rounds to the number it is compared with here;
  // plain `Number` values would come out equal.
  const pairs = [
    ['1.10.0', '1.9.9', 1],
    ['1.2.3', '1.2.3', 0],
    ['1.2.9007199254740993', '1.2.9007199254740992', 1],
    ['0.9.9', '1.0.0', -1],
    ['01.2.3', '1.2.3', null],
    ['1.2.3-rc.1', '1.2.3', null],
  ] as const
  for (const [a, b, order] of pairs) expect(compareVersions(a, b)).toBe(order)
})

test('a signature holds for one key and one text', () => {
  const keys = [generateKeyPairSync('ed25519'), generateKeyPairSync('ed25519')]
  const [own, other] = keys.map(({ publicKey }) => publicKey.export({ format: 'der', type: 'spki' }).toString('base64'))
  const value = keys[0] ? sign(null, Buffer.from('版本'), keys[0].privateKey).toString('base64') : ''
  const held = (key = '', text: string, signature: unknown) => isSignedBy(key, text, signature)
  expect(held(own, '版本', value)).toBe(true)
  expect([held(other, '版本', value), held(own, '版本 ', value)]).toEqual([false, false])
  // Node's base64 decoder tolerates missing padding and a line break, so the form of the
  // signature's text has to be checked as well.
  expect([value.slice(0, -1), `${value}\n`, undefined].some(signature => held(own, '版本', signature))).toBe(false)
})
