/*
 * Reads a sign-in key from a file, provided that the file demonstrably belongs to the current user
 * alone and stays the same from the first look to the last. The path is checked first, then the
 * file behind it is looked at, opened and compared with what was seen, and compared again before
 * and after reading. Outside Windows the owner and mode decide about access; on Windows a
 * PowerShell script does, which gets the volume and file number of the opened file. Any failure on
 * the way turns into null or false, so callers can't tell an unusable file from a missing one.
 */
import { constants } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { posix, win32 } from 'node:path'
import { isWhole } from '#common/checks.ts'
import { readText, runPowerShell, type Spawn, silence, windowsPowerShell, writeAnswer } from '#platform/node/index.ts'

/**
 * Leaves room for white space around the 43 characters of a key. The PowerShell script repeats
 * this limit and the one for paths, so they have to change together.
 */
const MAX_KEY_BYTES = 128
/**
 * Both the default and the longest time that a caller may ask for.
 */
const ACL_TIMEOUT_MS = 5000
const MAX_ACL_OUTPUT_BYTES = 64
const MAX_PATH_LENGTH = 4096

/**
 * The pattern has no multiline flag, so a key with a newline at its end fails; the reader trims
 * before it asks.
 */
export const isTestLoginKey = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{43}$/.test(value)

/** The file attributes that are compared to detect a file that was swapped between two checks. */
const identity = ['dev', 'ino', 'mode', 'nlink', 'uid', 'size', 'mtimeNs', 'ctimeNs', 'birthtimeNs'] as const
/**
 * Bigints keep large file numbers exact, and the times in nanoseconds exist only in that form of
 * the status.
 */
type Identity = Record<(typeof identity)[number], bigint>
type Status = Identity & { isFile(): boolean }

/**
 * The first two fields come from the caller. The others default to the running system and can be
 * replaced to reach single checks.
 */
export type KeyOptions = {
  testLoginPackage: unknown
  keyPath: string | (() => string)
  platform?: string
  files?: {
    lstat(path: string, options: { bigint: true }): Promise<Status>
    open(path: string, flags: number): Promise<KeyFile>
  }
  /**
   * Outside Windows both must be present and not zero, or no file is opened.
   */
  flags?: { O_NOFOLLOW?: number; O_NONBLOCK?: number }
  /** The current user's id; missing where the system has none. */
  getuid?: (() => number) | undefined
  checkAcl?: typeof checkWindowsAcl
}

type KeyFile = Pick<FileHandle, 'read' | 'close'> & { stat(options: { bigint: true }): Promise<Status> }

/**
 * The key that lets this machine sign in without a text message; null unless this is a test package and only the
 * current user can access the file.
 */
export async function readTestLoginKey(options: KeyOptions): Promise<string | null> {
  // Compares with `true` itself, so 'true' or 1 count as no. It comes before anything touches the
  // path, which may be a function.
  if (options.testLoginPackage !== true) return null
  try {
    // The `await` is needed: without it a rejected promise would leave the function past the catch
    // block.
    return await readKey(options)
  } catch {
    // An unusable key file counts as a missing one.
    return null
  }
}

/**
 * The order of steps matters: a status is taken by name, then by handle, and the two must agree
 * before anything is read. A check by name alone would say nothing about the file that was really
 * opened.
 */
