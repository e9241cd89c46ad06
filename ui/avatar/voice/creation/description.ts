import { codePointLength } from '#common/checks.ts'
import { type GenerationJob, hasEnded } from '#common/creation/jobs.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { VoiceDescription, VoiceNaming, VoiceOperation } from '#common/creation/voice.ts'
import { memoryPendingStore } from '#common/send-once.ts'
import { pause } from '#common/waiting.ts'
import { voiceCreationTemplates } from '#ui/creation/model/voice/creation.ts'
import type { Form } from './form.ts'
import { createVoiceOrders, type Standing } from './orders.ts'
import { type Candidate, canCreate, describedVoice, isBusy, isDescriptionLocked, limits, typedName } from './state.ts'

export type DescriptionNeeds = {
  create(body: VoiceDescription, key: string): Promise<VoiceOperation>
  job(id: string): Promise<GenerationJob>
  saveCandidate(id: string, body: VoiceNaming, key: string): Promise<LibraryAsset>
  operation(key: string): Promise<VoiceOperation>
}

const FAILED = '创建未完成'
const UNSAVED = '声音未能保存'

/** Creates voices from a description. Each paid order yields a candidate to listen to, and one of them is saved. */
export function createDescription(form: Form, needs: DescriptionNeeds) {
  const { read, set, say } = form
  const nextTurn = form.turns()

  const orders = createVoiceOrders<VoiceDescription>({
    snapshot: form.snapshot,
    operation: needs.operation,
    store: form.orderStore<VoiceDescription>({ read: ({ intent }) => intent, put: intent => ({ intent }) }),
    send: needs.create,
    /** Replaces the order by its candidate in one write, so that a kill loses neither. */
    async keep({ status, id, job_id, ...more }) {
      const { intent } = read()
      if (status !== 'succeeded' || !intent || !id || !job_id) return
      const candidate: Candidate = { ...intent.body, ...more, id, job_id }
      await form.keep({ intent: null, candidates: [...without(id).candidates, candidate] })
    },
    sentences: {
      failed: FAILED,
      waiting: ({ status, message }) => (status === 'uncertain' ? message || FAILED : '声音正在创建，可以查询本次结果'),
      unclear: '创建结果待确认，请查询本次结果',
    },
  })

  /** The idempotency key follows from the candidate's id, so a pending save needs no lasting storage. */
  const saves = createVoiceOrders<VoiceNaming>({
    snapshot: form.snapshot,
    operation: needs.operation,
    store: memoryPendingStore(),
    newKey: id => `save-candidate-${id}`,
    async send(body, key) {
      return { status: 'succeeded', asset: await needs.saveCandidate(key.replace('save-candidate-', ''), body, key) }
    },
    sentences: { failed: UNSAVED, waiting: ({ message }) => message || UNSAVED, unclear: UNSAVED },
  })

  const without = (id: string) => ({ candidates: read().candidates.filter(each => each.id !== id) })
  const unfinished = () => read().candidates.filter(({ job }) => !job || !hasEnded(job))

  /** Polls the candidates' jobs until all have ended. */
  async function follow() {
    const signal = nextTurn()
    while (unfinished().length) {
      await pause(3000, signal).catch(() => {})
      if (signal.aborted) return
      const jobs = await Promise.all(unfinished().map(({ job_id }) => needs.job(job_id).catch(() => undefined)))
      if (signal.aborted) return
      // Candidates may have been added during the wait.
      set({
        candidates: read().candidates.map(candidate => ({
          ...candidate,
          job: jobs.find(job => job?.id === candidate.job_id) ?? candidate.job,
        })),
      })
    }
  }

  function show(standing: Standing) {
    if (standing.state === 'over') set({ intent: null })
    if (standing.state === 'unsent') {
      const { intent } = read()
      set({ intent: intent && { ...intent, unknown: true }, message: '本次请求尚未提交，可以重试本次创建' })
    }
    if ('message' in standing) say(standing.message)
    if (standing.state === 'done') void follow()
  }

  return {
    /** Resumes polling for restored candidates. */
    open: () => void follow(),

    choose(id: string) {
      const template = voiceCreationTemplates.find(each => each.id === id)
      if (!template || isDescriptionLocked(read())) return
      set({ template: id, name: template.name, prompt: template.prompt, tuning: {} })
    },

    /** Orders a voice, or looks up the pending order. */
    async create() {
      if (!canCreate(read())) return
      await form.act(
        'create',
        async () => {
          const { intent } = read()
          if (intent && !intent.unknown) return show(await orders.resume('description'))
          const body = intent?.body ?? describedVoice(read())
          if (codePointLength(body.prompt) > limits.prompt) return say('声音描述最多500字')
          show(await orders.send('description', body))
        },
        '创建结果待确认，请查询本次结果',
      )
    },

    /** Drops a candidate that the user doesn't want. */
    remove({ id, name }: Candidate) {
      if (isBusy(read())) return
      const { candidates } = without(id)
      const next = candidates.at(-1)
      // Left in the field, the name would pass for one that was typed for another candidate.
      set({ candidates, ...(next && read().name.trim() === name && { name: next.name }) })
    },

    /**
     * Saves a candidate to the library. It stays among the candidates until then, or until the user removes it or the cloud
     * has deleted it.
     */
    save: ({ id, name, transcript = '' }: Candidate) =>
      form.act(
        'save',
        async () => {
          const standing = await saves.send(id, { name: typedName(read()) || name, transcript, language: 'zh' })
          const asset = standing.state === 'done' && standing.value.asset
          // If this fails, the next opening shows the voice once more, and saving it again gives the same one.
          if (asset || (standing.state === 'over' && standing.gone)) await form.keep(without(id)).catch(() => {})
          if (asset) return form.finish(asset)
          if ('message' in standing) say(standing.message)
        },
        UNSAVED,
      ),
  }
}
