import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError, codeOf, Failure, GIVEN_UP, isGone, statusOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import { whenState } from '#ui/kit/store.ts'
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
import { newNameOf } from '../../model/projects/name.ts'
import { copyAndVoiceRoutes, digitalStepRoutes } from '../../model/projects/routes.ts'
import { isUnfinished } from '../../model/projects/unfinished.ts'
import { normalizeWorkflowState } from '../../model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '../../model/workflow/state.ts'
import { noteOriginals } from '../../model/works/thumbnails.ts'
import { heartfeltJobOf, heartfeltRecovery } from '../heartfelt.ts'
import { type RetriedJobsNeeds, retriedJobTracker } from '../retried-jobs.ts'
import type { CrashSafeStorage } from './crash-safe-storage.ts'
import { draftForNewProject } from './deleted-elsewhere.ts'
import { createLoader } from './loader.ts'
import { createProjectStore, type ProjectStoreNeeds, type ProjectsApi } from './project-store.ts'

type AvatarMode = WorkflowState['avatarMode']

/** Operations on the projects. They stay valid after a remount of the screens. */
export type WorkspaceOperations = {
  /** The open project with its current draft, for asynchronous code. */
  openProject(): CreationProject | null
  /** Opens the last project of the mode, or creates one if there is none or `fresh` is set. */
  selectMode(mode: CreationMode, fresh?: boolean): Promise<void>
  /**
   * Opens a project; for an unfinished one that was deleted on another computer, a new one with its texts. Resolves to
   * null when the workspace is busy or another project was opened meanwhile.
   */
  selectProject(id: string, jobId?: string): Promise<CreationProject | null>
  /**
   * Runs `open`, which opens another project of this mode and then its screen. Meanwhile the present screen is held,
   * because the change of project remounts it and discards what is typed there. `isThere` tells whether the user is
   * still on that screen: one who has gone elsewhere must not be moved.
   */
  whileOpening<Answer>(mode: CreationMode, open: (isThere: () => boolean) => Promise<Answer>): Promise<Answer>
  /** Ends the present opening, which fails with `GIVEN_UP`. The active project stays, and a late answer opens nothing. */
  giveUpOpening(): void
  /** Switches to a project of that kind with the same text, voice and dubbing, or creates one. */
  selectDigitalType(avatarMode: AvatarMode): Promise<void>
  newDigitalProject(avatarMode: AvatarMode): Promise<void>
  /** Saves the media of a digital-human project on this machine. */
  saveDigitalProject(): Promise<void>
  /** Merges fields into the active project's draft; with a `projectId`, only while that project is the active one. */
  patchDraft(patch: PlainRecord, projectId?: string): void
  /** Resolves once the active project's draft would survive a crash. */
  flush(): Promise<CreationProject | null>
  /** Reads the active project again; its draft stays. */
  refresh(): Promise<CreationProject | null>
  /** Retries what couldn't be read, and remounts the screens. */
  reload(): Promise<void>
  /**
   * The name stays in the project's draft until the cloud has it. If it doesn't get there, it is sent with the next
   * opening of the project.
   */
  rename(name: string): Promise<void>
  /** Makes an asset the project's source: the video that effects, cover and publishing work on. */
  confirm(assetId: string): Promise<CreationProject>
  /** Marks the project as finished and creates a new one of its kind. */
  complete(): Promise<void>
  /** Deletes the local data of a project that was deleted in the cloud. */
  forgetProject(id: string, assetIds: readonly string[]): Promise<void>
  /** Makes a project wait for its failed job, which was ordered again as `job`. */
  trackRetriedJob(projectId: string, job: GenerationJob, failedId: string): Promise<void>
  /** Set by the generation screens: blocks the screen and the opening of other projects. */
  setBusy(busy: boolean): void
  /**
   * Blocks only the opening of other projects, until each of the followers has ended; the screen can be used meanwhile.
   */
  setFollowing(by: Follower, following: boolean): void
}

/** Work that goes on for the open project. */
export type Follower = 'remix' | 'heartfelt text' | 'heartfelt order'

