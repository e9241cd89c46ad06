/*
 * Runs the encrypted vault against real files in a fresh folder, with the operating system's
 * sealing replaced by a bit flip. Each call of `open` builds a new vault on the same path, so it
 * has nothing in memory and must read the disk, as a restarted program would. Failures are checked
 * from both sides: the general error that the caller gets, and the stage and reason that reach the
 * diagnostics.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { encryptedVault, type VaultDiagnostic } from './vaults.ts'
import { windowsCredentialProtection } from './windows-protection.ts'

const record = { refresh_token: 'r', access_token: 'a', expires_at: 5 }
const refused = { code: 'AUTH_STORAGE_UNAVAILABLE', status: 503, message: '登录暂未完成，请稍后重试。' }

let folder: string
let file: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vault-'))
  // The `data` folder does not exist yet, so the first write has to create it.
  file = join(folder, 'data', 'phone-session.enc')
})
afterEach(() => rm(folder, { recursive: true }))

/** Inverts every bit: enough to tell sealed bytes from plain ones. */
const turned = (bytes: Uint8Array) => Buffer.from(bytes.map(byte => byte ^ 0xff))

/**
 * One mock serves both directions, because flipping the bits twice gives the bytes back. All
 * vaults of a test report into the same `diagnostics`, so entries add up in call order.
 */
function setUp() {
  const protect = vi.fn(async (_operation: string, data: Uint8Array): Promise<Uint8Array> => turned(data))
  const diagnostics: VaultDiagnostic[] = []
  const backend = windowsCredentialProtection({ protect, platform: 'win32' })
  const open = () => encryptedVault(backend, file, { onDiagnostic: entry => diagnostics.push(entry) })
  return { protect, diagnostics, backend, open }
}

describe('the sealed session file', () => {
  test('is read back by the next run, holds no plain text and leaves no other file', async () => {
    const { open } = setUp()
    await open().save(record)
    expect(await open().load()).toEqual(record)
    const bytes = await readFile(file)
    // Nine bytes of header, seven letters and two marker bytes, stand in clear before the sealed
    // text.
    expect(bytes.subarray(0, 9).toString('latin1')).toBe('MVDPAPI\x00\x01')
    expect(JSON.parse(turned(bytes.subarray(9)).toString())).toEqual(record)
    expect((await stat(file)).mode & 0o777).toBe(0o600)
    expect(await readdir(join(folder, 'data'))).toEqual(['phone-session.enc'])
    const vault = open()
    await vault.clear()
    await vault.clear()
    expect(await vault.load()).toBeNull()
  })

  test('a first start asks the system for nothing', async () => {
    const { open, protect } = setUp()
    expect(await open().load()).toBeNull()
    expect(protect).not.toHaveBeenCalled()
  })

  test('trying out the storage leaves nothing behind and the file as it is', async () => {
    const { open, protect, diagnostics } = setUp()
    await open().prepare()
    expect(await readdir(join(folder, 'data'))).toEqual([])
    await open().save(record)
    const before = await readFile(file)
    await open().prepare()
    expect(await readFile(file)).toEqual(before)
    // From here on the probe text does not come back, so `prepare` fails before it writes
    // anything.
    protect.mockImplementation(async () => Buffer.from('other'))
    await expect(open().prepare()).rejects.toMatchObject(refused)
    expect(diagnostics).toEqual([{ stage: 'decrypt-check', reason: 'OPERATION_FAILED' }])
  })

  test('one of the retired format reads as none and stays until the next save', async () => {
    const { open } = setUp()
    await open().save(record)
    await writeFile(file, 'v10-sealed')
    expect(await open().load()).toBeNull()
    expect(await readFile(file, 'utf8')).toBe('v10-sealed')
    await open().save(record)
    expect(await open().load()).toEqual(record)
  })

  test('one that cannot be opened fails and stays', async () => {
    const { open, protect, diagnostics } = setUp()
    await open().save(record)
    // Used up by the next call, the decryption; the save after it runs normally.
    protect.mockRejectedValueOnce(new Error('another user'))
    await expect(open().load()).rejects.toMatchObject(refused)
    await open().save({ ...record, refresh_token: '' })
    await expect(open().load()).rejects.toMatchObject(refused)
    await writeFile(file, 'garbage')
    await expect(open().load()).rejects.toMatchObject(refused)
    // The second file opens well but its record is refused, hence `decode`; the other two fail
    // before there is any text to decode.
    expect(diagnostics.map(({ stage }) => stage)).toEqual(['decrypt', 'decode', 'decrypt'])
    expect(await readFile(file, 'utf8')).toBe('garbage')
  })

  test('a save that fails keeps the last session, on disk and in memory', async () => {
    const { open, protect, diagnostics } = setUp()
    const vault = open()
    await vault.save(record)
    // The message must not get out: the reason is the code, and that only because it is on the
    // vault's list.
    protect.mockRejectedValueOnce(Object.assign(new Error('secret'), { code: 'EACCES' }))
    await expect(vault.save({ ...record, refresh_token: 'next' })).rejects.toMatchObject(refused)
    // The vault replaces its record in memory only after the file is written, so it still answers
    // with the old one.
    expect(await vault.load()).toEqual(record)
    expect(await open().load()).toEqual(record)
    expect(diagnostics).toEqual([{ stage: 'encrypt', reason: 'EACCES' }])
  })

  test('is sealed anew where the system asks for it', async () => {
    const { backend, open } = setUp()
    await open().save(record)
    const before = (await stat(file)).ino
    const { decryptStringAsync } = backend
    backend.decryptStringAsync = async bytes => ({ ...(await decryptStringAsync(bytes)), shouldReEncrypt: true })
    expect(await open().load()).toEqual(record)
    // A rewrite renames a new file over the old one, so a changed inode proves it although the
    // record is equal.
    expect((await stat(file)).ino).not.toBe(before)
  })

  test('a system that never answers is given up', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    try {
      const { open, protect, diagnostics } = setUp()
      const asked = new Promise<void>(resolve => {
        protect.mockImplementation(() => {
          resolve()
          return new Promise(() => {})
        })
      })
      // The expectation is attached before the clock moves, so the rejection is handled from the
      // start.
      const saving = expect(open().save(record)).rejects.toMatchObject(refused)
      // Before the mock is asked, the save may not have reached the encrypt step, and the 20
      // seconds would pass before that step's timer exists.
      await asked
      vi.advanceTimersByTime(20_000)
      await saving
      expect(diagnostics).toEqual([{ stage: 'encrypt', reason: 'OS_TIMEOUT' }])
    } finally {
      vi.useRealTimers()
    }
  })
})
