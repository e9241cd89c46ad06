import type { LibraryAsset } from '#common/creation/media.ts'
import type { Preparation, VoiceNaming, VoiceOperation } from '#common/creation/voice.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { referenceLanguage } from '#ui/creation/model/voice/creation.ts'
import type { Form } from './form.ts'
import { createVoiceOrders } from './orders.ts'
import { canSaveRecording, cutName, isPrepared, typedName } from './state.ts'

const LARGEST = 64 * 1024 * 1024
const EXPIRED = '参考片段已过期，请重新整理参考音频'

export type RecordingNeeds = {
  selectLocal(kind: 'voice_source', name: string, file: File): Promise<{ id: string }>
  prepare(body: { source_id: string; start?: number; end?: number }, key: string): Promise<Preparation['job']>
  preparation(jobId: string): Promise<Preparation>
  saveReference(jobId: string, body: VoiceNaming, key: string): Promise<LibraryAsset>
  operation(key: string): Promise<VoiceOperation>
}

/** Creates a voice from a recording: the cloud cuts out a clip and transcribes it. */
export function createRecording(form: Form, needs: RecordingNeeds) {
  const { read, set, say } = form
  const nextTurn = form.turns()
  /** The job whose suggestions were copied into the fields: later polls must not overwrite the user's edits. */
  let taken = ''

  const orders = createVoiceOrders<VoiceNaming>({
    snapshot: form.snapshot,
    operation: needs.operation,
    store: form.orderStore<VoiceNaming>({
      read: ({ saveIntent }) => saveIntent,
      put: order => ({ saveIntent: order && { ...order, jobId: read().jobId } }),
    }),
    async send(body, key) {
      return { status: 'succeeded', asset: await needs.saveReference(read().jobId, body, key) }
    },
    sentences: {
      failed: '声音未能保存，请重新保存',
      waiting: ({ message }) => message || '保存结果待确认，请查询本次结果',
      unclear: '声音保存结果待确认，请查询本次结果',
    },
  })

  function show(preparation: Preparation) {
    const { job, reference } = preparation
    const hasFailed = job.status === 'failed' || job.status === 'cancelled'
    const clipTrouble = hasFailed ? '参考片段未能整理，请重新选择片段' : ''
    const standing = { preparation, preparing: !isPrepared(preparation), clipTrouble }
    if (job.status !== 'succeeded' || !reference || taken === job.id) return set(standing)
    taken = job.id
    // One write for clip and fields: for a restored clip the suggestions count as copied.
    const { transcript, language, start, end } = reference
    set({ ...standing, transcript, language, start, end })
  }

  async function follow(jobId: string) {
    const signal = nextTurn()
    while (!signal.aborted) {
      let wait = 2500
      try {
        const preparation = await needs.preparation(jobId)
        if (signal.aborted) return
        show(preparation)
        if (isPrepared(preparation)) return
      } catch (error) {
        if (signal.aborted) return
        // A pending save may have succeeded before the clip was deleted.
        // Without a clip the form offers to prepare the recording again.
        if (isGone(error))
          return set({ preparing: false, ...(!read().saveIntent && { preparation: null, clipTrouble: EXPIRED }) })
        set({ preparing: false, clipTrouble: cleanBridgeError(error, '片段进度未能读取') })
        wait = 3000
      }
      await pause(wait, signal).catch(() => {})
    }
  }

  /** The fields that the voice is saved with. Fails when the language is neither known nor chosen. */
  function naming(): VoiceNaming {
    const { name, transcript, language, preparation } = read()
    try {
      const spoken = referenceLanguage(language, preparation?.reference?.language)
      return { name: name.trim(), transcript: transcript.trim(), language: spoken }
    } catch (error) {
      set({ transcriptOpen: true })
      throw error
    }
  }

  return {
    /** Resumes a restored recording. */
    open() {
      const { jobId, preparation } = read()
      if (!jobId) return
      taken = preparation?.job.status === 'succeeded' ? jobId : ''
      set({ preparing: !(preparation && isPrepared(preparation)) })
      void follow(jobId)
    },

    choose: (file: File) =>
      form.act(
        'choose',
        async () => {
          if (file.size > LARGEST) return say('音频不得超过64MB')
          const name = cutName(file.name.replace(/\.[^.]*$/, ''))
          set({ fileName: name, ...(!typedName(read()) && { name }) })
          const { id: source } = await needs.selectLocal('voice_source', name, file)
          // Stops polling for the previous recording's clip.
          nextTurn()
          set({ source, jobId: '', preparation: null, preparing: false, clipTrouble: '' })
        },
        '上传未能完成',
      ),

    /** Has the cloud cut out a clip: the given range, or the best that it finds. */
    prepare: (range?: { start: number; end: number }) =>
      form.act(
        'prepare',
        async () => {
          set({ clipTrouble: '' })
          const job = await needs.prepare({ source_id: read().source, ...range }, crypto.randomUUID())
          taken = ''
          set({ jobId: job.id, preparation: { job }, preparing: true })
          void follow(job.id)
        },
        '片段未能整理',
      ),

    /** Saves the voice, or looks up the pending save. */
    async save() {
      if (!canSaveRecording(read())) return
      await form.act(
        'save',
        async () => {
          const standing = await orders.send('recording', read().saveIntent?.body ?? naming())
          if (standing.state === 'done' && standing.value.asset) return form.finish(standing.value.asset)
          if (standing.state === 'over')
            set({
              saveIntent: null,
              message: standing.message,
              ...(standing.gone && { preparation: null, message: EXPIRED }),
            })
          else if ('message' in standing) say(standing.message)
        },
        '声音保存结果待确认，请查询本次结果',
      )
    },
  }
}
