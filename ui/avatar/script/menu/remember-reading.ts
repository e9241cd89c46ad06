/*
 * Looks up the account's entry for the same word and speech profile and saves the new reading over
 * it, or as a new entry if there is none. A failed step ends in a toast, and the mark already set
 * in the script stays.
 */
import type { Pronunciation } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/** Keeps how a word is read for later copies; the account has one reading for each word and language. */
export async function rememberReading(reading: Omit<Pronunciation, 'id' | 'version'>): Promise<void> {
  const { word, speech_profile } = reading
  try {
    const own = (await signedIn(getDesktopBridge().getSession)).bind(voiceApi)
    const { items } = await own.pronunciations()
    const known = items.find(item => item.word === word && item.speech_profile === speech_profile)
    // A known entry at version 3 is saved under its id with 3 expected; a new one gets a fresh id
    // and 0.
    await own.savePronunciation(known?.id ?? newHexId(), { ...reading, expected_version: known?.version ?? 0 })
    toast.success('已记住此词读音')
  } catch (error) {
    toast.error(cleanBridgeError(error, '读音未能保存，当前标注已保留'))
  }
}
