import { join } from 'node:path'
import { product } from '#common/product.ts'
import { pause } from '#common/waiting.ts'
import { systemFolders } from '#platform/shell/chromium/folders.ts'
import { takeInstance, tellInstance } from '#platform/shell/chromium/instance.ts'
import { cloudFolder, folders } from './settings.ts'

/** How long a start outlives its program at most, while it closes the local cloud. */
const CLOSING_MS = 3000

/**
 * Locks the local cloud's folder for this process, before anything is built, if need be after a start that is ending.
 * False: the program is already running, and its window is brought to the front.
 */
export async function isOnlyStart(): Promise<boolean> {
  const take = () => takeInstance(cloudFolder(process.env), () => 'shown')
  if (await take()) return true
  const { appData } = folders(process.env) ?? systemFolders()
  if (await tellInstance(join(appData, product.userDataFolder))) return false
  // Either the program is still being built, or it has ended and its start is about to.
  for (const end = Date.now() + CLOSING_MS; Date.now() < end; await pause(100)) if (await take()) return true
  return false
}
