import { type Pronunciation, voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { newHexId } from '#ui/creation/hex.ts'
import { cleanBridgeError } from '#ui/creation/model/requests/failures.ts'
import { toast } from '#ui/frame/notices/toasts.ts'

export type RememberedReading = Omit<Pronunciation, 'id' | 'version'>

type Needs = Pick<typeof voiceApi, 'pronunciations' | 'savePronunciation'>

/** Keeps how a word is read for later copies; the account has one reading for each word and language. */
export async function rememberReading(reading: RememberedReading, api: Needs = voiceApi): Promise<void> {
  const { word, speech_profile } = reading
  try {
    const { items } = await api.pronunciations()
    const known = items.find(item => item.word === word && item.speech_profile === speech_profile)
    await api.savePronunciation(known?.id ?? newHexId(), { ...reading, expected_version: known?.version ?? 0 })
    toast.success('已记住此词读音')
  } catch (error) {
    toast.error(cleanBridgeError(error, '读音未能保存，当前标注已保留'))
  }
}