async function readKey(options: KeyOptions): Promise<string | null> {
  const { platform = process.platform, files = { lstat, open }, flags = constants } = options
  const { getuid = process.getuid, checkAcl = checkWindowsAcl } = options
  const windows = platform === 'win32'
  // A function is called here, inside the caller's try block, so one that throws counts as a
  // missing key.
  const path = typeof options.keyPath === 'function' ? options.keyPath() : options.keyPath
  if (!isKeyPath(path, windows ? win32 : posix)) return null

  const uid = getuid?.()
  // The mask keeps the permission and special bits and drops the file type: 0o100600 becomes 0o600
  // and passes, 0o100640 becomes 0o640 and fails. On a system without user ids nothing passes.
  const isOwnersAlone = (status: Status) =>
    uid !== undefined && status.uid === BigInt(uid) && (status.mode & 0o7777n) === 0o600n
  const fits = (status: Status) => isKeyFile(status) && (windows || isOwnersAlone(status))

  // Looks at the name itself, so a symbolic link is seen as a link and fails the test for a
  // regular file.
  const named = await files.lstat(path, { bigint: true })
  if (!fits(named)) return null
  const { O_NOFOLLOW = 0, O_NONBLOCK = 0 } = flags
  // Node lacks these flags on Windows, where they stay 0. Elsewhere a missing one means that the
  // opening below couldn't be guarded.
  if (!windows && !(O_NOFOLLOW && O_NONBLOCK)) return null
  // The name may have changed since the look above. O_NOFOLLOW makes the opening fail if it is a
  // link by now, and O_NONBLOCK keeps it from hanging on a pipe.
  const file = await files.open(path, constants.O_RDONLY | O_NOFOLLOW | O_NONBLOCK)

  // One byte more than allowed, so that a file that has grown shows up as 129 bytes read instead
  // of looking complete at 128.
  const buffer = Buffer.alloc(MAX_KEY_BYTES + 1)
  try {
    // The reference for all later comparisons. It comes from the handle, which stays with this
    // file even if the name is given to another.
    const opened = await file.stat({ bigint: true })
    const isSame = (status: Status) => fits(status) && identity.every(field => status[field] === opened[field])
    /** Whether the path still leads to the opened file, unmodified. */
    const isUnchanged = async () =>
      isSame(await files.lstat(path, { bigint: true })) && isSame(await file.stat({ bigint: true }))

    // Catches a file that was exchanged between the look and the opening.
    if (!isSame(named)) return null
    // Passes the numbers of the opened file, so the script can tell whether the path leads it to
    // the same one.
    if (windows && !(await checkAcl({ filePath: path, dev: `${opened.dev}`, ino: `${opened.ino}` }))) return null
    // Looks again because the access check takes time in another process, during which the file
    // could be replaced or modified.
    if (!(await isUnchanged())) return null
    const size = await readWhole(file, buffer)
    // The count must match the size seen at opening, such as 44 for a key with a newline. The last
    // comparison notices a rewrite of equal length by its times.
    if (size > MAX_KEY_BYTES || BigInt(size) !== opened.size || !(await isUnchanged())) return null
    const key = buffer.toString('utf8', 0, size).trim()
    return isTestLoginKey(key) ? key : null
  } finally {
    // Runs on success and failure alike, and before closing, which may itself fail. The returned
    // key is a string of its own, so clearing the buffer doesn't affect it.
    buffer.fill(0)
    await file.close()
  }
}

/**
 * The rules are those of the given platform, not of the running one. A relative path is refused,
 * as it would depend on the working directory, and so is any other file name.
 */
function isKeyPath(path: unknown, rules: typeof posix): path is string {
  return (
    typeof path === 'string' &&
    path.length <= MAX_PATH_LENGTH &&
    !path.includes('\0') &&
    rules.isAbsolute(path) &&
    rules.basename(path) === 'test-login-key'
  )
}

/**
 * Requiring a link count of 1 rules out a second name through which the same content could be
 * reached. The type test guards against file functions that return plain numbers, which would fail
 * the comparisons with bigints.
 */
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
  // `size` is both the count so far and the position of the next read, so short reads continue
  // where they stopped. For 44 bytes the first read may bring all of them; the next brings 0 and
  // ends the loop.
  for (let size = 0; ; ) {
    const room = buffer.length - size
    const { bytesRead } = await file.read(buffer, size, room, size)
    // A count outside this range would move the position wrongly or past the buffer, so it ends
    // the attempt.
    if (!isWhole(bytesRead, 0, room)) throw new Error('The read count lies outside the buffer')
    size += bytesRead
    if (bytesRead === 0 || size === buffer.length) return size
  }
}

