import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { createStore } from '#ui/kit/store.ts'
import { mergeProjectIntoWorkflow, projectNeedsMerge, withFollowedSource } from '../../model/projects/binding.ts'
import { createMediaKeeper } from '../../model/projects/digital.ts'
import { type KeyValueStore, storageKeys, withoutDataUrls, workflowBrowserKey } from '../../model/projects/storage.ts'
import { clearDownstream, commitWorkflow } from '../../model/workflow/changes.ts'
import { normalizeWorkflowState } from '../../model/workflow/normalize.ts'
import { withSourceRenamed } from '../../model/workflow/other-videos.ts'
import {
  type ArtifactKind,
  defaultWorkflowState,
  signedInWorkflowState,
  type WorkflowArtifact,
  type WorkflowState,
} from '../../model/workflow/state.ts'
import { createTaskLock } from '../../model/workflow/task-lock.ts'
import { sameTitleDraft, type TitleDraft, titleDraftOf, withTitleRevision } from '../../model/workflow/title.ts'
import { createCopyQuestion } from './copy-question.ts'
import { createOutputRecovery, type RecoveryNeeds } from './recover-outputs.ts'
import { createUnboundDraft } from './unbound-draft.ts'
import { createVoiceSync, type VoiceSyncNeeds } from './voice-sync.ts'

export type WorkflowOperations = {
  /** The current state, for asynchronous code. */
  read(): WorkflowState
  update(change: Partial<WorkflowState> | ((state: WorkflowState) => WorkflowState)): void
  applyDefaults(patch: Partial<WorkflowState>): void
  setArtifact(kind: ArtifactKind, artifact?: WorkflowArtifact): void
  /** Resolves when no search for a lost video or cover is running (`createOutputRecovery`). */
  searched(kind: 'video' | 'cover'): Promise<void>
  /** Drops the results after a step, from which the user starts again. */
  clearDownstream(step: string): void
  captureTitleDraft(): TitleDraft
  /** Sets a generated title. False when the copy or title has changed since `captureTitleDraft`. */
  applyTitle(draft: TitleDraft, title: string): boolean
  /** A token for the current copy: a text that is generated meanwhile may replace this copy only. */
  captureCopyDraft(): string
  /** Replaces the copy by `text`, after a confirmation if results would be lost. Resolves to whether it did. */
  requestCopyReplacement(
    text: string,
    apply: (state: WorkflowState) => WorkflowState,
    baseline?: string,
  ): Promise<boolean>
  /** Acquires the lock for text generation and returns a function that releases it; undefined while it is held. */
  acquireTextTask(): (() => void) | undefined
  isTextTaskBusy(): boolean
  /** Called when the project has changed in the cloud or in its draft. */
  followProject(project: CreationProject): void
  /** Called when a source has got another id in the cloud, where it was uploaded again. Its results stay. */
  renameSource(before: string, now: string): void
  /** The ids of videos that the publishing screen has already downloaded. */
  publishDownloads: Set<string>
}

export type Workflow = WorkflowOperations & {
  state: WorkflowState
  /** False until the stored state has been read. */
  hydrated: boolean
  /** A copy or a title is being generated. */
  textBusy: boolean
  /** Synchronises the voice settings between devices. `message` is empty while they are equal. */
  voiceSync: { message: string; read(): Promise<void>; keep(): Promise<void> }
}

export type WorkflowNeeds = {
  userId?: string
  /** The open project; without one the workflow has a draft of its own on this machine. */
  project: CreationProject | null
  storage: KeyValueStore
  /** False in an ordinary browser, where the workflow is also stored in the page's storage. */
  isDesktop: boolean
  saveDraft(workflow: WorkflowState): void
  bridge(): Partial<Pick<DovrelDesktop, 'archiveProjectMedia' | 'readWorkflowDraft' | 'writeWorkflowDraft'>>
  cloud: RecoveryNeeds['cloud']
  refreshProject: RecoveryNeeds['refreshProject']
  voice: VoiceSyncNeeds['api']
  /** Shows an error; one with the same `id` replaces the earlier one. */
  sayFailed(sentence: string, id?: string): void
}

