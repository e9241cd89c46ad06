import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { drainProjectCleanup, forgetLocalProject } from '../../model/projects/cleanup.ts'
import {
  archiveWorkflowMedia,
  avatarModeLabel,
  digitalProjectAvatarMode,
  digitalProjectDraft,
  digitalProjectName,
  saysTheSame,
  spokenPartOf,
} from '../../model/projects/digital.ts'
import { copyAndVoiceRoutes, digitalStepRoutes } from '../../model/projects/routes.ts'
import { normalizeWorkflowState } from '../../model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '../../model/workflow/state.ts'
import { heartfeltRecovery } from '../heartfelt.ts'
import type { CrashSafeStorage } from './crash-safe-storage.ts'
import { createLoader } from './loader.ts'
import { createProjectStore, type ProjectStoreNeeds, type ProjectsApi } from './project-store.ts'

type AvatarMode = WorkflowState['avatarMode']

/** What can be done with the projects. They stay usable when the screen that holds them has been mounted anew. */
export type WorkspaceOperations = {
  /** The open project with its draft as it is now, for code that has waited. */
  openProject(): CreationProject | null
  /** Opens the known project of the mode, or a new one when there is none or `fresh` asks for it. */
  selectMode(mode: CreationMode, fresh?: boolean): Promise<void>
  /** Null: the workspace is busy, or something else was opened meanwhile. */
  selectProject(id: string, jobId?: string): Promise<CreationProject | null>
  /** Goes on with the same text, voice and dubbing in a project of that kind. */
  selectDigitalType(avatarMode: AvatarMode): Promise<void>
  newDigitalProject(avatarMode: AvatarMode): Promise<void>
  /** Keeps the media of a digital-human project on this machine. */
  saveDigitalProject(): Promise<void>
  /** Merges fields into the active project's draft; with a `projectId`, only while that project is the active one. */
  patchDraft(patch: PlainRecord, projectId?: string): void
  /** Resolves once the active project's draft would survive a kill of the program. */
  flush(): Promise<CreationProject | null>
  /** Reads the active project again; its draft stays. */
  refresh(): Promise<CreationProject | null>
  /** Reads again what couldn't be read, and mounts everything below anew. */
  reload(): Promise<void>
  rename(name: string): Promise<void>
  /** Makes an asset the video that effects, cover and publishing work on. */
  confirm(assetId: string): Promise<CreationProject>
  /** Leaves the project finished in the list and begins a new one of its kind. */
  complete(): Promise<void>
  /** Forgets a work that was deleted in the cloud. */
  forgetProject(id: string, assetIds: readonly string[]): Promise<void>
  trackRetriedJob(projectId: string, job: GenerationJob): Promise<void>
  /** Held by the generation screens: no other project can be opened meanwhile, and the screen is out of reach. */
  setBusy(busy: boolean): void
  /** The same for a screen that goes on being used meanwhile. */
  setFollowing(following: boolean): void
}

export type WorkspaceNeeds = Omit<ProjectStoreNeeds, 'storage'> & {
  storage: CrashSafeStorage
  api: ProjectsApi
  /** Older shells lack some of these. */
  bridge(): Partial<
    Pick<
      DovrelDesktop,
      'archiveProjectMedia' | 'removeProjectMedia' | 'readWorkflowDraft' | 'writeWorkflowDraft' | 'portraitReset'
    >
  >
  /** The route that the user is on. */
  route(): string
  newId(): string
  /** Rebuilds the draft of a heartfelt project from its job and the video that the job worked on. */
  recoverHeartfeltIntent(project: CreationProject, job: GenerationJob, source?: MediaAsset): CreationProject
}

