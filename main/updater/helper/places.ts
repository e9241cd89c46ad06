import { readFile } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import { isRecord } from '#common/checks.ts'

/** True for `root` itself and for all that lies below it. */
export function inside(root: string, file: string): boolean {
  const path = relative(root, file)
  // Between two drives of Windows there is no relative path.
  return path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}

/** The package manifest of an installed program: a macOS bundle, elsewhere the folder of its executable. */
export async function installedManifest(root: string, platform: string) {
  const app = platform === 'darwin' ? 'Contents/Resources/app' : 'resources/app'
  const manifest: unknown = JSON.parse(await readFile(join(root, app, 'package.json'), 'utf8'))
  return isRecord(manifest) ? manifest : {}
}
