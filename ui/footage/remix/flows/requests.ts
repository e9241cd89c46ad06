/*
 * Sends the paid requests of one editor through `createSendOnce`, with the draft as the store of
 * whatever is pending. `request` joins a `Place`, which maps a key and body to draft fields, with
 * a way to send, to look up and to keep the answer. Key and body are written and flushed before
 * sending; `keep` then records the result. The analysis and the script share one `aiIntent`: the
 * script needs the `analysisId` that the analysis leaves there.
 */
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { RemixJob, RemixJobBody } from '#common/creation/remix.ts'
import { statusOf } from '#common/failure.ts'
import { createSendOnce, type Found, type PendingStore, settlementBy } from '#common/send-once.ts'
import { answerOf, type RequestFamily, settling } from '#ui/creation/model/requests/settling.ts'
import type { DerivedIntent, RemixDraft, ScriptIntent } from '../model/draft.ts'
import type { RemixStore } from './remix-state.ts'

/** Where the draft stores a pending request. */
type Place<Body> = {
  read(draft: RemixDraft): { key: string; body: Body } | undefined | false
  write(key: string, body: Body): Partial<RemixDraft>
  /** The changes that remove a request without a result. */
  forget(draft: RemixDraft): Partial<RemixDraft>
}

type Request<Body, Answer> = {
  family: RequestFamily
  place: Place<Body>
  send(body: Body, key: string): Promise<Answer>
  find(key: string): Promise<Found<Answer>>
  /** Stores the result and removes the request, in one change of the draft. */
  keep(answer: Answer): unknown
  newKey?(): string
}

const UNCLEAR = '操作未完成，请查询原任务'

/**
 * Tells a key the cloud doesn't know from a look-up that failed: 404 gives `none`, while 503 gives
 * `unclear`, because the request may exist and sending it as a new one could be paid twice.
 */
async function lookedUp<Answer>(read: Promise<Answer>): Promise<Found<Answer>> {
  try {
    return { state: 'found', value: await read }
  } catch (error) {
    return statusOf(error) === 404 ? { state: 'none' } : { state: 'unclear', error: failedAnswer(error).cloudError }
  }
}

/** The outcome of a request for a script. */
type ScriptAnswer = { text: string } | { failure: string }

