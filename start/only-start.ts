import { join } from 'node:path'
import { product } from '#common/product.ts'
import { systemFolders } from '#platform/shell/chromium/folders.ts'
import { takeInstance, tellInstance } from '#platform/shell/chromium/instance.ts'
import { cloudFolder, folders } from './settings.ts'

/**
 * Keeps the local cloud's folder for this process, before anything is built. False: an earlier start has it,
 * whose window now comes forward.
 */
export async function isOnlyStart(): Promise<boolean> {
  if (await takeInstance(cloudFolder(process.env), () => {})) return true
  const { appData } = folders(process.env) ?? systemFolders()
  await tellInstance(join(appData, product.userDataFolder))
  return false
}
