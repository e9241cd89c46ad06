/*
 * Turns a video link into its transcript: one POST starts the extraction, then GETs ask for it by
 * id until text arrives. Both kinds of answer pass through `read`, which also replaces technical
 * errors with a message for the user.
 */
import { isRecord } from '#common/checks.ts'
import type { Transcription } from '#common/cloud/answers/texts.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { messageOf } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import type { CloudCall } from '#ui/kit/cloud/request.ts'

/** The transcript of a video. `id` identifies it as the source of a new copy. */
export type TranscriptReceipt = { id: string; transcript: string }

const PATH = '/v1/copy/transcriptions' satisfies CloudPath<'POST'>
const POLLS = 90
const POLL_MS = 2000
export const SERVICE_BUSY = '服务繁忙，请稍后再试'

export function createTranscriptions(request: CloudCall, wait: (ms: number) => Promise<unknown> = pause) {
  async function read(asked: Promise<Transcription>): Promise<TranscriptReceipt> {
    // An error about the link itself passes unchanged, since the user can correct that. Others
    // become the busy message and keep the original as `cause`.
    const answer = await asked.catch(error => {
      const isAboutLink = messageOf(error).includes('请粘贴有效的抖音或视频号作品链接')
      throw isAboutLink ? error : new Error(SERVICE_BUSY, { cause: error })
    })
    if (!isRecord(answer) || answer.status === 'failed') throw new Error(SERVICE_BUSY)
    const { id, status, transcript } = answer
    // Unfinished work gives an empty transcript, which tells the loop below to ask again.
    return { id: String(id), transcript: status === 'succeeded' && typeof transcript === 'string' ? transcript : '' }
  }

  return {
    async extractWithReceipt(url: string): Promise<TranscriptReceipt> {
      let receipt = await read(request('POST', PATH, { url }))
      for (let polls = 0; !receipt.transcript; polls++) {
        // After 90 polls, 2 seconds apart, the waits add up to 180 seconds and the loop gives up.
        if (polls === POLLS) throw new Error('视频文案仍在提取，请稍后再次打开')
        await wait(POLL_MS)
        receipt = await read(request('GET', `${PATH}/${receipt.id}`))
      }
      return receipt
    },
  }
}

export const transcriptions = createTranscriptions(callCloud)
