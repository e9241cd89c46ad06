import { isRecord, isWhole } from '#common/checks.ts'
import type { VoiceDraft } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import { type KeyValueStore, storageKeys } from '../../model/projects/storage.ts'
import {
  defaultVoiceDesign,
  finalVoiceDesign,
  normalizeVoiceDesign,
  requestVoiceDesign,
} from '../../model/voice/design.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'

/** The part of the workflow that is synchronised between the account's devices. */
type VoiceDraftContent = Required<Omit<VoiceDraft, 'version'>>

export function voiceDraftContent(state: WorkflowState): VoiceDraftContent {
  const { copy, voiceId, speechProfile, speed, emotion, voiceDesign = defaultVoiceDesign(emotion) } = state
  const design = requestVoiceDesign(finalVoiceDesign(voiceDesign), copy)
  return { text: copy, voice_id: voiceId, speech_profile: speechProfile, speed, design }
}

/** A fingerprint of the content, equal on every device. */
export const voiceDraftFingerprint = ({ text, voice_id, speech_profile, speed, design }: VoiceDraftContent) =>
  JSON.stringify([text, voice_id, speech_profile, speed, design])

/** The fields of the workflow from the cloud's draft; undefined when it has no text. */
export function workflowFromVoiceDraft(draft: VoiceDraft): Partial<WorkflowState> | undefined {
  const { text: copy, voice_id: voiceId = '', speech_profile: speechProfile = 'zh-CN', speed = 1, design } = draft
  if (copy === undefined) return undefined
  const voiceDesign = finalVoiceDesign(normalizeVoiceDesign(design, copy, design?.delivery?.emotion ?? '自然.mp3'))
  return { copy, voiceId, speechProfile, speed, emotion: voiceDesign.delivery.emotion, voiceDesign }
}

export type VoiceSyncNeeds = {
  userId: string
  storage: Pick<KeyValueStore, 'getItem' | 'setItem'>
  api: {
    draft(): Promise<VoiceDraft>
    saveDraft(body: VoiceDraftContent & { expected_version: number }): Promise<{ version: number }>
  }
  read(): WorkflowState
  /** Applies settings of another device to the workflow. */
  take(patch: Partial<WorkflowState>): void
}

/** Debounces the saves. */
const REST_MS = 900

const movedOn = '另一端的草稿已更新'

/** The last synchronised state, stored on this machine. */
type Mark = { version: number; fingerprint: string }

/** The state of one session, from `start` to `stop`. Answers to an earlier one are ignored. */
type Run = {
  version: number
  /** The fingerprint of the cloud's content. */
  synced: string
  ready: boolean
  conflict: boolean
  saving: boolean
}

/** Synchronises the voice settings between the account's devices. On a conflict the user chooses which ones to keep. */
export function createVoiceSync({ userId, storage, api, read, take }: VoiceSyncNeeds) {
  const store = createStore({ message: '' })
  const say = (message: string) => store.set({ message })
  const fingerprint = () => voiceDraftFingerprint(voiceDraftContent(read()))
  const markKey = storageKeys.voiceSync(userId)
  let run: Run | undefined
  let seen = ''
  let timer: ReturnType<typeof setTimeout> | undefined

  function readMark(): Mark | undefined {
    try {
      const mark: unknown = JSON.parse(storage.getItem(markKey) ?? 'null')
      return isRecord(mark) && isWhole(mark.version) ? (mark as Mark) : undefined
    } catch {
      return undefined
    }
  }

  function noteSynced(mine: Run, synced: string) {
    mine.synced = synced
    say('')
    try {
      storage.setItem(markKey, JSON.stringify({ version: mine.version, fingerprint: synced } satisfies Mark))
    } catch {
      say('草稿未能保存在本机')
    }
  }

  function adopt(mine: Run, draft: VoiceDraft) {
    const patch = workflowFromVoiceDraft(draft)
    if (!patch) return
    take(patch)
    noteSynced(mine, fingerprint())
  }

  function pushLater() {
    clearTimeout(timer)
    timer = setTimeout(push, REST_MS)
  }

  async function push(): Promise<void> {
    clearTimeout(timer)
    const mine = run
    if (!mine?.ready || mine.conflict || mine.saving) return
    const content = voiceDraftContent(read())
    const sent = voiceDraftFingerprint(content)
    if (sent === mine.synced) return
    mine.saving = true
    try {
      const { version } = await api.saveDraft({ ...content, expected_version: mine.version })
      if (run !== mine) return
      mine.version = version
      noteSynced(mine, sent)
    } catch (error) {
      if (run !== mine) return
      mine.conflict = isRecord(error) && error.status === 409
      say(mine.conflict ? movedOn : cleanBridgeError(error, '草稿暂时未能同步'))
    }
    mine.saving = false
    if (!mine.conflict && fingerprint() !== sent) pushLater()
  }

  /** Resolves a conflict as the user has chosen: reads the cloud's draft and continues with `go`. */
  async function settle(failed: string, go: (mine: Run, draft: VoiceDraft) => Promise<void> | void): Promise<void> {
    const mine = run
    if (!mine) return
    try {
      const draft = await api.draft()
      if (run !== mine) return
      Object.assign(mine, { version: draft.version, ready: true, conflict: false })
      say('')
      await go(mine, draft)
    } catch (error) {
      if (run === mine) say(cleanBridgeError(error, failed))
    }
  }

  return {
    store,

    async start(): Promise<void> {
      const mine: Run = { version: 0, synced: '', ready: false, conflict: false, saving: false }
      run = mine
      say('')
      const mark = readMark()
      const before = fingerprint()
      seen = before
      try {
        const draft = await api.draft()
        if (run !== mine) return
        Object.assign(mine, { version: draft.version, ready: true })
        const { voiceId, copy } = read()
        const isSynced = mark ? before === mark.fingerprint : !voiceId && !copy
        if (draft.version === (mark?.version ?? 0)) mine.synced = mark?.fingerprint ?? ''
        else if (draft.version !== 0 && isSynced && fingerprint() === before) adopt(mine, draft)
        else {
          mine.conflict = true
          say(movedOn)
        }
        pushLater()
      } catch {
        if (run === mine) say('草稿暂时未能同步')
      }
    },
    stop() {
      run = undefined
      clearTimeout(timer)
    },

    /** Called after every change of the workflow. */
    changed() {
      const now = run && fingerprint()
      if (now === undefined || now === seen) return
      seen = now
      pushLater()
    },

    /** Applies the cloud's draft on this device. */
    read: () => settle('草稿未能读取', adopt),
    /** Keeps this device's settings and overwrites the cloud's. */
    keep: () => settle('草稿未能同步', push),
  }
}
