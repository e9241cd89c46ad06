import { mkdirSync, realpathSync, statSync } from 'node:fs'
import { basename, isAbsolute, join } from 'node:path'
import { updateDataFlag, updateSessionFlag } from '../updater/handoff.ts'

/**
 * The user-data folder of a special launch, or null for the ordinary one: an update launch names the folder of the
 * version that it follows, a test package may be pointed at an acceptance folder of its own user.
 */
export function specialDataFolder({
  argv,
  env,
  testPackage,
  userId,
}: {
  argv: readonly string[]
  env: Readonly<Record<string, string | undefined>>
  testPackage: boolean
  userId: number | undefined
}): string | null {
  const flag = argv.indexOf(updateDataFlag)
  if (flag >= 0 && argv.includes(updateSessionFlag)) {
    const given = argv[flag + 1] ?? ''
    if (!isAbsolute(given)) throw new Error('更新数据目录无效')
    return realpathSync(given)
  }
  if (!testPackage || !env.MORVIA_UPDATE_QA_ROOT) return null
  const root = realpathSync(env.MORVIA_UPDATE_QA_ROOT)
  if (!basename(root).startsWith('morvia-update-qa-') || userId === undefined || statSync(root).uid !== userId)
    throw new Error('更新验收目录无效')
  const data = join(root, 'data')
  mkdirSync(data, { recursive: true })
  return data
}
