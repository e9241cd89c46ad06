import { constants } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { posix, win32 } from 'node:path'
import { isWhole } from '#common/checks.ts'
import { runPowerShell, type Spawn, windowsPowerShell } from '#platform/node/index.ts'
import { keyCheckScript } from './windows/key-check-script.ts'

const MAX_KEY_BYTES = 128
const ACL_TIMEOUT_MS = 5000
const MAX_ACL_OUTPUT_BYTES = 64
const MAX_PATH_LENGTH = 4096

export const isTestLoginKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{43}$/.test(value)

/** Everything by which a file is known to be the same, untouched one. */
const identity = ['dev', 'ino', 'mode', 'nlink', 'uid', 'size', 'mtimeNs', 'ctimeNs', 'birthtimeNs'] as const
type Identity = Record<(typeof identity)[number], bigint>
type Status = Identity & { isFile(): boolean }

export type KeyOptions = {
  testLoginPackage: unknown
  keyPath: string | (() => string)
  platform?: string
  files?: {
    lstat(path: string, options: { bigint: true }): Promise<Status>
    open(path: string, flags: number): Promise<KeyFile>
  }
  flags?: { O_NOFOLLOW?: number; O_NONBLOCK?: number }
  /** The current user's id; missing where the system has none. */
  getuid?: (() => number) | undefined
  checkAcl?: typeof checkWindowsAcl
}

type KeyFile = Pick<FileHandle, 'read' | 'close'> & { stat(options: { bigint: true }): Promise<Status> }

/**
 * The key that lets this machine sign in without a text message; null unless this is a test package
 * and the file can be reached by nobody but the current user.
 */
export async function readTestLoginKey(options: KeyOptions): Promise<string | null> {
  if (options.testLoginPackage !== true) return null
  try {
    return await readKey(options)
  } catch {
    // Whatever is wrong with the file, the program goes on as if there were none.
    return null
  }
}

async function readKey(options: KeyOptions): Promise<string | null> {
  const { platform = process.platform, files = { lstat, open }, flags = constants } = options
  const { getuid = process.getuid, checkAcl = checkWindowsAcl } = options
  const windows = platform === 'win32'
  const path = typeof options.keyPath === 'function' ? options.keyPath() : options.keyPath
  if (!isKeyPath(path, windows ? win32 : posix)) return null

  const uid = getuid?.()
  const isOwnersAlone = (status: Status) =>
    uid !== undefined && status.uid === BigInt(uid) && (status.mode & 0o7777n) === 0o600n
  const fits = (status: Status) => isKeyFile(status) && (windows || isOwnersAlone(status))

  const named = await files.lstat(path, { bigint: true })
  if (!fits(named)) return null
  const { O_NOFOLLOW = 0, O_NONBLOCK = 0 } = flags
  if (!windows && !(O_NOFOLLOW && O_NONBLOCK)) return null
  const file = await files.open(path, constants.O_RDONLY | O_NOFOLLOW | O_NONBLOCK)

  const buffer = Buffer.alloc(MAX_KEY_BYTES + 1)
  try {
    const opened = await file.stat({ bigint: true })
    const isSame = (status: Status) => fits(status) && identity.every(field => status[field] === opened[field])
    /** Whether the path still leads to the opened file and nobody has touched it. */
    const isUnchanged = async () =>
      isSame(await files.lstat(path, { bigint: true })) && isSame(await file.stat({ bigint: true }))

    if (!isSame(named)) return null
    if (windows && !(await checkAcl({ filePath: path, dev: `${opened.dev}`, ino: `${opened.ino}` }))) return null
    if (!(await isUnchanged())) return null
    const size = await readWhole(file, buffer)
    if (size > MAX_KEY_BYTES || BigInt(size) !== opened.size || !(await isUnchanged())) return null
    const key = buffer.toString('utf8', 0, size).trim()
    return isTestLoginKey(key) ? key : null
  } finally {
    buffer.fill(0)
    await file.close()
  }
}

function isKeyPath(path: unknown, rules: typeof posix): path is string {
  return (
    typeof path === 'string' &&
    path.length <= MAX_PATH_LENGTH &&
    !path.includes('\0') &&
    rules.isAbsolute(path) &&
    rules.basename(path) === 'test-login-key'
  )
}

function isKeyFile(status: Status): boolean {
  return (
    status.isFile() &&
    identity.every(field => typeof status[field] === 'bigint') &&
    status.ino > 0n &&
    status.nlink === 1n &&
    status.size >= 1n &&
    status.size <= BigInt(MAX_KEY_BYTES)
  )
}

/** Reads from the start to the end of the file, or until the buffer is full. */
async function readWhole(file: KeyFile, buffer: Buffer): Promise<number> {
  for (let size = 0; ; ) {
    const room = buffer.length - size
    const { bytesRead } = await file.read(buffer, size, room, size)
    if (!isWhole(bytesRead, 0, room)) throw new Error('The read count lies outside the buffer')
    size += bytesRead
    if (bytesRead === 0 || size === buffer.length) return size
  }
}

/** Whether Windows lets nobody but the current user, the system and administrators reach exactly this file. */
export async function checkWindowsAcl(
  { filePath, dev, ino }: { filePath: string; dev: string; ino: string },
  { spawn, timeoutMs = ACL_TIMEOUT_MS }: { spawn?: Spawn; timeoutMs?: number } = {},
): Promise<boolean> {
  const root = process.env.SystemRoot ?? process.env.WINDIR ?? 'C:\\Windows'
  const sound =
    isPlainWindowsPath(filePath) &&
    isDecimal(dev, 0n, 0xffff_ffffn) &&
    isDecimal(ino, 1n, 0xffff_ffff_ffff_ffffn) &&
    /^[A-Za-z]:\\Windows$/i.test(root) &&
    isWhole(timeoutMs, 1, ACL_TIMEOUT_MS)
  if (!sound) return false

  const { system, folder, program } = windowsPowerShell(root)
  const env = {
    SystemRoot: root,
    WINDIR: root,
    TEMP: tmpdir(),
    TMP: tmpdir(),
    PATH: `${system};${folder}`,
    PSModulePath: win32.join(folder, 'Modules'),
  }
  const input = { filePath, dev, ino }
  const maxOutput = MAX_ACL_OUTPUT_BYTES
  return runPowerShell({ program, script: keyCheckScript, input, env, timeoutMs, maxOutput, strict: true, spawn }).then(
    answer => answer === 'SAFE',
    () => false,
  )
}

/** From the drive's root, without streams, aliases or anything that Windows would read differently. */
function isPlainWindowsPath(path: unknown): path is string {
  return (
    typeof path === 'string' &&
    path.length <= MAX_PATH_LENGTH &&
    /^[A-Za-z]:\\[^:\0\r\n]+$/.test(path) &&
    !/[ .](?:\\|$)/.test(path) &&
    win32.normalize(path) === path
  )
}

function isDecimal(value: unknown, least: bigint, most: bigint): boolean {
  if (typeof value !== 'string' || !/^(?:0|[1-9]\d{0,19})$/.test(value)) return false
  const number = BigInt(value)
  return number >= least && number <= most
}
