import type { GenerationJob } from '#common/creation/jobs.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { coverJobBody } from '#ui/creation/model/requests/bodies.ts'
import { coverDocumentForRequest } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { pollJob } from '#ui/creation/orders/results.ts'
import { createStore } from '#ui/kit/store.ts'
import { type CoverEntry, entryFields, photoJobOf } from './document.ts'

export type EditingNeeds = {
  cloud: Pick<typeof cloudApi, 'create' | 'jobByKey' | 'cancel' | 'job' | 'media'>
  /** The workflow as it is now. */
  read(): WorkflowState
}

export type CoverEditing = ReturnType<typeof createCoverEditing>

/** Debounces the previews: one is ordered after a pause of this length. */
const REST_MS = 900

/** The request for a preview. The cloud's AI edits cost money, so a preview only blurs and darkens the photo. */
function previewBody(state: WorkflowState, entry: CoverEntry) {
  const document = coverDocumentForRequest(entry) ?? entry.document
  const fields = entryFields({ ...entry, document }, photoJobOf(state.artifacts.cover?.snapshot ?? {}))
  return { ...coverJobBody({ ...state, ...fields }), cover_preview: true }
}

/**
 * One session of the cover editor: its undo history, and the preview of the current entry. It doesn't change the
 * workflow.
 */
export function createCoverEditing(first: CoverEntry, { cloud, read }: EditingNeeds) {
  const entries = [first]
  const store = createStore({ entry: first, index: 0, last: 0, image: '', status: '', failed: false })
  /** Aborts the pending preview; undefined while previews are off. */
  let drawing: AbortController | undefined

  async function order(entry: CoverEntry): Promise<GenerationJob> {
    const body = previewBody(read(), entry)
    const key = `cover-preview-${crypto.randomUUID()}`
    store.set({ status: '正在绘制预览…' })
    try {
      return await cloud.create(body, key)
    } catch (error) {
      const found = await cloud.jobByKey(key)
      if ('id' in found && found.id) return found
      throw error
    }
  }

  async function draw(entry: CoverEntry, signal: AbortSignal) {
    const { id } = await order(entry)
    // Best effort: a preview that can't be cancelled ends by itself.
    const cancel = () => void cloud.cancel(id).catch(() => {})
    if (signal.aborted) return cancel()
    function end(change: { status: string; image?: string; failed?: boolean }) {
      signal.removeEventListener('abort', cancel)
      store.set(change)
    }
    const stop = pollJob(id, {
      job: cloud.job,
      media: cloud.media,
      status: status => store.set({ status }),
      complete: (_job, { url }) => end({ image: url, status: '预览已更新' }),
      failed: status => end({ status, failed: true }),
    })
    signal.addEventListener('abort', stop)
    signal.addEventListener('abort', cancel)
  }

  function redraw() {
    drawing?.abort()
    drawing = new AbortController()
    const { signal } = drawing
    const { entry, index } = store.read()
    if (index === 0) return store.set({ image: '', status: '当前封面', failed: false })
    store.set({ status: '等待绘制预览…', failed: false })
    const failed = (error: unknown) =>
      signal.aborted || store.set({ status: cleanBridgeError(error, '预览暂不可用'), failed: true })
    const resting = setTimeout(() => draw(entry, signal).catch(failed), REST_MS)
    signal.addEventListener('abort', () => clearTimeout(resting))
  }

  function show(index: number) {
    const entry = entries[index]
    if (!entry) return
    store.set({ entry, index, last: entries.length - 1 })
    if (drawing) redraw()
  }

  return {
    store,
    /** Adds a change to the history; undone changes are dropped. */
    record(entry: CoverEntry) {
      const next = store.read().index + 1
      entries.splice(next, entries.length, entry)
      show(next)
    },
    undo: () => show(store.read().index - 1),
    redo: () => show(store.read().index + 1),
    /** Starts to draw previews; the returned function stops it. */
    start(): () => void {
      redraw()
      return () => {
        drawing?.abort()
        drawing = undefined
      }
    },
  }
}
