/*
 * Checks that a key file yields its key only under strict conditions, and that each doubt ends in
 * null or false instead of an error. The first group works on a real file in a fresh temporary
 * folder and swaps in its own file functions, user id or platform to reach single checks. The
 * second group tests the Windows access check with a Node process in place of PowerShell, so it
 * covers what is sent, how answers are judged and which inputs start no process, but not the
 * PowerShell script itself.
 */
import { spawn } from 'node:child_process'
import { chmod, link, lstat, mkdtemp, open, rename, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { checkWindowsAcl, readTestLoginKey } from './test-login-key.ts'

/**
 * Eight times five characters make 40, and the padding brings them to the required 43. Upper case,
 * lower case, a digit, a hyphen and an underscore all occur.
 */
const key = 'Ab3-_'.repeat(8).padEnd(43, 'x')

let folder: string
let keyPath: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'key-'))
  keyPath = join(folder, 'test-login-key')
  // The trailing newline is part of the test: the file has 44 bytes, and the reader trims it to
  // the 43 of the key.
  await writeFile(keyPath, `${key}\n`, { mode: 0o600 })
})
afterEach(() => rm(folder, { recursive: true }))

const read = (more = {}) => readTestLoginKey({ testLoginPackage: true, keyPath, ...more })

describe('the key file', () => {
  test("is read when it is the user's alone, and looked at in test packages only", async () => {
    expect(await read()).toBe(key)
    const asked = vi.fn(() => keyPath)
    // Values that are merely truthy don't count either. The path is given as a function to show
    // that it isn't even asked for.
    for (const testLoginPackage of [false, undefined, 'true', 1])
      expect(await read({ testLoginPackage, keyPath: asked })).toBeNull()
    expect(asked).not.toHaveBeenCalled()
  })

  // Each change breaks one condition of a file that is otherwise accepted. The file of 129 bytes
  // holds a valid key followed by blanks, which trimming would remove, so the size limit alone
  // rejects it.
  test.each([
    ['a group may read it', () => chmod(keyPath, 0o640)],
    ['it has a second name', () => link(keyPath, join(folder, 'other'))],
    [
      'its name is a link',
      async () => {
        await rename(keyPath, join(folder, 'real'))
        // The link leads to a perfectly good key file; it is rejected because the path itself is
        // looked at without following it.
        await symlink(join(folder, 'real'), keyPath)
      },
    ],
    ['the key is too short', () => writeFile(keyPath, key.slice(1))],
    ['the key is too long', () => writeFile(keyPath, `${key}x`)],
    ['the file is too long', () => writeFile(keyPath, key.padEnd(129))],
    ['it is empty', () => writeFile(keyPath, '')],
    ['it is missing', () => rm(keyPath)],
  ])('is ignored when %s', async (_, change) => {
    await change()
    expect(await read()).toBeNull()
  })

  test("is ignored when it is another user's, or the system names no users", async () => {
    expect(await read({ getuid: () => 4711 })).toBeNull()
    // Without the two open flags the reader gives up before it opens anything.
    expect(await read({ flags: {} })).toBeNull()
    expect(await read({ keyPath: 'test-login-key' })).toBeNull()
  })

  test('is ignored when it changes while it is read', async () => {
    const swapped = {
      lstat,
      async open(path: string, flags: number) {
        // Replaces the file between the first look and the opening. The new one lacks the newline,
        // so its 43 bytes differ from the 44 seen before even if the system reuses the file
        // number.
        await rm(path)
        await writeFile(path, key, { mode: 0o600 })
        return open(path, flags)
      },
    }
    expect(await read({ files: swapped })).toBeNull()
    // Sets the modification time far back. The rewrite below puts the same 43 bytes into the same
    // file, so the times are what gives it away.
    await utimes(keyPath, 0, 0)
    const rewritten = {
      lstat,
      async open(path: string, flags: number) {
        const file = await open(path, flags)
        return {
          stat: (options: { bigint: true }) => file.stat(options),
          close: () => file.close(),
          async read(...args: [Buffer, number, number, number]) {
            // Runs after the first comparison has passed, so the one after reading has to notice
            // it.
            await writeFile(path, key)
            return file.read(...args)
          },
        }
      },
    }
    expect(await read({ files: rewritten })).toBeNull()
  })

  test('counts on Windows only after the access check of exactly this file', async () => {
    const { dev, ino } = await lstat(keyPath, { bigint: true })
    const checkAcl = vi.fn(async () => true)
    // This mode would be refused elsewhere. On Windows the mode and owner are skipped and the
    // access check decides instead.
    await chmod(keyPath, 0o644)
    expect(await read({ platform: 'win32', checkAcl })).toBe(key)
    expect(checkAcl).toHaveBeenCalledWith({ filePath: keyPath, dev: `${dev}`, ino: `${ino}` })
    checkAcl.mockResolvedValue(false)
    expect(await read({ platform: 'win32', checkAcl })).toBeNull()
  })
})

