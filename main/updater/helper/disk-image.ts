/*
 * Takes the new macOS bundle out of its disk image: attaches the image read-only, compares the
 * bundle's manifest and identifier with the expected release, copies it to `next` and detaches the
 * image. While the image is attached, `traces.mount` holds its mount point, so that a failure in
 * between leaves a record of what is still to be detached.
 */
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import type { UpdateSystem } from '../system.ts'
import { must, type Preparation, type Staged } from './contract.ts'
import { installedManifest } from './places.ts'

const HDIUTIL = '/usr/bin/hdiutil'

/** Copies the new bundle out of its disk image, once it has proved to be the released one. */
export async function stageImage({ plan, version, next }: Staged, preparation: Preparation): Promise<void> {
  const { system, settings, traces, signal } = preparation
  const { run } = system
  const attached = await run(HDIUTIL, ['attach', '-readonly', '-nobrowse', '-plist', plan.file])
  const mount = await mountPoint(attached, join(plan.cache, 'mount.plist'), system)
  must(mount !== null, 'MOUNT_FAILED')
  // Recorded before the abort check and the later steps, since each of them can throw while the
  // image is attached.
  traces.mount = mount
  signal.throwIfAborted()

  const bundle = join(mount, `${settings.productName}.app`)
  const manifest = await installedManifest(bundle, 'darwin')
  const plist = join(bundle, 'Contents/Info.plist')
  const identifier = await run('/usr/libexec/PlistBuddy', ['-c', 'Print :CFBundleIdentifier', plist])
  const isReleased =
    manifest.name === settings.packageName &&
    manifest.version === version &&
    manifest.testLoginPackage === false &&
    identifier.trim() === settings.applicationId
  must(isReleased, 'WRONG_BUNDLE')

  const checkSignature = (path: string) => run('/usr/bin/codesign', ['--verify', '--deep', '--strict', path])
  await checkSignature(bundle)
  await run('/usr/bin/ditto', [bundle, next])
  // The copy is checked as well, because the first check says nothing about damage done while
  // copying.
  await checkSignature(next)
  await run(HDIUTIL, ['detach', mount])
  // Cleared only after detaching has succeeded; if that fails, the record stays.
  traces.mount = null
}

/** The system's own tool reads the property list, from a file that is gone afterwards. */
async function mountPoint(attached: string, file: string, { run }: UpdateSystem): Promise<string | null> {
  await writeFile(file, attached, { mode: 0o600 })
  try {
    const text = await run('/usr/bin/plutil', ['-extract', 'system-entities', 'json', '-o', '-', file])
    const entities: unknown = JSON.parse(text)
    const points = Array.isArray(entities) ? entities.filter(isRecord).map(entity => entity['mount-point']) : []
    // An attached image can list entities without a mount point, such as its partition map; the
    // first non-empty one counts, and null becomes MOUNT_FAILED.
    return points.find((point): point is string => typeof point === 'string' && point !== '') ?? null
  } finally {
    await rm(file, { force: true })
  }
}
