import { hasEnded } from '#common/creation/jobs.ts'
import type { RemixJob } from '#common/creation/remix.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { settlementOf } from '#ui/creation/model/requests/settling.ts'
import { isSilent, type RemixAsset } from '../model/draft.ts'
import { remixErrorMessages, UNKNOWN_OUTCOME } from '../model/job.ts'
import { noTranscript, type RemixStore } from './remix-state.ts'
import type { createRemixRequests } from './requests.ts'

const EVERY_MS = 1500
const NOTHING_SAID = '未检测到可用口播，请选择有人声的音频或口播视频'

/** The two ways to a generated script: from an analysis of the materials, and from the transcript of a video. */
export function createScriptFlows(remix: RemixStore, requests: ReturnType<typeof createRemixRequests>) {
  const { needs, state, draft, update, say, tellTranscript, run } = remix
  const { api, workspace, wait } = needs

  async function ended(job: RemixJob, tell: (label?: string) => void, signal: AbortSignal): Promise<RemixJob> {
    for (let now = job; ; now = await api.job(job.id)) {
      signal.throwIfAborted()
      if (hasEnded(now)) return now
      tell(now.progress?.label)
      await wait(EVERY_MS, signal)
    }
  }
  /** Forgets a request whose job is gone, or refused by the cloud: looking it up again would never end. */
  async function unlessRefused<Value>(work: Promise<Value>, forget: () => void): Promise<Value> {
    return work.catch(error => {
      if (isGone(error) || settlementOf('remixText', error) === 'refused') forget()
      throw error
    })
  }

  const forgetScript = () => update({ aiIntent: undefined })
  const forgetTranscript = () => update({ transcriptIntent: undefined })

  async function analysed(signal: AbortSignal): Promise<void> {
    const { aiIntent, materials, brief } = draft()
    const ids = aiIntent?.ids ?? materials.map(({ id }) => id)
    if (ids.length === 0) throw new Error('请先添加画面素材')
    const begun = aiIntent?.analysisId
      ? api.job(aiIntent.analysisId)
      : requests.analysis({ ids, brief: aiIntent?.brief ?? brief })
    const tell = (label = '正在理解画面素材…') => say(label)
    const { status, error } = await unlessRefused(
      begun.then(job => ended(job, tell, signal)),
      forgetScript,
    )
    if (status === 'succeeded') return
    if (error !== UNKNOWN_OUTCOME) forgetScript()
    throw new Error(remixErrorMessages(error) || '素材理解失败')
  }

  async function spoken(signal: AbortSignal): Promise<string> {
    const { transcriptIntent: intent, transcriptSource: source } = draft()
    if (!intent && (!source || isSilent(source))) throw new Error('请选择带声音的视频')
    if (!(await workspace.flush())) throw new Error('请先创建实拍作品')
    const begun = intent?.jobId
      ? api.job(intent.jobId)
      : requests.transcript({ sourceId: intent?.sourceId ?? source?.id ?? '' })
    const tell = (status = '正在提取视频文案…') => tellTranscript({ status })
    const { status, error, text } = await unlessRefused(
      begun.then(job => ended(job, tell, signal)),
      forgetTranscript,
    )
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
      update({ aiSuggestion: undefined, ...(adopt && { script, scriptTab: 'manual' }) })
    },

    /** Transcribes a video, or resumes the pending request. */
    transcribe: () =>
      run(
        'transcript',
        async signal => {
          tellTranscript({ status: '' })
          const text = await spoken(signal)
          tellTranscript({ text, status: '' })
        },
        error => tellTranscript({ status: cleanBridgeError(error, '请求未完成，请查询原提取请求') }),
      ),
    editTranscript: (text: string) => tellTranscript({ text }),
    adoptTranscript() {
      update({ script: state.read().transcript.text, scriptTab: 'manual', transcriptIntent: undefined })
      tellTranscript(noTranscript)
    },
    /** Discards the transcript, so that another video can be chosen. */
    transcribeOther() {
      forgetTranscript()
      tellTranscript(noTranscript)
    },
    chooseTranscriptSource(transcriptSource: RemixAsset | undefined) {
      update({ transcriptSource })
      tellTranscript(noTranscript)
    },
  }
}
