import type { PlainRecord } from '#common/checks.ts'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type DirectorResult, type DirectorScript, directorFingerprint } from '#ui/creation/model/form/director.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { creationJobBody } from '#ui/creation/model/form/job-body.ts'
import { validateCreation } from '#ui/creation/model/form/validation/index.ts'
import { createStore } from '#ui/kit/store.ts'
import {
  type CommerceDirectorDraft,
  canGoOn,
  directorDraftOf,
  fitDirectorDraft,
  isDirectorScriptEdited,
  isOpenPlan,
  isPlanning,
  LOOK_UP_FAILED,
  type PlanNeeds,
  type Submitted,
  submitPlan,
} from './plan.ts'

const EVERY_MS = 3000

export type DirectorNeeds = PlanNeeds & {
  /** The open project with its draft as it is now. */
  project(): CreationProject | null
  form(): CreationForm
  model(): CreationModel | undefined
  /** Changes the form, here and in the project's draft. */
  update(change: Partial<CreationForm>): void
  patchDraft(fields: PlainRecord, projectId: string): void
  /** The requests that are being sent now, by key. It outlives the screen: a plan goes on while its user looks elsewhere. */
  underWay: Map<string, Promise<Submitted | undefined>>
  complain(sentence: string): void
  uuid(): string
  pause(ms: number, signal: AbortSignal): Promise<void>
}

/** Has a video planned shot by shot: one request for each state of the form, whatever happens on the way. */
export function createCommerceDirector(needs: DirectorNeeds) {
  const { project, form, underWay, api } = needs
  const opened = project()
  const stored = opened && directorDraftOf(opened)
  const store = createStore<{ draft: CommerceDirectorDraft | null; sending: boolean }>({
    draft: stored && fitDirectorDraft(stored),
    sending: false,
  })
  const current = () => store.read().draft
  let scope = AbortSignal.abort()
  let nextLook = new AbortController()
  /** The plan that was said to have been broken off, once: its second part may just be about to begin. */
  let doubted = ''

  function save(draft: CommerceDirectorDraft) {
    store.set({ draft })
    if (opened) needs.patchDraft({ commerceDirector: draft }, opened.id)
    lookLater()
  }

  function lookLater() {
    nextLook.abort()
    if (scope.aborted || !isPlanning(current())) return
    nextLook = new AbortController()
    const { signal } = nextLook
    needs.pause(EVERY_MS, signal).then(query, () => {})
  }

  /** A script that has changed must be confirmed anew. */
  function withdrawConfirmation() {
    const { commerce } = form()
    if (commerce.director) needs.update({ commerce: { ...commerce, director: null } })
  }

  /** Takes over what the cloud has said about a plan. `reason` is why there was a need to ask. */
  function apply(key: string, result: DirectorResult, reason = '') {
    const draft = current()
    if (scope.aborted || draft?.key !== key) return
    const { status } = result
    const edited = isDirectorScriptEdited(draft)
    const script = edited ? draft.script : (result.script ?? draft.script)
    const message = result.message ?? (status === 'unknown' ? '原策划请求结果待核对，请查询进度' : reason)
    save(fitDirectorDraft({ ...draft, status, result, script, edited, message }))
  }

  /**
   * Whether an answer says nothing about the plan: the request, or its second part, has still to arrive, or the cloud
   * has forgotten what ended long ago.
   */
  function isEmpty({ requestKey: key, status }: DirectorResult): boolean {
    const { draft, sending } = store.read()
    if (!canGoOn({ status })) return false
    if (sending || draft?.status === 'succeeded' || draft?.status === 'failed') return true
    const isNews = status === 'interrupted' && isPlanning(draft) && doubted !== key
    if (isNews) doubted = key
    return isNews
  }

  async function query(): Promise<void> {
    const asked = current()
    if (!asked) return
    // Why a plan was refused is known from its own answer only: no later look says it again.
    const refusal = canGoOn(asked) ? asked.message : ''
    try {
      const result = await api.directorResult(asked.key)
      if (isEmpty(result)) lookLater()
      else apply(asked.key, result, canGoOn(result) ? refusal : '')
    } catch (error) {
      // Whatever has replaced the draft meanwhile knows more.
      if (!scope.aborted && current() === asked)
        save({ ...asked, message: refusal || cleanBridgeError(error, LOOK_UP_FAILED) })
    }
  }

  /** Waits until a request has gone out, and takes over what is known of it then. */
  async function follow(key: string, work: Promise<Submitted | undefined>): Promise<void> {
    const signal = scope
    store.set({ sending: true })
    const submitted = await work
    if (signal.aborted) return
    store.set({ sending: false })
    const draft = current()
    // A look at the plan has been faster: it has arrived.
    if (!submitted || draft?.key !== key || draft.status !== 'submitting') return
    const { result, reason } = submitted
    if (result) apply(key, result, reason)
    else save({ ...draft, status: 'unknown', message: reason })
  }

  function submit(draft: CommerceDirectorDraft, isKnown: boolean): Promise<void> {
    save(draft)
    withdrawConfirmation()
    const { key, body } = draft
    const work = submitPlan(needs, { key, body, isKnown }).finally(() => underWay.delete(key))
    underWay.set(key, work)
    return follow(key, work)
  }

  return {
    store,
    query,

    /** The screen is there. Call the answered function when it goes. */
    open(): () => void {
      const ending = new AbortController()
      scope = ending.signal
      const draft = current()
      const sent = draft && underWay.get(draft.key)
      if (sent) void follow(draft.key, sent)
      if (draft) void query()
      return () => {
        ending.abort()
        nextLook.abort()
      }
    },

    /** Plans the video, goes on with the plan that was lost, or asks about the one that is open. */
    async plan(force = false): Promise<void> {
      const open = project()
      const model = needs.model()
      if (!open || !model || store.read().sending) return
      const [problem] = validateCreation(open.mode, form(), model, true, true)
      if (problem) return needs.complain(problem)
      const draft = current()
      if (isOpenPlan(draft)) return query()
      const source = directorFingerprint(open.mode, form())
      if (!force && draft?.source === source) {
        if (draft.script) return
        if (canGoOn(draft)) return submit({ ...draft, status: 'submitting', message: '' }, true)
      }
      const { previous, ...last } = draft ?? {}
      const commerce = { ...form().commerce, director: null }
      return submit(
        {
          key: needs.uuid(),
          source,
          status: 'submitting',
          message: '',
          body: { ...creationJobBody(open, form(), model), commerce },
          previous: draft?.script ? (last as CommerceDirectorDraft) : previous,
        },
        false,
      )
    },

    edit(script: DirectorScript): void {
      const draft = current()
      if (!draft || script === draft.script) return
      save({ ...draft, script, edited: true })
      withdrawConfirmation()
    },

    restorePrevious(): void {
      const { draft, sending } = store.read()
      if (sending || isOpenPlan(draft) || !draft?.previous?.script) return
      save(draft.previous)
      withdrawConfirmation()
    },
  }
}