/** Whether only the current user, the system and administrators have access to exactly this file on Windows. */
export async function checkWindowsAcl(
  { filePath, dev, ino }: { filePath: string; dev: string; ino: string },
  { spawn, timeoutMs = ACL_TIMEOUT_MS }: { spawn?: Spawn; timeoutMs?: number } = {},
): Promise<boolean> {
  // The fallback applies only when neither variable is set. A value other than a Windows folder
  // directly under a drive makes the check below fail.
  const root = process.env.SystemRoot ?? process.env.WINDIR ?? 'C:\\Windows'
  // The number ranges match the unsigned 32-bit and 64-bit types that the script parses into. The
  // input is checked here and again in the script, so a change to one set of rules needs the
  // other.
  const sound =
    isPlainWindowsPath(filePath) &&
    isDecimal(dev, 0n, 0xffff_ffffn) &&
    isDecimal(ino, 1n, 0xffff_ffff_ffff_ffffn) &&
    /^[A-Za-z]:\\Windows$/i.test(root) &&
    isWhole(timeoutMs, 1, ACL_TIMEOUT_MS)
  // Returns before any process is started.
  if (!sound) return false

  const { system, folder, program } = windowsPowerShell(root)
  // Built from scratch instead of copied, so inherited variables can't steer PowerShell. The
  // module path names just the folder that belongs to the system's own PowerShell.
  const env = {
    SystemRoot: root,
    WINDIR: root,
    TEMP: tmpdir(),
    TMP: tmpdir(),
    PATH: `${system};${folder}`,
    PSModulePath: win32.join(folder, 'Modules'),
  }
  // The values travel as input, not as part of the script text, so quotes or dollar signs in a
  // path can't be read as code.
  const input = { filePath, dev, ino }
  const maxOutput = MAX_ACL_OUTPUT_BYTES
  // One exact word means yes. Other output and a rejected run, for instance after a timeout, both
  // end in false.
  return runPowerShell({ program, script: keyCheckScript, input, env, timeoutMs, maxOutput, strict: true, spawn }).then(
    answer => answer === 'SAFE',
    () => false,
  )
}

/**
 * An absolute path in normal form, without alternate data streams or trailing dots and spaces, which Windows ignores.
 */
function isPlainWindowsPath(path: unknown): path is string {
  // The dot rule already refuses `..` as a folder. Normalising catches what the patterns let
  // through: C:\a/key becomes C:\a\key and therefore differs, as does a path with a doubled
  // backslash.
  return (
    typeof path === 'string' &&
    path.length <= MAX_PATH_LENGTH &&
    /^[A-Za-z]:\\[^:\0\r\n]+$/.test(path) &&
    !/[ .](?:\\|$)/.test(path) &&
    win32.normalize(path) === path
  )
}

/**
 * Allows one spelling per number, so '07' fails while '0' passes if the range includes it. Twenty
 * digits are enough for the largest 64-bit value, 18446744073709551615.
 */
function isDecimal(value: unknown, least: bigint, most: bigint): boolean {
  if (typeof value !== 'string' || !/^(?:0|[1-9]\d{0,19})$/.test(value)) return false
  // A plain number would round values above 2^53 and could let one just outside the range pass.
  const number = BigInt(value)
  return number >= least && number <= most
}

/**
 * Reads {filePath, dev, ino} and writes SAFE when only the current user, the system and administrators can reach
 * exactly that file, else UNSAFE. It never writes an access list, a user or an error.
 */