describe('the access check', () => {
  const file = { filePath: 'C:\\Users\\小明\\.morvia-ai-development\\test-login-key', dev: '7', ino: '9' }
  /** Runs `script` with Node in place of PowerShell. */
  const standIn = (script: string) =>
    vi.fn((_program: string, _args: string[], options: object) => spawn(process.execPath, ['-e', script], options))

  test('hands over the file through a pipe, in a clean environment', async () => {
    // The inner stringify makes the expected JSON, the outer one turns it into a literal for the
    // script, so backslashes and Chinese characters survive. Parsing the received text first makes
    // its way of escaping irrelevant.
    const start = standIn(`
      let text = ''
      process.stdin.on('data', chunk => (text += chunk)).on('end', () => {
        const same = JSON.stringify(JSON.parse(text)) === ${JSON.stringify(JSON.stringify(file))}
        process.stdout.write(same ? 'SAFE' : 'UNSAFE')
      })`)
    expect(await checkWindowsAcl(file, { spawn: start })).toBe(true)
    const [program, args, options] = start.mock.calls[0] ?? []
    expect(program).toBe('C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe')
    // Windows limits a command line to 32,767 characters, and the arguments have to fit.
    expect(args?.join(' ').length).toBeLessThan(32_000)
    expect(options).toMatchObject({
      windowsHide: true,
      env: {
        SystemRoot: 'C:\\Windows',
        PATH: 'C:\\Windows\\System32;C:\\Windows\\System32\\WindowsPowerShell\\v1.0',
        PSModulePath: 'C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\Modules',
      },
    })
    // The match above tolerates further variables; the count makes sure that none is inherited.
    expect(Object.keys((options as { env: object }).env)).toHaveLength(6)
  })

  test.each([
    `process.stdout.write('UNSAFE')`,
    `process.stdout.write('SAFE\\n')`,
    `process.stdout.write('SAFE'); process.stderr.write(' ')`,
    `process.stdout.write('SAFE'); process.exitCode = 1`,
    `process.stdout.write('SAFE'); process.kill(process.pid)`,
  ])('takes anything but the bare word for unsafe: %s', async answer => {
    // Answers after the input has ended, so the outcome depends on the answer and not on a broken
    // pipe.
    const start = standIn(`process.stdin.resume().on('end', () => { ${answer} })`)
    expect(await checkWindowsAcl(file, { spawn: start })).toBe(false)
  })

  test('starts nothing for a path or number that Windows could read differently', async () => {
    const start = standIn('')
    // In order: a network share, a parent folder, forward slashes, a folder ending in a space, a
    // name ending in a dot, an alternate data stream and a line break.
    const paths = [
      '\\\\host\\c$\\key',
      'C:\\a\\..\\key',
      'C:/a/key',
      'C:\\a \\key',
      'C:\\key.',
      'C:\\key:x',
      'C:\\a\nb',
    ]
    // The first number is one above the 32-bit maximum, the second has a leading zero, and a file
    // index of 0 is not accepted.
    const wrong = [...paths.map(filePath => ({ filePath })), { dev: '4294967296' }, { dev: '07' }, { ino: '0' }]
    for (const more of wrong) expect(await checkWindowsAcl({ ...file, ...more }, { spawn: start })).toBe(false)
    expect(await checkWindowsAcl(file, { spawn: start, timeoutMs: 5001 })).toBe(false)
    expect(start).not.toHaveBeenCalled()
  })
})