/** The signed-in user's creation projects: which are known, which one is open, and their drafts. */
export function createWorkspace(needs: WorkspaceNeeds) {
  const { userId, storage, api, bridge, route, now, newId } = needs
  const projectStore = createProjectStore(needs)
  const { store, drafts, active } = projectStore
  const loader = createLoader({ projectStore, storage, api, route, newId })
  const load = async (opens = true) => void (userId && (await loader.load(userId, opens)))

  const withHeartfeltRecovery = heartfeltRecovery({ ...needs, withDraft: projectStore.withDraft })

  /** The route for which the kind of the open project has still to be looked at. */
  let arrival = { route: '', due: false }
  let stopHearing = () => {}
  /** One after another: each edit names the version that it has read, and a newer one refuses it. */
  const edits = serialQueue()

  /** Opens or creates one project at a time, and none while a generation holds the workspace. */
  async function exclusively<T>(refused: T, work: (still: () => boolean) => Promise<T>): Promise<T> {
    if (isHeld()) return refused
    const still = projectStore.scope()
    store.set({ loading: true })
    try {
      projectStore.save()
      const answer = await work(still)
      // Those that couldn't be read may hold what the user is looking for: the offer to read them again stays.
      if (still() && !loader.isIncomplete()) store.set({ error: '' })
      return answer
    } finally {
      if (still()) store.set({ loading: false })
    }
  }
  function isHeld() {
    const { busy, following, loading } = store.read()
    return busy || following || loading
  }

  async function create(mode: CreationMode, still: () => boolean, name?: string, draft?: PlainRecord) {
    const project = await api.create(mode, newId(), name)
    if (still()) projectStore.open(draft ? { ...project, draft } : project)
  }

  async function beginDigital(avatarMode: AvatarMode, spoken?: PlainRecord) {
    if (!userId) return
    await exclusively(undefined, still =>
      create('digital', still, digitalProjectName(avatarMode, now()), digitalProjectDraft(avatarMode, spoken)),
    )
  }

  /** Opens the most recent project that fits, passing over those that are gone; begins one when none is left. */
  async function openKnown(fits: (project: CreationProject) => boolean, begin: () => Promise<void>): Promise<void> {
    const known = () => projectStore.known().find(fits)
    // One that couldn't be read at the start may fit.
    if (!known() && loader.isIncomplete()) await load(false)
    const project = known()
    if (!project) return begin()
    try {
      await operations.selectProject(project.id)
    } catch (error) {
      if (!isGone(error)) throw error
      await openKnown(fits, begin)
    }
  }

  const archive = ({ draft }: CreationProject, owner: string) =>
    archiveWorkflowMedia(
      normalizeWorkflowState(signedInWorkflowState, draft.workflow),
      owner,
      bridge().archiveProjectMedia,
    )

  async function drainCleanup() {
    if (userId) await drainProjectCleanup(storage, userId, bridge().removeProjectMedia)
  }

  const operations: WorkspaceOperations = {
    openProject: active,
    setBusy(busy) {
      if (busy !== store.read().busy) store.set({ busy })
    },
    setFollowing(following) {
      if (following !== store.read().following) store.set({ following })
    },
    patchDraft: projectStore.patchDraft,

    async flush() {
      projectStore.save()
      await storage.settled()
      return active()
    },

    async selectMode(mode, fresh = false) {
      if (isHeld()) return
      if (!userId) return store.set({ mode })
      const begin = () => exclusively(undefined, still => create(mode, still))
      await (fresh ? begin() : openKnown(project => project.mode === mode, begin))
    },

    async selectProject(id, jobId) {
      const open = active()
      if (open?.id === id && !jobId) return isHeld() ? null : open
      return exclusively(null, async still => {
        const read = await api.project(id).catch(error => {
          if (isGone(error)) projectStore.drop(id)
          throw error
        })
        const job = read.mode === 'heartfelt' && jobId ? await api.job(jobId).catch(() => undefined) : undefined
        const recovered = await withHeartfeltRecovery(read, job)
        if (!still()) return null
        projectStore.open(recovered())
        return active()
      })
    },

    newDigitalProject: avatarMode => beginDigital(avatarMode),

    async selectDigitalType(avatarMode) {
      if (isHeld()) return
      const open = active()
      const left = open?.mode === 'digital' ? open : undefined
      await openKnown(
        project =>
          project.mode === 'digital' &&
          digitalProjectAvatarMode(project) === avatarMode &&
          (!left || saysTheSame(left, project)),
        () => beginDigital(avatarMode, left && spokenPartOf(left)),
      )
    },

    async saveDigitalProject() {
      const project = await operations.flush()
      if (!userId || project?.mode !== 'digital') return
      await archive(project, userId)
      if (active()?.id === project.id) await operations.flush()
    },

    async refresh() {
      const still = projectStore.scope()
      const open = active()
      if (!open) return null
      const read = await api.project(open.id)
      return still() ? projectStore.renew(read) : null
    },

    async reload() {
      if (store.read().loading) return
      const open = active()
      if (open && !loader.isIncomplete()) await operations.refresh()
      else await load()
      const { error, reloads } = store.read()
      if (loader.isIncomplete() && error) throw new Error(error)
      // What failed may have been the change to a digital-human project.
      arrival = { route: '', due: false }
      store.set({ error: '', syncError: '', reloads: open ? reloads + 1 : reloads })
    },

    async rename(name) {
      const still = projectStore.scope()
      const open = active()
      await operations.flush()
      if (!open || !name.trim()) return
      await edits(async () => {
        if (!still()) return
        const renamed = await api.rename(await api.project(open.id), name.trim())
        if (still()) projectStore.renew(renamed)
      })
    },

    async confirm(assetId) {
      const still = projectStore.scope()
      const open = active()
      await operations.flush()
      if (!userId || !open || !still()) throw new Error('请登录并选择创作项目')
      const current = <Value>(value: Value | null): Value => {
        if (!value || !still() || active()?.id !== open.id) throw new Error('账号或项目已经切换')
        return value
      }
      return edits(async () => {
        const read = current(await api.project(open.id))
        const confirmed = current(await api.confirm(read, assetId))
        return current(projectStore.renew(confirmed))
      })
    },

    async complete() {
      const finished = active()
      if (isHeld() || !userId || !finished) throw new Error('当前项目尚不能结束')
      await exclusively(undefined, async still => {
        const stays = () => still() && active()?.id === finished.id
        if (finished.mode !== 'digital') {
          const next = await api.create(finished.mode, newId())
          // It only frees memory, so its failure matters to nobody.
          if (stays()) await Promise.allSettled([bridge().portraitReset?.()])
          if (stays()) projectStore.open(next)
          return
        }
        const avatarMode = digitalProjectAvatarMode(finished)
        await archive(finished, userId)
        if (!stays()) return
        const next = await api.create('digital', newId(), avatarModeLabel(avatarMode))
        if (!stays()) return
        const { digitalProject } = active()?.draft ?? {}
        projectStore.patchDraft({
          digitalProject: { ...(isRecord(digitalProject) && digitalProject), avatarMode, completedAt: now().getTime() },
        })
        projectStore.open({ ...next, draft: digitalProjectDraft(avatarMode) })
      })
    },

    async forgetProject(id, assetIds) {
      if (!userId) throw new Error('请先登录')
      forgetLocalProject(storage, userId, id, assetIds)
      projectStore.drop(id)
      // A draft for which there was no room may fit now.
      projectStore.keep()
      const unbound = await bridge().readWorkflowDraft?.(userId)
      if (unbound?.projectId === id) await bridge().writeWorkflowDraft?.(userId, {})
      await drainCleanup()
    },

    async trackRetriedJob(projectId, job) {
      const still = projectStore.scope()
      const open = active()
      const project = open?.id === projectId ? open : await api.project(projectId)
      const recovered = await withHeartfeltRecovery(project, job)
      if (!still()) return
      if (active()?.id === projectId) projectStore.patchDraft(recovered().draft, projectId)
      else drafts.save(recovered())
    },
  }

  return {
    store,
    operations,

    /** Reads the projects and goes on with a clean-up that was interrupted, until `close`. */
    open() {
      projectStore.reopen()
      stopHearing = storage.onTrouble(sentence => store.set({ syncError: sentence ?? '' }))
      storage.ready
        .then(drainCleanup)
        .catch(error => store.set({ syncError: cleanBridgeError(error, '本机工程清理未完成，下次登录会继续') }))
      return load()
    },
    close() {
      stopHearing()
      projectStore.close()
    },

    async saveBeforeUpdate(): Promise<void> {
      if (isHeld()) throw new Error('请等待当前任务完成')
      projectStore.save()
      // An orderly end writes the page's storage without the journal's help.
      await storage.settled().catch(() => {})
    },

    /** Opens what had to wait while the user was on another screen. Call it before the new one is shown. */
    openWaiting: loader.openWaiting,

    /**
     * The steps need a project, and those of copy and voice a digital-human one. That kind is opened
     * on arrival only: a screen of these steps that opens another project is about to leave.
     */
    async followRoute(path: string): Promise<void> {
      if (path !== arrival.route) arrival = { route: path, due: copyAndVoiceRoutes.includes(path) }
      const isStep = digitalStepRoutes.some(route => route === path)
      if (!isStep || isHeld()) return
      const open = active()
      // Nothing takes the place of what can't be read for now.
      if (open ? !arrival.due : store.read().error) return
      arrival.due = false
      if (open?.mode === 'digital') return
      try {
        await operations.selectMode('digital')
      } catch (error) {
        store.set({ error: cleanBridgeError(error, '数字人项目加载失败') })
      }
    },
  }
}