export type WorkspaceNeeds = Omit<ProjectStoreNeeds, 'storage'> & {
  storage: CrashSafeStorage
  api: ProjectsApi
  /** The workflow of the open project. */
  workflow: RetriedJobsNeeds['workflow']
  /** Partial, because older main processes lack some of these methods. */
  bridge(): Partial<
    Pick<
      DovrelDesktop,
      'archiveProjectMedia' | 'removeProjectMedia' | 'readWorkflowDraft' | 'writeWorkflowDraft' | 'portraitReset'
    >
  >
  /** The current route. */
  route(): string
  newId(): string
  /** Tells that texts of a project that was deleted elsewhere are in a new one now. */
  sayMoved(): void
  /** Rebuilds the draft of a heartfelt project from its job and the job's source video. */
  recoverHeartfeltIntent(
    project: CreationProject,
    job: GenerationJob,
    source?: MediaAsset,
    failedId?: string,
  ): CreationProject
}

/** The controller of the signed-in user's projects. */
export function createWorkspace(needs: WorkspaceNeeds) {
  const { userId, storage, api, bridge, route, now, newId, sayMoved } = needs
  const projectStore = createProjectStore({
    ...needs,
    // A failure is told to a user who has just typed the name, not here.
    onOpen: project => void (newNameOf(project) && sendName().catch(() => {})),
  })
  const { store, drafts, active } = projectStore
  const loader = createLoader({ projectStore, storage, api, route, newId, sayMoved })
  async function load(opens = true) {
    if (userId) await untilGivenUp(loader.load(userId, opens), () => projectStore.scope(true))
  }

  const withHeartfeltRecovery = heartfeltRecovery({ ...needs, withDraft: projectStore.withDraft })

  /** The last route; `due`: whether a digital-human project still has to be opened for it. */
  let arrival = { route: '', due: false }
  let stopHearing = () => {}
  /** Serialises edits: each names the project version that it has read, and the cloud refuses an outdated one. */
  const edits = serialQueue()

  /** Reads a project, and renames it in the cloud if the user has given it a new name. For use within `edits`. */
  async function readNamed(id: string): Promise<CreationProject> {
    const read = await api.project(id)
    const known = projectStore.known().find(project => project.id === id)
    const wanted = known && newNameOf(known)
    return !wanted || wanted === read.name ? read : api.rename(read, wanted)
  }
  async function sendName() {
    const still = projectStore.scope()
    const open = active()
    if (!open) return
    await edits(async () => {
      if (!still()) return
      const renamed = await readNamed(open.id)
      if (still()) projectStore.renew(renamed)
    })
  }

  let giveUp = () => {}
  /** Waits for `work`, which holds the screen, or until the user gives it up. `end` has it ignore late answers. */
  function untilGivenUp<Answer>(work: Promise<Answer>, end: () => void): Promise<Answer> {
    const givenUp = new Promise<never>((_, reject) => {
      giveUp = () => {
        end()
        store.set({ loading: false })
        reject(new Failure('已取消打开', { code: GIVEN_UP }))
      }
    })
    return Promise.race([work, givenUp])
  }

  /** A lock for opening and creating projects. Returns `refused` while it or a generation holds the workspace. */
  async function exclusively<T>(refused: T, work: (still: () => boolean) => Promise<T>): Promise<T> {
    if (isHeld()) return refused
    const isCurrent = projectStore.scope()
    let isGivenUp = false
    const still = () => isCurrent() && !isGivenUp
    store.set({ loading: true })
    try {
      projectStore.save()
      const answer = await untilGivenUp(work(still), () => {
        isGivenUp = true
      })
      // While some projects couldn't be read, the error stays, with its button to retry.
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

  /** Opens a new project with what the user has written in this one, which was deleted on another computer. */
  async function replace(deleted: CreationProject, still: () => boolean) {
    const next = await api.create(deleted.mode, newId(), deleted.name)
    if (!still()) return
    // The user may have gone on writing.
    const latest = projectStore.known().find(({ id }) => id === deleted.id) ?? deleted
    projectStore.open({ ...next, draft: draftForNewProject(latest) })
    projectStore.drop(deleted.id)
    sayMoved()
  }

  /** Opens the most recent project that fits, skipping deleted ones; creates one when none is left. */
  async function openKnown(fits: (project: CreationProject) => boolean, begin: () => Promise<void>): Promise<void> {
    const known = () => projectStore.known().find(fits)
    // A project that couldn't be read at the start may fit.
    if (!known() && loader.isIncomplete()) await load(false)
    const project = known()
    if (!project) return begin()
    try {
      await operations.selectProject(project.id)
    } catch (error) {
      // One that was deleted isn't known any more.
      if (known()?.id === project.id) throw error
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

  const followers = new Set<Follower>()

  const operations: WorkspaceOperations = {
    openProject: active,
    setBusy(busy) {
      if (busy !== store.read().busy) store.set({ busy })
    },
    setFollowing(by, isFollowing) {
      if (isFollowing) followers.add(by)
      else followers.delete(by)
      const following = followers.size > 0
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
          if (!isGone(error)) throw error
          const left = projectStore.known().find(project => project.id === id)
          if (left && isUnfinished(left)) return replace(left, still)
          projectStore.drop(id)
          throw error
        })
        if (!read) return still() ? active() : null
        const isRebuilt = read.mode === 'heartfelt' && jobId
        const job = isRebuilt ? await heartfeltJobOf(read, jobId, api.job).catch(() => undefined) : undefined
        const recovered = await withHeartfeltRecovery(read, job)
        if (!still()) return null
        projectStore.open(recovered())
        return active()
      })
    },

    newDigitalProject: avatarMode => beginDigital(avatarMode),

    async whileOpening(mode, open) {
      const opening = { mode, from: store.read().mode, route: route() }
      store.set({ opening })
      try {
        return await open(() => route() === opening.route)
      } finally {
        if (store.read().opening === opening) store.set({ opening: null })
      }
    },

    giveUpOpening() {
      if (store.read().loading) giveUp()
    },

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
      // `followRoute` may have failed: lets it try again.
      arrival = { route: '', due: false }
      store.set({ error: '', syncError: '', reloads: open ? reloads + 1 : reloads })
    },

    async rename(name) {
      const newName = name.trim()
      if (!newName) return
      projectStore.patchDraft({ newName })
      await sendName()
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
        // Its works are titled with the name. One that the cloud refuses would be refused each time: the old one serves.
        const named = readNamed(open.id).catch(error => {
          const status = statusOf(error)
          if (status < 400 || status >= 500 || status === 409) throw error
          return api.project(open.id)
        })
        const read = current(await named)
        const confirmed = current(await api.confirm(read, assetId))
        projectStore.patchDraft(noteOriginals(current(projectStore.renew(confirmed))))
        return current(active())
      })
    },

    async complete() {
      const finished = active()
      if (isHeld() || !userId || !finished) throw new Error('当前项目尚不能结束')
      await exclusively(undefined, async still => {
        const stays = () => still() && active()?.id === finished.id
        if (finished.mode !== 'digital') {
          const next = await api.create(finished.mode, newId())
          // The call only frees memory, so errors are ignored.
          if (stays()) await Promise.allSettled([bridge().portraitReset?.()])
          if (!stays()) return
          projectStore.patchDraft(noteOriginals(finished))
          projectStore.open(next)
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
      // A draft that didn't fit into the storage may fit now.
      projectStore.keep()
      const unbound = await bridge().readWorkflowDraft?.(userId)
      if (unbound?.projectId === id) await bridge().writeWorkflowDraft?.(userId, {})
      await drainCleanup()
    },

    trackRetriedJob: retriedJobTracker({ ...needs, projectStore, withHeartfeltRecovery }),
  }

  return {
    store,
    operations,

    /** Loads the projects and resumes an interrupted clean-up. */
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
      // A failing journal doesn't matter here: a normal exit flushes `localStorage`.
      await storage.settled().catch(() => {})
    },

    /**
     * Called when the cloud has refused something for a project that was deleted on another computer. If it is open,
     * its texts go on in a new one, as soon as nothing runs any more.
     */
    async replaceDeleted(id: string): Promise<void> {
      await whenState(store, () => !isHeld())
      const open = active()
      if (open?.id === id && !drafts.isDeleted(id)) await exclusively(undefined, still => replace(open, still))
    },

    /** Opens the project whose opening was postponed. Call it before the new screen is rendered. */
    openWaiting: loader.openWaiting,

    /**
     * Opens a digital-human project for steps that need one. Copy and voice steps replace a project of another mode,
     * too, but only on arrival: one that is opened later belongs to the screen that the user is leaving for.
     */
    async followRoute(path: string): Promise<void> {
      if (path !== arrival.route) arrival = { route: path, due: copyAndVoiceRoutes.includes(path) }
      const isStep = digitalStepRoutes.some(route => route === path)
      if (!isStep || isHeld()) return
      const open = active()
      // The project that the user wants may be among those that couldn't be read.
      if (open ? !arrival.due : store.read().error) return
      arrival.due = false
      if (open?.mode === 'digital') return
      try {
        await operations.selectMode('digital')
      } catch (error) {
        if (codeOf(error) !== GIVEN_UP) store.set({ error: cleanBridgeError(error, '数字人项目加载失败') })
      }
    },
  }
}
