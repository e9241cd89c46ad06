/*
 * Runs the real `createWorkspace` on a storage and a cloud that are both maps in memory. Tests act
 * through `operations`, look at the result with `read`, and steer the surroundings by changing the
 * returned objects: `cloud` as another device would, `fails` for refusals, `full.room` for a full
 * disk and `place.route` for navigation. The workspace isn't opened here; that is left to the
 * caller.
 */
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { KeyValueStore } from '../model/projects/storage.ts'
import { idOf, projectOf } from '../model/workflow/fixture.ts'
import type { CrashSafeStorage } from './projects/crash-safe-storage.ts'
import { createWorkspace, type WorkspaceNeeds } from './projects/projects.ts'

export const user = idOf('1')

/** Browser storage with room for `room` characters. */
export function storageWith(records: Record<string, string> = {}) {
  const map = new Map(Object.entries(records))
  // An object rather than a number, so that a test can shrink the room after the storage has been
  // handed out.
  const full = { room: Number.POSITIVE_INFINITY }
  const storage: KeyValueStore = {
    getItem: key => map.get(key) ?? null,
    setItem(key, value) {
      // The value being replaced doesn't count. With room 10 and 'a' holding '123', setting 'a' to
      // nine characters still fits (1 + 9), but adding 'b' after that throws and leaves the map as
      // it was.
      const others = [...map].filter(([name]) => name !== key)
      if (others.reduce((sum, [name, text]) => sum + name.length + text.length, key.length + value.length) > full.room)
        throw new DOMException('exceeded the quota', 'QuotaExceededError')
      map.set(key, value)
    },
    removeItem: key => void map.delete(key),
    key: index => [...map.keys()][index] ?? null,
    get length() {
      return map.size
    },
  }
  return { storage, map, full }
}

export class CloudFailure extends Error {
  readonly status: number
  constructor(status: number, message = '云端连接中断，请核对原请求结果') {
    super(message)
    this.status = status
  }
}

type Setting = {
  records?: Record<string, string>
  needs?: Partial<WorkspaceNeeds>
  api?: Partial<WorkspaceNeeds['api']>
}

/** A workspace with a fake cloud that has these `projects`. `fails` holds an error for each call that must fail. */
export function workspaceWith(projects: CreationProject[], { records = {}, needs = {}, api = {} }: Setting = {}) {
  const { storage, map, full } = storageWith(records)
  const cloud = new Map(projects.map(project => [project.id, project]))
  // An error stays in force for each later call of that name until the test removes it.
  const fails: Partial<Record<'project' | 'create' | 'catalog', Error>> = {}
  const notices: (string | null)[] = []
  const place = { route: '/' }
  let made = 0

  async function answer(name: keyof typeof fails) {
    // Lets a microtask pass first, so that a failure arrives as a rejection after the caller has
    // gone on, as it would from a network.
    await Promise.resolve()
    if (fails[name]) throw fails[name]
  }
  async function project(id: string) {
    await answer('project')
    const found = cloud.get(id)
    if (!found) throw new CloudFailure(404, '项目不存在')
    return found
  }
  function put(changed: CreationProject) {
    cloud.set(changed.id, changed)
    return changed
  }
  // Inherits from the storage instead of copying it: `Object.assign` would read the `length`
  // getter once and freeze its number. With nothing journalled, `ready` and `settled` resolve at
  // once.
  const safe: CrashSafeStorage = Object.assign(Object.create(storage), {
    ready: Promise.resolve(),
    settled: async () => {},
    onTrouble: () => () => {},
  })
  const workspace = createWorkspace({
    userId: user,
    storage: safe,
    api: {
      learnTime: async () => {},
      project,
      projects: async () => [...cloud.values()],
      catalog: async () => {
        await answer('catalog')
        return { models: [], scenes: [] }
      },
      create: async (mode: CreationMode, id: string, name = '新项目') => {
        await answer('create')
        return put(projectOf({ id, mode, name, source: null, source_revision: 0 }))
      },
      async rename(old, name) {
        // Plays the conflict of two devices: if a test has put version 3 into `cloud`, a rename
        // based on version 2 gets a 409. A project missing from the cloud is refused in the same
        // way.
        if (old.version !== cloud.get(old.id)?.version) throw new CloudFailure(409)
        return put({ ...old, name, version: old.version + 1 })
      },
      confirm: async (old, id) =>
        put({
          ...old,
          source: { id, kind: 'video', name: '原片', created_at: 1 },
          source_revision: old.source_revision + 1,
        }),
      // No job or media exists unless the test passes its own `api`, which is spread after these
      // defaults.
      job: async () => Promise.reject(new CloudFailure(404)),
      media: async () => Promise.reject(new CloudFailure(404)),
      localizeMedia: async value => value,
      ...api,
    },
    workflow: () => Promise.reject() as never,
    bridge: () => ({}),
    route: () => place.route,
    now: () => new Date(2026, 9, 4, 9, 5),
    // Repeatable ids, numbered from 'e1' in each workspace.
    newId: () => idOf(`e${++made}`),
    recoverHeartfeltIntent: old => old,
    // Shares one list with `sayMoved`, so a test can check the order of notices; null means that
    // the unsaved notice was withdrawn.
    sayUnsaved: sentence => void notices.push(sentence),
    sayMoved: () => void notices.push('moved'),
    onCoverChange: () => {},
    ...needs,
  })
  const read = () => workspace.store.read()
  return { workspace, operations: workspace.operations, read, cloud, fails, notices, place, storage, map, full }
}
