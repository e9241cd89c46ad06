import { access, constants, cp, mkdtemp, realpath, statfs } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isWhole } from '#common/checks.ts'
import { isFolder } from '#platform/node/index.ts'
import type { HelperPlan } from '../messages.ts'
import { newer, release, verified } from '../policy.ts'
import { must, type Preparation, type Staged } from './contract.ts'
import { stageImage } from './disk-image.ts'
import { inside, installedManifest } from './places.ts'

const MIB = 1024 ** 2

/** Holds the plan against the signed release and stages the new version. The installation itself stays untouched. */
export async function prepare(plan: HelperPlan, preparation: Preparation): Promise<Staged> {
  const { system, settings, traces, signal } = preparation
  const { platform, arch, currentVersion, installRoot } = plan
  must(platform === system.platform && arch === system.arch && isWhole(plan.parentPid, 2), 'INVALID_PLAN')
  const { version, artifact } = release(plan.release, platform, arch, settings)
  must(newer(version, currentVersion) && (await verified(plan.file, artifact)), 'INVALID_PACKAGE')
  must(await hasSoundPlaces(plan), 'INVALID_INSTALL_ROOT')

  const parent = dirname(installRoot)
  await access(parent, constants.W_OK)
  const current = await installedManifest(installRoot, platform)
  const isCurrent = current.name === settings.packageName && current.version === currentVersion
  must(isCurrent, 'INVALID_CURRENT_APPLICATION')
  const { bavail, bsize } = await statfs(parent)
  must(bavail * bsize >= 5 * artifact.bytes + 256 * MIB, 'NOT_ENOUGH_SPACE')

  const folder = await mkdtemp(join(parent, '.morvia-update-'))
  traces.stage = folder
  const staged = { plan, version, folder, previous: join(folder, 'previous'), next: join(folder, 'next.app') }
  if (platform === 'darwin') {
    // On a mounted image nothing can be replaced.
    must(installRoot.endsWith('.app') && !installRoot.startsWith('/Volumes/'), 'INSTALL_APPLICATION_FIRST')
    await stageImage(staged, preparation)
  } else {
    const executable = join(installRoot, `${settings.productName}.exe`)
    must(plan.executable === executable, 'INVALID_WINDOWS_APPLICATION')
    const filter = () => !signal.aborted
    const careful = { force: false, errorOnExist: true, verbatimSymlinks: true }
    await cp(installRoot, staged.previous, { recursive: true, ...careful, filter })
  }
  return staged
}

async function hasSoundPlaces({ installRoot, userData, file, cache, executable }: HelperPlan): Promise<boolean> {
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