const keyCheckScript = String.raw`${silence}
$answer = 'UNSAFE'
$file = $null
try {
${readText}
  if ($text.Length -gt 8192) { throw 'length' }
  $request = ConvertFrom-Json $text
  foreach ($name in 'filePath', 'dev', 'ino') {
    if ($request.$name -isnot [string]) { throw 'input' }
  }

  $path = $request.filePath
  if ($path.Length -gt 4096) { throw 'path' }
  if ($path -cnotmatch '^[A-Za-z]:\\[^:\x00\r\n]+\z') { throw 'path' }
  if ($path -cmatch '[ .](\\|\z)') { throw 'path' }
  if (-not [string]::Equals([IO.Path]::GetFullPath($path), $path, [StringComparison]::Ordinal)) { throw 'path' }
  if ($request.dev -cnotmatch '^[0-9]{1,10}\z') { throw 'dev' }
  if ($request.ino -cnotmatch '^[0-9]{1,20}\z') { throw 'ino' }
  $dev = [uint32]::Parse($request.dev)
  $ino = [uint64]::Parse($request.ino)
  if ($ino -eq 0) { throw 'ino' }

  # No link and no junction anywhere on the way, up to the drive's root.
  $place = $path
  while ($place) {
    if (([int] [IO.File]::GetAttributes($place) -band 0x400) -ne 0) { throw 'link' }
    $place = [IO.Path]::GetDirectoryName($place)
  }

  Add-Type -TypeDefinition @'
using System.IO;
using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

public static class KeyFile {
  [StructLayout(LayoutKind.Sequential)]
  public struct Information {
    public uint Attributes;
    public uint CreatedLow;
    public uint CreatedHigh;
    public uint AccessedLow;
    public uint AccessedHigh;
    public uint WrittenLow;
    public uint WrittenHigh;
    public uint Volume;
    public uint SizeHigh;
    public uint SizeLow;
    public uint Links;
    public uint IndexHigh;
    public uint IndexLow;
    public ulong Index { get { return ((ulong) IndexHigh << 32) | IndexLow; } }
  }

  [DllImport("kernel32.dll", SetLastError = true)]
  private static extern bool GetFileInformationByHandle(SafeFileHandle file, out Information information);

  public static Information Look(SafeFileHandle file) {
    Information information;
    if (!GetFileInformationByHandle(file, out information)) throw new IOException();
    return information;
  }
}
'@

  # Sharing for reading only: nobody can write, rename or replace the file while it is looked at.
  $file = [IO.File]::Open($path, [IO.FileMode]::Open, [IO.FileAccess]::Read, [IO.FileShare]::Read)
  $seen = [KeyFile]::Look($file.SafeFileHandle)
  if ($seen.Volume -ne $dev) { throw 'volume' }
  if ($seen.Index -ne $ino) { throw 'index' }
  if ($seen.Links -ne 1) { throw 'links' }
  # Neither a reparse point nor a folder.
  if (($seen.Attributes -band 0x410) -ne 0) { throw 'kind' }
  if ($seen.SizeHigh -ne 0 -or $seen.SizeLow -lt 1 -or $seen.SizeLow -gt 128) { throw 'size' }

  $sid = [Security.Principal.SecurityIdentifier]
  $me = [Security.Principal.WindowsIdentity]::GetCurrent().User.Value
  $access = $file.GetAccessControl()
  if ($access.GetOwner($sid).Value -cne $me) { throw 'owner' }
  if (-not $access.AreAccessRulesProtected) { throw 'inheritance' }

  $raw = [Security.AccessControl.RawSecurityDescriptor]::new($access.GetSecurityDescriptorBinaryForm(), 0)
  # Without any list, everybody may do everything.
  if ($null -eq $raw.DiscretionaryAcl) { throw 'list' }
  foreach ($entry in $raw.DiscretionaryAcl) {
    if ('AccessAllowed', 'AccessDenied' -cnotcontains [string] $entry.AceType) { throw 'entry' }
  }

  # The current user, the local system and the built-in administrators.
  $trusted = $me, 'S-1-5-18', 'S-1-5-32-544'
  $mine = 0
  foreach ($rule in $access.GetAccessRules($true, $true, $sid)) {
    $kind = [string] $rule.AccessControlType
    $who = $rule.IdentityReference.Value
    if ($kind -ceq 'Allow') {
      if ($trusted -cnotcontains $who) { throw 'rule' }
      if ($who -ceq $me) { $mine++ }
    } elseif ($kind -cne 'Deny') {
      throw 'rule'
    }
  }
  if ($mine -eq 0) { throw 'rule' }
  $answer = 'SAFE'
} catch {
  $answer = 'UNSAFE'
} finally {
  if ($null -ne $file) { $file.Dispose() }
}
${writeAnswer}
exit 0
`