/** The paid requests of the remix editor, each made at most once: their idempotency keys are stored in the draft. */
export function createRemixRequests(remix: RemixStore) {
  const { needs, draft, update } = remix
  const { api, workspace, newKey } = needs
  const projectId = () => needs.project()?.id ?? ''

  // `own` keeps the optional `newKey` apart, so that it doesn't hide the one from `needs`, which
  // is the fallback.
  function request<Body, Answer>({ family, place, send, find, keep, ...own }: Request<Body, Answer>) {
    const store: PendingStore = {
      async read() {
        const entry = place.read(draft())
        return entry ? { key: entry.key, body: JSON.stringify(entry.body), at: 0 } : null
      },
      async write(_, { key, body }) {
        update(place.write(key, JSON.parse(body)))
        // The key has to be stored with the project before the request leaves; otherwise a crash
        // would lose track of a request that may be paid.
        await workspace.flush()
      },
      async remove() {
        update(place.forget(draft()))
      },
    }
    const once = createSendOnce<Answer>({
      store,
      snapshot: remix.snapshot,
      settling: settling[family],
      find,
      keep: async answer => void (await keep(answer)),
      newKey: own.newKey ?? newKey,
      clock: needs.now,
      send: (body, key) => send(body as Body, key),
    })
    return async (body: Body): Promise<Answer> => {
      const outcome = await once.send(family, body)
      // The cloud knows the key, but refuses to tell more: another look-up would never end it.
      if (outcome.state === 'unclear' && settlementBy(settling[family], outcome.error) === 'refused')
        update(place.forget(draft()))
      return answerOf(outcome, UNCLEAR)
    }
  }

  const jobOf = (key: string) => lookedUp(api.byKey(key))

  const order = request<RemixJobBody, RemixJob>({
    family: 'remix',
    place: {
      read: ({ pending }) => pending,
      write: (key, body) => ({ pending: { key, body } }),
      forget: () => ({ pending: undefined }),
    },
    send: api.generate,
    find: jobOf,
    keep({ id }) {
      const { pending, materials, mode, oral } = draft()
      const submittedAssets = [...materials, ...(mode === 'oral' && oral ? [oral] : [])]
      // The body must be read from `pending` before this change clears it. With material b and
      // oral video a in oral mode, `submittedAssets` is [b, a]. `selected` belonged to the former
      // job.
      update({ pending: undefined, jobId: id, selected: undefined, submitted: pending?.body, submittedAssets })
    },
  })

  const change = request<Omit<DerivedIntent, 'key'>, RemixJob>({
    family: 'remix',
    place: {
      read({ derivedIntent }) {
        const { key, candidate, shots } = derivedIntent ?? {}
        return key !== undefined && candidate !== undefined && { key, body: { candidate, shots } }
      },
      write: (key, body) => ({ derivedIntent: { key, ...body } }),
      forget: () => ({ derivedIntent: undefined }),
    },
    send({ candidate, shots }, key) {
      const { jobId = '' } = draft()
      // Tests for presence, not length: an empty list of shots is still an adjustment.
      return shots ? api.adjust(jobId, candidate, shots, key) : api.retry(jobId, candidate, key)
    },
    find: jobOf,
    keep({ candidates }) {
      const { shots, candidate } = draft().derivedIntent ?? {}
      // An adjustment selects the first candidate of the answer; a retry selects the candidate it
      // was made for.
      update({ derivedIntent: undefined, selected: shots ? candidates[0]?.id : candidate })
    },
  })

  /** The analysis of the materials; its job's id stays in the intent until the script is there. */
  const analysis = request<Pick<ScriptIntent, 'ids' | 'brief'>, RemixJob>({
    family: 'remixText',
    place: {
      read: ({ aiIntent }) => aiIntent && { key: aiIntent.key, body: { ids: aiIntent.ids, brief: aiIntent.brief } },
      // The script's key is drawn together with the analysis key, so it is stored before the
      // script is ordered.
      write: (key, body) => ({ aiIntent: { key, textKey: newKey(), ...body } }),
      // Once the analysis has a job, the intent stays, as the script still needs its `analysisId`
      // and `textKey`.
      forget: ({ aiIntent }) => (aiIntent?.analysisId ? {} : { aiIntent: undefined }),
    },
    send: ({ ids }, key) => api.analyze(projectId(), ids, key),
    find: jobOf,
    keep({ id }) {
      const { aiIntent } = draft()
      if (aiIntent) update({ aiIntent: { ...aiIntent, analysisId: id } })
      // Flushed at once, so that a later visit can read this job instead of ordering another.
      return workspace.flush()
    },
  })

  const scriptBody = ({ ids, brief, analysisId }: ScriptIntent) => ({
    project_id: projectId(),
    material_ids: ids,
    brief,
    analysis_job_id: analysisId,
  })
  const script = request<ReturnType<typeof scriptBody>, ScriptAnswer>({
    family: 'remixText',
    place: {
      // Without `scriptSubmitted` the intent belongs to the analysis alone, and no script counts
      // as pending.
      read: ({ aiIntent }) => aiIntent?.scriptSubmitted && { key: aiIntent.textKey, body: scriptBody(aiIntent) },
      // The key isn't stored here: `newKey` below hands out the `textKey` that the intent already
      // has.
      write() {
        const { aiIntent } = draft()
        return aiIntent ? { aiIntent: { ...aiIntent, scriptSubmitted: true } } : {}
      },
      forget: () => ({ aiIntent: undefined }),
    },
    newKey: () => draft().aiIntent?.textKey ?? newKey(),
    send: api.script,
    async find(key) {
      const found = await lookedUp(needs.textRequest(key))
      if (found.state !== 'found') return found
      const { status, result, error } = found.value
      // A definite failure counts as found: `keep` then ends the request, and a new one can be
      // ordered.
      if (status === 'failed')
        return {
          state: 'found',
          value: { failure: error?.message || '文案生成已明确失败，可点击生成文案重新尝试' },
        }
      if (status === 'succeeded' && result) return { state: 'found', value: { text: result.text } }
      return { state: 'unclear', error: { status: 0, message: '文案结果尚未确认，请查询原请求' } }
    },
    keep(answer) {
      // A failure has no `text`, so it clears the intent and leaves an earlier suggestion as it
      // is.
      update({ aiIntent: undefined, ...('text' in answer && { aiSuggestion: answer.text }) })
    },
  })

  const transcript = request<{ sourceId: string }, RemixJob>({
    family: 'remixText',
    place: {
      read: ({ transcriptIntent: intent }) => intent && { key: intent.key, body: { sourceId: intent.sourceId } },
      write: (key, body) => ({ transcriptIntent: { key, ...body } }),
      // As with the analysis, an intent with a `jobId` outlives this request, since the transcript
      // is still to be read from that job.
      forget: ({ transcriptIntent }) => (transcriptIntent?.jobId ? {} : { transcriptIntent: undefined }),
    },
    send: ({ sourceId }, key) => api.transcribe(projectId(), sourceId, key),
    find: jobOf,
    keep({ id }) {
      const { transcriptIntent } = draft()
      if (transcriptIntent) update({ transcriptIntent: { ...transcriptIntent, jobId: id } })
      return workspace.flush()
    },
  })

  return { order, change, analysis, script: (intent: ScriptIntent) => script(scriptBody(intent)), transcript }
}
