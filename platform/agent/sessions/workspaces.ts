/*
 * Keeps the workspace folders and the ids of pinned and archived conversations in memory, backed
 * by one stored file. Lookups answer from `kept`; modifications go through `change`, which writes
 * a new value to the file and then swaps it in. The default workspace uses the folder passed in
 * and needs no entry in the list.
 */
import { randomUUID } from 'node:crypto'
import { basename, isAbsolute, resolve } from 'node:path'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { serialQueue } from '#common/queues.ts'
import { isFolder, privateFolder } from '#platform/node/index.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import { RemoteError } from '../remote.ts'

type Kept = { workspaces: { workspaceId: string; path: string }[]; pinned: string[]; archived: string[] }

const DEFAULT_WORKSPACE = 'default'

const texts = (value: unknown) => (Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : [])

/** The folders that conversations work in, and which conversations are pinned or archived. */
export async function createWorkspaces({ path, folder }: { path: string; folder: string }) {
  const file = storedFile(path, {
    name: '对话列表的置顶和文件夹',
    parse: parseRecord,
    copy: 'same',
    anew: '对话都还在，置顶和文件夹需要重新设置',
  })
  // A failed read rejects the whole creation; without a stored value the lists start empty.
  const read: PlainRecord = (await file.read()) ?? {}
  let kept: Kept = {
    workspaces: (Array.isArray(read.workspaces) ? read.workspaces : []).filter(
      entry => isRecord(entry) && typeof entry.workspaceId === 'string' && typeof entry.path === 'string',
    ),
    pinned: texts(read.pinned),
    archived: texts(read.archived),
  }
  const inOrder = serialQueue()
  const change = (make: (now: Kept) => Kept) =>
    inOrder(async () => {
      // Made inside the queued task, so that it builds on the latest `kept`, not on what the
      // caller saw.
      const next = make(kept)
      await file.write(JSON.stringify(next))
      // Set after the write: if that fails, lookups keep the old value.
      kept = next
    })
  const without = (list: readonly string[], id: string) => list.filter(other => other !== id)

  return {
    // Unknown ids get the default folder too; `has` tells them apart.
    pathOf: (workspaceId: string) => kept.workspaces.find(entry => entry.workspaceId === workspaceId)?.path ?? folder,
    has: (workspaceId: string) =>
      workspaceId === DEFAULT_WORKSPACE || kept.workspaces.some(entry => entry.workspaceId === workspaceId),
    async initializeDefault() {
      await privateFolder(folder)
      return { workspace: { workspaceId: DEFAULT_WORKSPACE } }
    },
    // The base name of a root such as `/` is empty, so its path is shown instead.
    list: () => [
      { workspaceId: DEFAULT_WORKSPACE, name: '默认工作区' },
      ...kept.workspaces.map(({ workspaceId, path: place }) => ({ workspaceId, name: basename(place) || place })),
    ],
    async add(place: string) {
      if (!isAbsolute(place) || !(await isFolder(place)))
        throw new RemoteError('workspace/not-found', '没有找到这个文件夹')
      // Looked up anew at each call, since `kept` is replaced: a second add of the same folder
      // finds the first one's entry and returns its id. `/a/b/` and `/a/b` count as the same.
      const known = () => kept.workspaces.find(entry => resolve(entry.path) === resolve(place))
      await change(now =>
        known()
          ? now
          : { ...now, workspaces: [...now.workspaces, { workspaceId: randomUUID(), path: resolve(place) }] },
      )
      return { workspaceId: known()?.workspaceId ?? DEFAULT_WORKSPACE }
    },
    get pinned(): readonly string[] {
      return kept.pinned
    },
    get archived(): readonly string[] {
      return kept.archived
    },
    // Pinning again moves the id to the end without a duplicate: [a, b] becomes [b, a] for a.
    setPinned: (id: string, on: boolean) =>
      change(now => ({ ...now, pinned: on ? [...without(now.pinned, id), id] : without(now.pinned, id) })),
    // Unpins in the same write; restoring doesn't pin again.
    archive: (id: string) =>
      change(now => ({ ...now, pinned: without(now.pinned, id), archived: [...without(now.archived, id), id] })),
    restore: (id: string) => change(now => ({ ...now, archived: without(now.archived, id) })),
  }
}

export type Workspaces = Awaited<ReturnType<typeof createWorkspaces>>
