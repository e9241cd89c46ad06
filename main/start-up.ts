import { join } from 'node:path'
import { Failure } from '#common/failure.ts'
import { product } from '#common/product.ts'
import type { DesktopShell, OnSecondLaunch } from '#platform/shell/index.ts'
import { specialDataFolder } from './program/data-folder.ts'
import { receiveHandoff } from './updater/handoff.ts'
import type { UpdateSystem } from './updater/system.ts'
import type { WebFiles, WebSettings } from './web-loader/loader.ts'

/** What ships with the program. */
export type ProgramFiles = {
  manifest: { productName: string; version: string; testLoginPackage: boolean }
  webSettings: WebSettings
  web: WebFiles
  bridge: string
  icon: string
  /** The folder with the release configuration and the update helper. */
  updater: string
}

export type Program = { shell: DesktopShell; system: UpdateSystem; readFiles(): ProgramFiles; process: NodeJS.Process }

/** Runs the program until its process ends. A failed start ends it with exit code 1. */
export async function startProgram(program: Program): Promise<void> {
  try {
    await start(program)
  } catch (error) {
    console.error('客户端启动失败')
    if (program.process.env.DOVREL_DEVELOPMENT === '1') console.error(error instanceof Failure ? error.message : error)
    await program.shell.exit(1)
  }
}

/**
 * This file's static imports are only what the browser's start depends on; everything else is imported while the
 * browser starts, which takes longer.
 */
async function start({ shell, system, readFiles, process }: Program): Promise<void> {
  const { argv, env, platform } = process
  const merchantCardFlag = argv.indexOf('--morvia-render-card')
  if (merchantCardFlag >= 0) {
    const cards = await import('./helper/cards/index.ts')
    return cards.run(shell, argv[merchantCardFlag + 1])
  }

  const files = readFiles()
  const { productName, version, testLoginPackage } = files.manifest
  const remoteInterface = files.webSettings.enabled === true
  if (remoteInterface) shell.declareScheme(product.scheme)

  shell.describe({ name: platform === 'darwin' ? product.legacyMacName : productName })
  // The single-instance lock uses the ordinary folder, so that launches with a special one compete for it, too.
  shell.setUserData(join(shell.folders.appData, product.userDataFolder))
  // A second launch may come before there is a window: the hand-over alone can take seconds.
  let onSecondLaunch: OnSecondLaunch = () => 'shown'
  if (!(await shell.single(() => onSecondLaunch()))) return shell.exit(0)

  const special = specialDataFolder({ argv, env, testPackage: testLoginPackage, userId: process.getuid?.() })
  if (special) shell.setUserData(special)
  const { userData } = shell.folders
  // From here on a terminate signal must end the browser as well. There is nothing to save yet.
  let onTerminate = (): void => void shell.exit(0)
  process.on('SIGTERM', () => onTerminate())
  const shellReady = shell.ready()
  // Awaited below; marks the rejection as handled until then.
  shellReady.catch(() => {})
  const updateHandoff = await receiveHandoff(version, { argv, input: process.stdin })
  if (updateHandoff && updateHandoff.userData !== userData) throw new Error('更新数据目录不符')

  await shell.launched
  const { assemble } = await import('./assembly.ts').catch(error => {
    // A part of the installation is missing or damaged: its name is logged in every run.
    console.error(error)
    throw error
  })
  await assemble({
    shell,
    system,
    process,
    files,
    shellReady,
    updateHandoff,
    onSecondLaunch(listener) {
      onSecondLaunch = listener
    },
    onTerminate(listener) {
      onTerminate = listener
    },
  })
}
