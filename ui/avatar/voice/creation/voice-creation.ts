/*
 * Holds the state and actions for adding a voice, where the recording part and the description
 * part share one form. Opening the form yields an abort signal, and the two stored records are
 * then read into the state before both parts are opened. The form is given `keep`, which writes
 * the state back to storage, and `finish`, which clears a saved recording and passes the asset on.
 * Writing depends on `restored`, so restoring has to come first.
 */
import type { PublicUser } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createDescription, type DescriptionNeeds } from './description.ts'
import { createForm } from './form.ts'
import { createRecording, type RecordingNeeds } from './recording.ts'
import {
  type CreationState,
  descriptionKey,
  parseDescription,
  parseRecording,
  recordingKey,
  typedName,
  usualName,
} from './state.ts'

type VoiceCreationNeeds = RecordingNeeds &
  DescriptionNeeds & {
    user: PublicUser
    generation: number
    /** The storage for unfinished voices. */
    storage: { recordings: MirroredStorage; descriptions: MirroredStorage }
    capabilities(): Promise<{ voice_creation: boolean }>
    /** Called once the voice is in the account's library. */
    saved(asset: LibraryAsset): void
  }

/**
 * The name is the typed one, else the file name, else the name in the state. The intent and the
 * candidates are left out because they have a record of their own.
 */
function recordingText(state: CreationState): string {
  const { source, jobId, transcript, language, start, end, preparation, saveIntent } = state
  const name = typedName(state) || state.fileName || state.name
  return JSON.stringify({ source, jobId, name, transcript, language, start, end, preparation, saveIntent })
}

/** Adds a voice to the account's library. Unfinished work is restored at the next opening, even after a kill. */
export function createVoiceCreation(needs: VoiceCreationNeeds) {
  const { recordings, descriptions } = needs.storage
  const recordingPlace = recordingKey(needs.user.id)
  const descriptionPlace = descriptionKey(needs.user.id)

  async function keep(state: CreationState): Promise<void> {
    // Until the records are restored, the empty form must not overwrite them.
    if (!state.restored) return
    const { jobId, intent, candidates } = state
    // Without a `jobId` the recording's record is left as it is, not cleared; clearing is done in
    // `finish`.
    await Promise.all([
      jobId && recordings.set(recordingPlace, recordingText(state)),
      descriptions.update(descriptionPlace, () =>
        intent || candidates.length ? JSON.stringify({ intent, candidates }) : null,
      ),
    ])
  }

  async function finish(asset: LibraryAsset): Promise<void> {
    // A recording with a pending save stays stored, even when another voice was saved.
    const { saveIntent, mode } = form.read()
    if (!saveIntent || mode === 'recording') {
      // Emptied before the record is removed: with `jobId` at '' a later `keep` skips the
      // recording and can't write it back.
      form.set({ jobId: '', source: '', saveIntent: null })
      // If this fails, the next opening only shows this voice once more.
      await recordings.remove(recordingPlace).catch(() => {})
    }
    needs.saved(asset)
  }

  const form = createForm({ ...needs, keep, finish })
  const recording = createRecording(form, needs)
  const description = createDescription(form, needs)

  async function restore(signal: AbortSignal) {
    try {
      // On a failure `restored` isn't set here, so `keep` doesn't replace records that could not
      // be read.
      await Promise.all([recordings.ready, descriptions.ready])
    } catch {
      return form.say('未完成的声音未能读取，请重新打开')
    }
    if (signal.aborted) return
    const record = parseRecording(recordings.get(recordingPlace))
    const { intent, candidates } = parseDescription(descriptions.get(descriptionPlace))
    // A pending intent goes before the candidates. With no intent and two candidates, the second
    // gives the prompt and the name, and the mode is 'description'.
    const described = intent?.body ?? candidates.at(-1)
    // The record is spread first so that the fields below it win. `restored` is set together with
    // the values, so `keep` can't see one without the other.
    form.set({
      ...record,
      intent,
      candidates,
      prompt: described?.prompt ?? '',
      name: described?.name ?? record?.name ?? '',
      fileName: record?.name ?? '',
      mode: described ? 'description' : 'recording',
      restored: true,
    })
    recording.open()
    description.open()
  }

  return {
    store: form.store,
    set: form.set,
    recording,
    description,

    open() {
      const signal = form.open()
      void restore(signal)
      needs.capabilities().then(
        ({ voice_creation }) => signal.aborted || form.set({ describes: voice_creation }),
        () => {}, // Recordings work without the answer.
      )
    },
    close: form.close,

    show(mode: CreationState['mode']) {
      const state = form.read()
      const { name, fileName } = state
      // A name that differs from the file name counts as chosen and isn't replaced.
      const usual = () => (name === '' || name === fileName) && usualName(state)
      const suggested = mode === 'recording' ? !typedName(state) && fileName : usual()
      // A falsy suggestion, such as an empty file name, adds no `name`, so the current one stays.
      form.set({ mode, message: '', ...(suggested && { name: suggested }) })
    },
  }
}

export type VoiceCreation = ReturnType<typeof createVoiceCreation>
