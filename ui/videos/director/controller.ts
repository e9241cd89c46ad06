import type { PlainRecord } from '#common/checks.ts'
import { hasEnded } from '#common/creation/jobs.ts'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type DirectorResult, directorFingerprint, isPlannedFor } from '#ui/creation/model/form/director.ts'
import type { CreationForm, DirectorScript } from '#ui/creation/model/form/form.ts'
import { creationJobBody } from '#ui/creation/model/form/intents.ts'
import { validateCreation } from '#ui/creation/model/form/validation.ts'
import { patienceFor } from '#ui/creation/model/requests/waiting.ts'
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
  /** The requests in flight, by key. The map outlives the page: a plan goes on after unmount. */
  underWay: Map<string, Promise<Submitted | undefined>>
  complain(sentence: string): void
  uuid(): string
  pause(ms: number, signal: AbortSignal): Promise<void>
}

/** Has a video planned shot by shot, with one request for each state of the form. */
export function createCommerceDirector(needs: DirectorNeeds) {
  const { project, form, underWay, api } = needs
  const opened = project()
  const stored = opened && directorDraftOf(opened)
  const store = createStore<{ draft: CommerceDirectorDraft | null; sending: boolean; isLate: boolean }>({
    draft: stored && fitDirectorDraft(stored),
    sending: false,
    isLate: false,
  })
  const current = () => store.read().draft
  let scope = AbortSignal.abort()
  let nextLook = new AbortController()
  /** From when on an open plan counts as late. */
  let lateFrom = 0
  /** The plan whose first report of an interruption was ignored: its second part may just be about to begin. */
  let interruptedKey = ''

  function save(draft: CommerceDirectorDraft) {
    store.set({ draft, isLate: Date.now() >= lateFrom })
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

  /** A changed script has to be confirmed again. */
  function withdrawConfirmation() {
    const { commerce } = form()
    if (commerce.director) needs.update({ commerce: { ...commerce, director: null } })
  }

  /** Applies what the cloud says about a plan. `reason` is the message where the answer has none. */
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
   * Whether an answer is inconclusive: the request, or its second part, has still to arrive, or the cloud has forgotten
   * a plan that ended long ago. Of one that was given up, only the end counts: its script was paid for.
   */
  function isEmpty({ requestKey: key, status }: DirectorResult): boolean {
    const { draft, sending } = store.read()
    if (draft?.status === 'cancelled') return !hasEnded({ status })
    if (!canGoOn({ status })) return false
    if (sending || draft?.status === 'succeeded' || draft?.status === 'failed') return true
    const isNews = status === 'interrupted' && isPlanning(draft) && interruptedKey !== key
    if (isNews) interruptedKey = key
    return isNews
  }

  async function query(): Promise<void> {
    const asked = current()
    if (!asked) return
    // Only the plan's own answer tells why it was refused, no later look-up: the message is kept.
    const refusal = canGoOn(asked) ? asked.message : ''
    try {
      const result = await api.directorResult(asked.key)
      if (isEmpty(result)) lookLater()
      else apply(asked.key, result, canGoOn(result) ? refusal : '')
    } catch (error) {
      // A draft that has changed meanwhile is newer than this failure.
      if (!scope.aborted && current() === asked)
        save({ ...asked, message: refusal || cleanBridgeError(error, LOOK_UP_FAILED) })
    }
  }

  /** Awaits a request in flight, and applies its outcome. */
  async function follow(key: string, work: Promise<Submitted | undefined>): Promise<void> {
    const signal = scope
    store.set({ sending: true })
    const submitted = await work
    if (signal.aborted) return
    store.set({ sending: false })
    const draft = current()
    // Polling was faster: the plan has arrived.
    if (!submitted || draft?.key !== key || draft.status !== 'submitting') return
    const { result, reason } = submitted
    if (result) apply(key, result, reason)
    else save({ ...draft, status: 'unknown', message: reason })
  }

  function submit(draft: CommerceDirectorDraft, isKnown: boolean): Promise<void> {
    lateFrom = Date.now() + patienceFor(false)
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

    /** Called when the page is mounted. Call the returned function on unmount. */
    open(): () => void {
      const ending = new AbortController()
      scope = ending.signal
      lateFrom = Date.now() + patienceFor(true)
      const draft = current()
      const sent = draft && underWay.get(draft.key)
      if (sent) void follow(draft.key, sent)
      if (draft) void query()
      return () => {
        ending.abort()
        nextLook.abort()
      }
    },

    /** Plans the video, resumes an interrupted plan, or looks up the pending one. */
    async plan(force = false): Promise<void> {
      const open = project()
      const model = needs.model()
      if (!open || !model || store.read().sending) return
      const [problem] = validateCreation(open.mode, form(), model, true, true)
      if (problem) return needs.complain(problem)
      const draft = current()
      if (isOpenPlan(draft)) return query()
      if (!force && draft && isPlannedFor(draft.source, open.mode, form())) {
        if (draft.script) return
        if (canGoOn(draft)) return submit({ ...draft, status: 'submitting', message: '' }, true)
      }
      const { previous, ...last } = draft ?? {}
      const unplanned = { ...form(), commerce: { ...form().commerce, director: null } }
      return submit(
        {
          key: needs.uuid(),
          source: directorFingerprint(open.mode, form()),
          status: 'submitting',
          message: '',
          body: creationJobBody(open, unplanned, model),
          previous: draft?.script ? (last as CommerceDirectorDraft) : previous,
        },
        false,
      )
    },

    /**
     * Ends the wait for the open plan, so that another can be made. Looks it up once more: a plan that has ended by now
     * is taken. Rejects when the cloud can't be asked, and the plan stays open.
     */
    async giveUp(): Promise<void> {
      const asked = current()
      if (!asked || store.read().sending) return
      const result = await api.directorResult(asked.key)
      const draft = current()
      if (scope.aborted || draft?.key !== asked.key || !isOpenPlan(draft)) return
      if (hasEnded(result)) apply(asked.key, result)
      else save({ ...draft, status: 'cancelled' })
    },

    edit(script: DirectorScript): void {
      const draft = current()
      if (!draft || script === draft.script) return
      save({ ...draft, script, edited: true })
      withdrawConfirmation()
    },

    /** Restores the script that the present one has replaced. The two change places, so that neither is lost. */
    restorePrevious(): void {
      const { draft, sending } = store.read()
      if (sending || isOpenPlan(draft) || !draft?.previous?.script) return
      const { previous, ...replaced } = draft
      save(replaced.script ? { ...previous, previous: replaced } : previous)
      withdrawConfirmation()
    },
  }
}
