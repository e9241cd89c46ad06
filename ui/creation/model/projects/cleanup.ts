import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { draftedProjects } from './drafts.ts'
import { collectHexIds, type KeyValueStore, storageKeys, workflowBrowserKey } from './storage.ts'

/** Local assets that still have to be deleted, by project. */
type CleanupLedger = Readonly<Record<string, unknown>>

const parsed = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return undefined
  }
}

export function readCleanupLedger(storage: Pick<KeyValueStore, 'getItem'>, userId: string): CleanupLedger {
  const ledger = parsed(storage.getItem(storageKeys.cleanup(userId)))
  return isRecord(ledger) ? ledger : {}
}

const isIdList = (value: unknown): value is string[] => Array.isArray(value) && [...value].every(isId)

/** The assets of a deleted work, from the cloud's answer. */
export function parseDeleteReceipt(receipt: unknown, projectId: string): string[] {
  const fits = isRecord(receipt) && receipt.deleted === true && receipt.project_id === projectId
  if (!fits || !isIdList(receipt.asset_ids)) throw new Error('删除回执异常，请刷新后重试')
  return receipt.asset_ids
}

/** Deletes the local data of a deleted project, and schedules the deletion of assets that no other project uses. */
export function forgetLocalProject(
  storage: KeyValueStore,
  userId: string,
  projectId: string,
  assetIds: readonly string[],
): void {
  if (![userId, projectId, ...assetIds].every(isId)) throw new Error('工程清理参数无效')
  const idsOf = (id: string) => collectHexIds(parsed(storage.getItem(storageKeys.projectDraft(userId, id))))
  const others = draftedProjects(storage, userId).filter(id => id !== projectId)
  const inUse = new Set(others.flatMap(id => [...idsOf(id)]))
  const unused = [...new Set([...assetIds, ...idsOf(projectId)])].filter(id => id !== projectId && !inUse.has(id))
  const ledger = { ...readCleanupLedger(storage, userId), [projectId]: unused }

  // The draft goes first: in a full storage there would be no room for the ledger.
  storage.removeItem(storageKeys.projectDraft(userId, projectId))
  storage.setItem(storageKeys.cleanup(userId), JSON.stringify(ledger))
  storage.setItem(storageKeys.deletedWork(userId, projectId), '1')
  storage.removeItem(storageKeys.unreadDraft(userId, projectId))
  storage.removeItem(workflowBrowserKey(userId, projectId))
  const selected = storageKeys.selectedProject(userId)
  if (storage.getItem(selected) === projectId) storage.removeItem(selected)
  const workflow = parsed(storage.getItem(workflowBrowserKey(userId)))
  if (isRecord(workflow) && workflow.projectId === projectId) storage.removeItem(workflowBrowserKey(userId))
}

const SLICE = 1000

/** Deletes the assets in the ledger. An entry stays until all of its assets are deleted; the next sign-in retries. */
export async function drainProjectCleanup(
  storage: KeyValueStore,
  userId: string,
  remove?: (input: { ownerId: string; projectId: string; ids: string[] }) => Promise<unknown>,
): Promise<void> {
  const entries = Object.entries(readCleanupLedger(storage, userId))
  if (entries.length === 0) return
  if (!remove) throw new Error('请更新桌面客户端后完成本机工程清理')
  for (const [projectId, ids] of entries) {
    if (!isId(projectId) || !isIdList(ids)) continue
    // One call even without ids: the project's folder is deleted, too.
    for (let at = 0; at === 0 || at < ids.length; at += SLICE)
      await remove({ ownerId: userId, projectId, ids: ids.slice(at, at + SLICE) })
    const { [projectId]: _, ...rest }: PlainRecord = readCleanupLedger(storage, userId)
    storage.setItem(storageKeys.cleanup(userId), JSON.stringify(rest))
  }
}
