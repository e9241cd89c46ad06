import { access, constants, cp, mkdtemp, readFile, realpath, rm, statfs, writeFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'
import { isRecord, isWhole } from '#common/checks.ts'
import { isFolder } from '#platform/node/index.ts'
import { requireThat } from '../../releases.ts'
import { newer, type ReleaseConfig, release, verified } from '../manifest.ts'
import type { UpdateSystem } from '../system.ts'
import type { HelperPlan } from './contract.ts'

/** What has to be cleaned up when the update is abandoned: the staging folder and the mounted image. */
export type Leftovers = { stage: string | null; mount: string | null }

export type Preparation = {
  system: UpdateSystem
  settings: ReleaseConfig
  leftovers: Leftovers
  /** Aborted when the program has disconnected. */
  signal: AbortSignal
}

/** The staged update, on the volume of the installation. */
export type Staged = {
  plan: HelperPlan
  /** The version that is installed. */
  version: string
  folder: string
  /** The backup of the old installation. On Windows it is copied here in advance. */
  previous: string
  /** The verified new bundle. macOS only. */
  next: string
}

const MIB = 1024 ** 2

/** Verifies the plan against the signed release and stages the new version. The installation itself stays untouched. */
export async function prepare(plan: HelperPlan, preparation: Preparation): Promise<Staged> {
  const { system, settings, leftovers, signal } = preparation
  const { platform, arch, currentVersion, installRoot } = plan
  requireThat(platform === system.platform && arch === system.arch && isWhole(plan.parentPid, 2), 'INVALID_PLAN')
  const { version, artifact } = release(plan.release, platform, arch, settings)
  requireThat(newer(version, currentVersion) && (await verified(plan.file, artifact)), 'INVALID_PACKAGE')
  requireThat(await hasValidPaths(plan), 'INVALID_INSTALL_ROOT')

  const parent = dirname(installRoot)
  await access(parent, constants.W_OK)
  const current = await installedManifest(installRoot, platform)
  const isCurrent = current.name === settings.packageName && current.version === currentVersion
  requireThat(isCurrent, 'INVALID_CURRENT_APPLICATION')
  const { bavail, bsize } = await statfs(parent)
  requireThat(bavail * bsize >= 5 * artifact.bytes + 256 * MIB, 'NOT_ENOUGH_SPACE')

  const folder = await mkdtemp(join(parent, '.morvia-update-'))
  leftovers.stage = folder
  const staged = { plan, version, folder, previous: join(folder, 'previous'), next: join(folder, 'next.app') }
  if (platform === 'darwin') {
    // A program that runs from its disk image can't be replaced.
    requireThat(installRoot.endsWith('.app') && !installRoot.startsWith('/Volumes/'), 'INSTALL_APPLICATION_FIRST')
    await stageImage(staged, preparation)
  } else {
    const executable = join(installRoot, `${settings.productName}.exe`)
    requireThat(plan.executable === executable, 'INVALID_WINDOWS_APPLICATION')
    const filter = () => !signal.aborted
    const copyOptions = { force: false, errorOnExist: true, verbatimSymlinks: true }
    await cp(installRoot, staged.previous, { recursive: true, ...copyOptions, filter })
  }
  return staged
}

async function hasValidPaths({ installRoot, userData, file, cache, executable }: HelperPlan): Promise<boolean> {
  const [root, data] = await Promise.all([realpath(installRoot), realpath(userData)])
  return (
    root === installRoot &&
    !inside(root, data) &&
    !inside(data, root) &&
    dirname(file) === cache &&
    inside(root, executable) &&
    (await isFolder(root))
  )
}

const HDIUTIL = '/usr/bin/hdiutil'

/** Mounts the disk image, verifies the new bundle and copies it. */
async function stageImage({ plan, version, next }: Staged, preparation: Preparation): Promise<void> {
  const { system, settings, leftovers, signal } = preparation
  const { run } = system
  const attached = await run(HDIUTIL, ['attach', '-readonly', '-nobrowse', '-plist', plan.file])
  const mount = await mountPoint(attached, join(plan.cache, 'mount.plist'), system)
  requireThat(mount !== null, 'MOUNT_FAILED')
  leftovers.mount = mount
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
  requireThat(isReleased, 'WRONG_BUNDLE')

  const checkSignature = (path: string) => run('/usr/bin/codesign', ['--verify', '--deep', '--strict', path])
  await checkSignature(bundle)
  await run('/usr/bin/ditto', [bundle, next])
  await checkSignature(next)
  await run(HDIUTIL, ['detach', mount])
  leftovers.mount = null
}

/** Parses the property list with the system's own tool, which needs a file. */
async function mountPoint(attached: string, file: string, { run }: UpdateSystem): Promise<string | null> {
  await writeFile(file, attached, { mode: 0o600 })
  try {
    const text = await run('/usr/bin/plutil', ['-extract', 'system-entities', 'json', '-o', '-', file])
    const entities: unknown = JSON.parse(text)
    const points = Array.isArray(entities) ? entities.filter(isRecord).map(entity => entity['mount-point']) : []
    return points.find((point): point is string => typeof point === 'string' && point !== '') ?? null
  } finally {
    await rm(file, { force: true })
  }
}

/** True for `root` itself and for all that lies below it. */
export function inside(root: string, file: string): boolean {
  const path = relative(root, file)
  // Between two drives, Windows has no relative path.
  return path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}

/** The package manifest of an installed program: a macOS bundle, elsewhere the folder of its executable. */
async function installedManifest(root: string, platform: string) {
  const app = platform === 'darwin' ? 'Contents/Resources/app' : 'resources/app'
  const manifest: unknown = JSON.parse(await readFile(join(root, app, 'package.json'), 'utf8'))
  return isRecord(manifest) ? manifest : {}
}