/** Changes when the workflow has to be merged with the project again. */
const bindingOf = (project: CreationProject | null) =>
  project && JSON.stringify([project.source_revision, project.source?.id, project.mode, project.draft.keepSound])

/** The store of the workflow that all steps of a project share. `commitWorkflow` applies what follows from a change. */
export function createWorkflowStore(needs: WorkflowNeeds) {
  const { userId, storage, isDesktop, bridge, sayFailed } = needs
  let { project } = needs
  let binding = bindingOf(project)
  const browserKey = workflowBrowserKey(userId, project?.id)
  const base = userId ? signedInWorkflowState : defaultWorkflowState
  /** Signed in without a project: the draft has to be loaded from the main process first. */
  const isUnbound = userId !== undefined && !project

  const store = createStore({
    state: isUnbound ? base : restored(project?.draft.workflow ?? browserCopy()),
    hydrated: !isUnbound,
    textBusy: false,
    /** The text that replaces the copy if the user confirms. */
    newCopy: null as string | null,
  })
  const read = () => store.read().state
  /** The last state without changes by the user: the difference to it survives a late load. */
  let untouched = read()
  let copyEpoch = 0
  let closed = false

  function browserCopy(): unknown {
    if (isDesktop) return undefined
    try {
      return JSON.parse(storage.getItem(browserKey) ?? 'null')
    } catch (error) {
      console.warn('旧工作草稿读取失败', error)
      return undefined
    }
  }

  function restored(record: unknown): WorkflowState {
    const owner = isRecord(record) && typeof record.projectId === 'string' ? record.projectId : undefined
    const isDeleted = userId && owner && storage.getItem(storageKeys.deletedWork(userId, owner)) !== null
    const state = normalizeWorkflowState(base, isDeleted ? undefined : record)
    return project ? mergeProjectIntoWorkflow(state, project) : state
  }

  function persist(): void {
    const { state, hydrated } = store.read()
    if (!hydrated) return
    if (!isDesktop)
      try {
        storage.setItem(browserKey, JSON.stringify(withoutDataUrls(state)))
      } catch (error) {
        console.warn('浏览器工作草稿保存失败', error)
      }
    if (project) needs.saveDraft(withoutDataUrls(state))
    else unbound?.draft.save()
  }

  function publish(state: WorkflowState): void {
    // A late result of an unmounted screen must not reach the draft, which the next workflow writes by now.
    if (closed) return
    if (state.copy !== read().copy) copyEpoch++
    store.set({ state })
    persist()
    followUp()
  }
  const change = (next: WorkflowState, defaults = false) => publish(commitWorkflow(read(), next, defaults))

  /** Notifies the helpers after a change. */
  function followUp() {
    bound?.recovery.look()
    bound?.keepMedia?.(read())
    unbound?.voiceSync.changed()
  }

  const bound = userId && project ? helpersOf(userId, project) : undefined
  function helpersOf(user: string, { id, mode }: CreationProject) {
    const sayIncomplete = (sentence: string) => closed || sayFailed(sentence, `digital-project-media:${id}`)
    return {
      recovery: createOutputRecovery({
        cloud: needs.cloud,
        read: () => ({ state: read(), project: project && withFollowedSource(read(), project) }),
        refreshProject: needs.refreshProject,
        update: change => operations.update(change),
      }),
      keepMedia: mode === 'digital' ? createMediaKeeper({ userId: user, bridge, sayIncomplete }) : undefined,
    }
  }

  const unbound = isUnbound ? followAccount(userId) : undefined
  function followAccount(user: string) {
    const draft = createUnboundDraft({ userId: user, bridge, read, takeLate: takeStored })
    const take = (patch: Partial<WorkflowState>) => {
      if (!draft.isUnread()) return change({ ...read(), ...patch })
      untouched = commitWorkflow(read(), { ...read(), ...patch })
      store.set({ state: untouched })
    }
    return { draft, voiceSync: createVoiceSync({ userId: user, storage, api: needs.voice, read, take }) }
  }

  /** Merges the loaded state with changes that the user made before it arrived. Returns whether there were any. */
  function takeStored(record: unknown): boolean {
    const stored = restored(record)
    const changes = Object.entries(read()).filter(([name, value]) => value !== untouched[name as keyof WorkflowState])
    untouched = stored
    const state = changes.length ? commitWorkflow(stored, { ...stored, ...Object.fromEntries(changes) }) : stored
    store.set({ state, hydrated: true })
    return changes.length > 0
  }

  async function hydrate({ draft, voiceSync }: NonNullable<typeof unbound>): Promise<void> {
    const record = await draft.load()
    if (closed) return
    // After a failed load, removing the sync mark makes the cloud's settings win over the empty ones here.
    if (draft.isUnread()) storage.removeItem(storageKeys.voiceSync(userId ?? ''))
    if (takeStored(record ?? browserCopy())) persist()
    await voiceSync.start()
  }

  function followProject(next: CreationProject): void {
    project = next
    const before = binding
    binding = bindingOf(next)
    if (binding !== before && projectNeedsMerge(read(), next)) {
      store.set({ state: mergeProjectIntoWorkflow(read(), next) })
      persist()
    }
    followUp()
  }

  const captureCopyDraft = () => JSON.stringify([browserKey, copyEpoch, read().copy])
  const question = createCopyQuestion({
    read,
    change: apply => change(apply(read())),
    captureCopyDraft,
    show: newCopy => store.set({ newCopy }),
    sayMovedOn: sayFailed,
  })
  const textLock = createTaskLock(textBusy => store.set({ textBusy }))

  const operations: WorkflowOperations = {
    read,
    update(patch) {
      const before = read()
      const next = typeof patch === 'function' ? patch(before) : { ...before, ...patch }
      const isOther = next.coverStyle !== before.coverStyle || next.coverRecipe !== before.coverRecipe
      // The settings of an earlier text come back with whether they were chosen.
      const choosesCover = isOther && next.coverDefaultsApplied === before.coverDefaultsApplied
      change(choosesCover ? { ...next, coverDefaultsApplied: true } : next)
    },
    applyDefaults: patch => change({ ...read(), ...patch }, true),
    setArtifact: (kind, artifact) => change({ ...read(), artifacts: { ...read().artifacts, [kind]: artifact } }),
    searched: async kind => bound?.recovery.searched(kind),
    clearDownstream: step => change(clearDownstream(read(), step)),

    captureTitleDraft: () => titleDraftOf(read()),
    applyTitle(draft, title) {
      const before = read()
      const fits = !closed && sameTitleDraft(draft, titleDraftOf(before))
      if (fits) publish(withTitleRevision(before, { ...before, title }))
      return fits
    },
    captureCopyDraft,
    requestCopyReplacement: async (...input) => !closed && question.request(...input),
    acquireTextTask: textLock.acquire,
    isTextTaskBusy: textLock.isBusy,
    followProject,
    renameSource: (before, now) => publish(withSourceRenamed(read(), before, now)),
    publishDownloads: new Set(),
  }

  return {
    store,
    operations,
    answerCopyQuestion: question.answer,
    voiceSync: unbound?.voiceSync,

    /** Loads the stored state and starts the helpers. */
    open() {
      closed = false
      if (unbound) return void hydrate(unbound)
      persist()
      followUp()
    },
    close() {
      closed = true
      question.answer(false)
      bound?.recovery.stop()
      unbound?.voiceSync.stop()
    },

    async saveBeforeUpdate(): Promise<void> {
      if (!userId || !store.read().hydrated) return
      if (textLock.isBusy()) throw new Error('请等待当前文案生成完成')
      if (project) persist()
      else await unbound?.draft.flush()
    },
  }
}
