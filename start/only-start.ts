import { join } from 'node:path'
import { product } from '#common/product.ts'
import { systemFolders } from '#platform/shell/chromium/folders.ts'
import { takeInstance, tellInstance } from '#platform/shell/chromium/instance.ts'
import { cloudFolder, folders } from './settings.ts'

/**
 * Locks the local cloud's folder for this process, before anything is built. False: the program is already running, and
 * its window is brought to the front.
 */
export async function isOnlyStart(): Promise<boolean> {
  if (await takeInstance(cloudFolder(process.env), () => 'shown')) return true
  const { appData } = folders(process.env) ?? systemFolders()
  await tellInstance(join(appData, product.userDataFolder))
  return false
}
