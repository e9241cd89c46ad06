/*
 * Runs the voice synchroniser on fake timers against a plain object that stands for the cloud.
 * Devices made with the same object share its version and text, so a save by one makes the version
 * that the others expect out of date. A change of a device's state passes through `changed`, rests
 * for 900 ms and ends in a `saveDraft` call, unless a conflict is open or nothing differs. `start`
 * is awaited before the first change, because `push` does nothing until the cloud's draft has been
 * read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VoiceDraft } from '#common/creation/voice.ts'
import { storageKeys } from '../../model/projects/storage.ts'
import { fullState } from '../../model/workflow/fixture.ts'
import { signedInWorkflowState, type WorkflowState } from '../../model/workflow/state.ts'
import { CloudFailure, storageWith, user } from '../fixture.ts'
import { createVoiceSync, voiceDraftContent, voiceDraftFingerprint, workflowFromVoiceDraft } from './voice-sync.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** One device; `cloud` is shared with the others. */
function deviceWith(cloud: VoiceDraft, start: Partial<WorkflowState> = {}) {
  let state: WorkflowState = { ...signedInWorkflowState, ...start }
  const { storage, map, full } = storageWith()
  const api = {
    draft: vi.fn(async () => ({ ...cloud })),
    saveDraft: vi.fn(async ({ expected_version, ...content }: { expected_version: number } & Partial<VoiceDraft>) => {
      // A save must name the version it builds on: with the cloud at 4, one that expects 3 is
      // refused with the status that `push` takes for a conflict.
      if (expected_version !== cloud.version) throw new CloudFailure(409)
      return Object.assign(cloud, content, { version: expected_version + 1 })
    }),
  }
  // Serves both as the user's edit and as `take`. Settings adopted from the cloud therefore start
  // the timer too, but that push sends nothing, since the fingerprints agree.
  const set = (patch: Partial<WorkflowState>) => {
    state = { ...state, ...patch }
    sync.changed()
  }
  const sync = createVoiceSync({ userId: user, storage, api, read: () => state, take: set })
  const message = () => sync.store.read().message
  return { sync, set, api, map, full, message, copy: () => state.copy, rest: () => vi.advanceTimersByTimeAsync(900) }
}

test('an empty device takes the account’s settings, one with a copy of its own asks first', async () => {
  const cloud: VoiceDraft = { version: 3, text: '云端的稿' }
  const empty = deviceWith(cloud)
  await empty.sync.start()
  await empty.rest()
  expect([empty.copy(), empty.message(), empty.api.saveDraft.mock.calls.length]).toEqual(['云端的稿', '', 0])

  const written = deviceWith(cloud, { copy: '本机的稿' })
  await written.sync.start()
  written.set({ copy: '本机的稿，改过' })
  await written.rest()
  expect([cloud.text, written.message()]).toEqual(['云端的稿', '另一端的草稿已更新'])
  await written.sync.keep()
  expect([cloud.text, cloud.version, written.message()]).toEqual(['本机的稿，改过', 4, ''])

  // The other device notices the conflict at its next save, and can load the newer settings.
  empty.set({ copy: '也改了' })
  await empty.rest()
  expect([cloud.text, empty.message()]).toEqual(['本机的稿，改过', '另一端的草稿已更新'])
  await empty.sync.read()
  expect([empty.copy(), empty.message()]).toEqual(['本机的稿，改过', ''])
})

test('typing is saved once it rests, and what is typed during a save after it', async () => {
  const cloud: VoiceDraft = { version: 0 }
  const { sync, set, api, rest, map, full, message } = deviceWith(cloud)
  await sync.start()
  for (const copy of ['一', '一二', '一二三']) {
    set({ copy })
    await vi.advanceTimersByTimeAsync(800)
  }
  expect(api.saveDraft).not.toHaveBeenCalled()
  api.saveDraft.mockImplementationOnce(async () => {
    set({ copy: '一二三四' })
    return Object.assign(cloud, { version: 1 })
  })
  // 800 ms have passed since the last character, so 100 more reach the 900. The edit made inside
  // this save differs from what was sent, so another push follows.
  await vi.advanceTimersByTimeAsync(100)
  expect(JSON.parse(map.get(storageKeys.voiceSync(user)) ?? '')).toMatchObject({ version: 1 })
  full.room = 0
  await rest()
  expect(api.saveDraft.mock.calls.map(([{ text, expected_version }]) => [text, expected_version])).toEqual([
    ['一二三', 0],
    ['一二三四', 1],
  ])
  expect(message()).toBe('草稿未能保存在本机')
  sync.stop()
  set({ copy: '迟了' })
  await rest()
  expect(api.saveDraft).toHaveBeenCalledTimes(2)
})

test('a voice draft that another device has written reads as in step once it is taken over', () => {
  const { text, ...content } = voiceDraftContent(fullState({ speed: 1.2 }))
  // The round trip through JSON leaves no shared objects, so the fingerprints can agree by content
  // only.
  const draft = JSON.parse(JSON.stringify({ version: 3, text, ...content }))
  const taken = { ...fullState({ copy: '旧' }), ...workflowFromVoiceDraft(draft) }
  expect(voiceDraftFingerprint(voiceDraftContent(taken))).toBe(voiceDraftFingerprint({ text, ...content }))
  expect(workflowFromVoiceDraft({ version: 0 })).toBeUndefined()
})
