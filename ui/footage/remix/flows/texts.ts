import type { RemixJob } from '#common/creation/remix.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { settlementOf } from '#ui/creation/model/requests/settling.ts'
import { waitForJob } from '#ui/creation/model/requests/waiting.ts'
import { isSilent, type RemixAsset } from '../model/draft.ts'
import { remixErrorMessages, UNKNOWN_OUTCOME } from '../model/job.ts'
import { noTranscript, type RemixStore } from './remix-state.ts'
import type { createRemixRequests } from './requests.ts'

const EVERY_MS = 1500
const NOTHING_SAID = '未检测到可用口播，请选择有人声的音频或口播视频'

type Wanted = {
  known: string | undefined
  order(): Promise<RemixJob>
  /** Called with the progress, as far as the cloud has words for it. */
  tell(label?: string): void
  /** The message when the job takes too long to wait for. */
  late: string
  forget(): void
  signal: AbortSignal
}

/** The two ways to a generated script: from an analysis of the materials, and from the transcript of a video. */
export function createScriptFlows(remix: RemixStore, requests: ReturnType<typeof createRemixRequests>) {
  const { needs, draft, update, say, tellTranscript, run } = remix
  const { api, workspace } = needs

  /**
   * The ended job of a request, which is ordered first unless its id is `known`. Forgets a request whose job is gone, or
   * refused by the cloud: looking it up again would never end.
   */
  async function jobOf({ known, order, tell, late, forget, signal }: Wanted): Promise<RemixJob> {
    try {
      const id = known ?? (await order()).id
      return await waitForJob({
        read: () => api.job(id),
        running: ({ progress }) => tell(progress?.label),
        everyMs: EVERY_MS,
        remembered: known !== undefined,
        late,
        signal,
      })
    } catch (error) {
      if (isGone(error) || settlementOf('remixText', error) === 'refused') forget()
      throw error
    }
  }

  const forgetScript = () => update({ aiIntent: undefined })
  const forgetTranscript = () => update({ transcriptIntent: undefined })

  async function analysed(signal: AbortSignal): Promise<void> {
    const { aiIntent, materials, brief } = draft()
    const ids = aiIntent?.ids ?? materials.map(({ id }) => id)
    if (ids.length === 0) throw new Error('请先添加画面素材')
    const { status, error } = await jobOf({
      known: aiIntent?.analysisId,
      order: () => requests.analysis({ ids, brief: aiIntent?.brief ?? brief }),
      tell: (label = '正在理解画面素材…') => say(label),
      late: '素材还在理解，请稍后查询原文案请求',
      forget: forgetScript,
      signal,
    })
    if (status === 'succeeded') return
    if (error !== UNKNOWN_OUTCOME) forgetScript()
    throw new Error(remixErrorMessages(error) || '素材理解失败')
  }

  async function spoken(signal: AbortSignal): Promise<string> {
    const { transcriptIntent: intent, transcriptSource: source } = draft()
    if (!intent && (!source || isSilent(source))) throw new Error('请选择带声音的视频')
    if (!(await workspace.flush())) throw new Error('请先创建实拍作品')
    const { status, error, text } = await jobOf({
      known: intent?.jobId,
      order: () => requests.transcript({ sourceId: intent?.sourceId ?? source?.id ?? '' }),
      tell: (status = '正在提取视频文案…') => tellTranscript({ status }),
      late: '文案还在提取，请稍后查询原提取请求',
      forget: forgetTranscript,
      signal,
    })
    if (status !== 'succeeded') {
      if (error === UNKNOWN_OUTCOME) throw new Error('结果尚未确认，请查询原提取请求')
      forgetTranscript()
      tellTranscript({ finished: true })
      throw new Error(error === NOTHING_SAID ? error : '文案提取未完成，请检查视频后重试')
    }
    tellTranscript({ finished: true })
    if (text.trim() === '') throw new Error('没有识别到可用文案')
    return text
  }

  return {
    /** Has a script written about the materials, or resumes the pending request. */
    writeScript: () =>
      run('script', async signal => {
        if (!(await workspace.flush())) throw new Error('请先创建作品')
        // Once the text is ordered it is found by its own key, even when the analysis was deleted.
        if (!draft().aiIntent?.scriptSubmitted) await analysed(signal)
        const { aiIntent } = draft()
        const answer = aiIntent && (await requests.script(aiIntent))
        if (answer && 'failure' in answer) throw new Error(answer.failure)
        say('')
      }),
    /** Adopts the suggested script, or discards it. */
    answerSuggestion(adopt: boolean) {
      const { aiSuggestion: script = '' } = draft()
      const taken = { script, scriptTab: 'manual', adoptedSuggestion: script } as const
      update({ aiSuggestion: undefined, ...(adopt && taken) })
    },

    /** Transcribes a video, or resumes the pending request. */
    transcribe: () =>
      run(
        'transcript',
        async signal => {
          tellTranscript({ status: '' })
          const transcriptText = await spoken(signal)
          update({ transcriptText, transcribed: transcriptText })
          tellTranscript({ status: '' })
        },
        error => tellTranscript({ status: cleanBridgeError(error, '请求未完成，请查询原提取请求') }),
      ),
    adoptTranscript() {
      const { transcriptText: script = '' } = draft()
      update({ script, scriptTab: 'manual', transcriptIntent: undefined, transcriptText: undefined })
      tellTranscript(noTranscript)
    },
    /** Discards the transcript or its pending request, so that another video can be chosen. */
    transcribeOther() {
      update({ transcriptIntent: undefined, transcriptText: undefined })
      tellTranscript(noTranscript)
    },
    chooseTranscriptSource(transcriptSource: RemixAsset | undefined) {
      update({ transcriptSource, transcriptText: undefined })
      tellTranscript(noTranscript)
    },
  }
}
