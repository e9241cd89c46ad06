import type { PlainRecord } from '#common/checks.ts'
import { type CreationMode, creationModeLabels } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { Asset, createAssets } from './assets.ts'
import type { Job } from './jobs.ts'
import { checkVersion, refusal } from './route.ts'
import type { Store } from './store.ts'

type Output = { role: string; source_revision: number; job_id: string | null; asset: Asset }

/** One piece of work; times in Unix seconds. */
export type Project = {
  id: string
  owner: string
  mode: CreationMode
  name: string
  version: number
  source: Asset | null
  source_revision: number
  /** Newest first. */
  outputs: Output[]
  draft: PlainRecord
  created_at: number
  updated_at: number
}

const isMode = (mode: unknown): mode is CreationMode =>
  typeof mode === 'string' && Object.hasOwn(creationModeLabels, mode)

/** The creation projects with everything that was made for them. */
export function createProjects({
  store,
  assets,
  clock,
}: {
  store: Store
  assets: Awaited<ReturnType<typeof createAssets>>
  clock: () => number
}) {
  const projects = store.table<Project>('projects')
  const seconds = () => Math.floor(clock() / 1000)
  const change = (project: Project, changes: Partial<Project>) =>
    projects.put({ ...project, ...changes, updated_at: seconds() })
  const find = (owner: string, id: unknown) => {
    const project = projects.get(String(id))
    return project?.owner === owner ? project : undefined
  }

  function get(owner: string, id: unknown): Project {
    const project = find(owner, id)
    if (!project) throw refusal(404, '创作项目不存在或已删除')
    return project
  }

  /** Makes a video the project's source, which effects and cover are made from. No change if it already is. */
  function confirm(project: Project, asset: Asset): Project {
    if (project.source?.id === asset.id) return project
    const source_revision = project.source_revision + 1
    const isIt = (output: Output) => output.role === 'source' && output.asset.id === asset.id
    const outputs = project.outputs.some(isIt)
      ? project.outputs.map(output => (isIt(output) ? { ...output, source_revision } : output))
      : [{ role: 'source', source_revision, job_id: null, asset }, ...project.outputs]
    return change(project, { source: asset, source_revision, outputs, version: project.version + 1 })
  }

  /** Adds a job's result to its project, unless there is none or it was deleted. */
  function addResult({ id, owner, request }: Job, role: string, asset: Asset): Project | undefined {
    const project = find(owner, request.project_id)
    const output = { role, source_revision: Number(request.source_revision) || 0, job_id: id, asset }
    return project && change(project, { outputs: [output, ...project.outputs] })
  }

  return {
    get,
    /** The last changed first. */
    list: (owner: string) =>
      projects
        .all()
        .filter(project => project.owner === owner)
        .reverse()
        .sort((a, b) => b.updated_at - a.updated_at),

    /** Creates a project under the client's id; a repeat returns the existing one. */
    create(owner: string, { id, mode, name }: { id: string; mode: unknown; name: unknown }): Project {
      if (!isMode(mode)) throw refusal(422, '创作方式无效')
      const known = projects.get(id)
      if (known && (known.owner !== owner || known.mode !== mode)) throw refusal(409, '项目编号已被使用')
      const times = { created_at: seconds(), updated_at: seconds() }
      const fresh = { version: 1, source: null, source_revision: 0, outputs: [], draft: {}, ...times }
      const title = typeof name === 'string' && name.trim() !== '' ? name.trim() : creationModeLabels[mode]
      return known ?? projects.put({ id, owner, mode, name: title, ...fresh })
    },

    /** An edit with an optimistic lock: `expected` is the version that the client has read. */
    edit(project: Project, expected: unknown, changes: Partial<Pick<Project, 'name' | 'draft'>>): Project {
      checkVersion(expected, project.version)
      return change(project, { ...changes, version: project.version + 1 })
    },

    confirm(project: Project, expected: unknown, asset: Asset): Project {
      checkVersion(expected, project.version)
      return confirm(project, asset)
    },

    addResult,
    /** Adds a video and makes it the project's source. */
    addSource(job: Job, asset: Asset): Project | undefined {
      const project = addResult(job, 'source', asset)
      return project && confirm(project, asset)
    },

    remove: ({ id }: Project) => projects.remove(id),

    /** The project as the client reads it. */
    view: ({ id, mode, name, version, source, source_revision, outputs, draft }: Project): CreationProject => ({
      id,
      mode,
      name,
      version,
      source_revision,
      draft,
      source: source && assets.recall(source),
      outputs: outputs.map(output => ({ ...output, asset: assets.recall(output.asset) })),
    }),
  }
}
