/** Reads and verifies the folder of one release. */
import { lstat, readdir, readFile, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { requireThat } from '../releases.ts'
import { LIMITS, type ReleaseFile, safePath, sha } from './contract.ts'

/** A file with its content. */
export type Entry = { path: string; bytes: Uint8Array }

export const isRealFolder = async (path: string) => (await lstat(path)).isDirectory()

/** Visits everything in the folder except subfolders themselves; paths are relative, with "/" as separator. */
async function walk(root: string, visit: (path: string, isFile: boolean) => Promise<void>, below = ''): Promise<void> {
  for (const entry of await readdir(join(root, below), { withFileTypes: true })) {
    const path = below + entry.name
    requireThat(!entry.isSymbolicLink(), 'SYMLINK_RESOURCE')
    if (entry.isDirectory()) await walk(root, visit, `${path}/`)
    else await visit(path, entry.isFile())
  }
}

export const fits = (bytes: Uint8Array, row: Pick<ReleaseFile, 'bytes' | 'sha256'>) =>
  bytes.length === row.bytes && sha(bytes) === row.sha256

/** Temporary failures: too many open files, or a file that another program holds. */
const PASSING = ['EMFILE', 'ENFILE', 'EAGAIN', 'EBUSY', 'ENOMEM']

/**
 * Converts failures to null, for damaged files and releases. Temporary ones are rethrown, since nothing may be banned
 * for them.
 */
export function nullIfDamaged(error: unknown): null {
  if (PASSING.includes(codeOf(error) ?? '')) throw error
  return null
}

/** The file's bytes; null when they don't match the manifest. */
export async function readListed(file: string, row: ReleaseFile): Promise<Buffer<ArrayBuffer> | null> {
  if ((await lstat(file)).size !== row.bytes) return null
  const bytes = await readFile(file)
  return fits(bytes, row) ? bytes : null
}

/** For publishing: the files of a folder, sorted by path. */
export async function inventory(root: string): Promise<Entry[]> {
  requireThat(await isRealFolder(root), 'UNSAFE_DIRECTORY')
  const paths: string[] = []
  await walk(root, async (path, isFile) => {
    requireThat(isFile && safePath(path), 'UNSAFE_RESOURCE')
    paths.push(path)
    requireThat(paths.length <= LIMITS.files, 'TOO_MANY_FILES')
  })
  const entries: Entry[] = []
  for (const path of paths.sort()) entries.push({ path, bytes: await readFile(join(root, path)) })
  return entries
}

/** The manifest's rows for these files. */
export const fileRows = (entries: readonly Entry[]): ReleaseFile[] =>
  entries.map(({ path, bytes }) => ({ path, bytes: bytes.length, sha256: sha(bytes) }))

/** The full check: the folder holds exactly the manifest's files. */
export async function verifyTree(root: string, files: readonly ReleaseFile[]): Promise<void> {
  requireThat(await isRealFolder(root), 'UNSAFE_DIRECTORY')
  const rows = new Map(files.map(row => [row.path, row]))
  let found = 0
  await walk(root, async (path, isFile) => {
    const row = isFile && rows.get(path)
    requireThat(row, 'RESOURCE_SET_MISMATCH')
    requireThat(await readListed(join(root, path), row), 'RESOURCE_CHECKSUM_MISMATCH')
    found++
  })
  requireThat(found === rows.size, 'RESOURCE_SET_MISMATCH')
}

/** The quick check at a start verifies the entry page alone. Other files are verified when the page requests them. */
export async function verifyBoot(root: string, files: readonly ReleaseFile[]): Promise<void> {
  const entry = join(root, 'index.html')
  requireThat(
    (await isRealFolder(root)) &&
      !(await lstat(entry)).isSymbolicLink() &&
      (await realpath(entry)) === join(await realpath(root), 'index.html'),
    'SYMLINK_RESOURCE',
  )
  const row = files.find(({ path }) => path === 'index.html')
  requireThat(row && (await readListed(entry, row)), 'RESOURCE_CHECKSUM_MISMATCH')
}
