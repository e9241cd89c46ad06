/*
 * Checks the rules of the voice step against one shared state with a copy and the voice 'v'.
 * `spokenFrom` turns a state into an artifact whose snapshot is the request body for that state,
 * so a test can change a setting afterwards and ask whether the artifact still fits. The remaining
 * tests cover script edits, the recipe line, the preview button, the length limit and the search.
 */
import { expect, test } from 'vitest'
import type { VoiceAnnotation, VoiceDelivery } from '#common/creation/voice.ts'
import { voicePreviewBody } from '#ui/creation/model/requests/bodies.ts'
import { quickVideoFingerprint } from '#ui/creation/model/requests/jobs.ts'
import { commitWorkflow } from '#ui/creation/model/workflow/changes.ts'
import { signedInWorkflowState, type WorkflowArtifact, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import {
  currentDesign,
  findVoices,
  isOutOfDate,
  previewButton,
  recipeOf,
  whatIsLacking,
  withDesign,
  withScript,
} from './rules.ts'

const state: WorkflowState = { ...signedInWorkflowState, copy: '今天出炉。欢迎来店里。', voiceId: 'v' }
/**
 * The end is exclusive: 0 to 2 covers the two characters '今天' at the start of the copy.
 */
const mark = { id: 'm', type: 'emphasis', start: 0, end: 2, source: '今天' } as VoiceAnnotation
/**
 * The JSON round trip drops undefined fields and cuts the link to the state's objects, so the
 * comparison has to hold for plain parsed data.
 */
const spokenFrom = (from: WorkflowState) =>
  ({
    id: 'a',
    snapshot: JSON.parse(JSON.stringify(voicePreviewBody(from, { ownerId: 'u', phase: 'loading' }))),
  }) as WorkflowArtifact

test('what was spoken is out of date while one of its settings differs', () => {
  const spoken = spokenFrom(state)
  // Builds on the delivery of the shared `state`, not on the state that the result is spread over.
  // Fields set by an earlier call are lost unless they are passed again, which is why `emotion`
  // and `reference_style` are repeated below.
  const delivered = (delivery: Partial<VoiceDelivery>) => {
    const design = currentDesign(state)
    return withDesign({ ...design, delivery: { ...design.delivery, ...delivery } })
  }
  // Each entry differs from the spoken state in one respect. The last keeps the text and adds a
  // mark, so marks alone must count as a change.
  const changes: Partial<WorkflowState>[] = [
    { copy: '明天' },
    { voiceId: 'w' },
    { speechProfile: 'en' },
    { speed: 1.1 },
    delivered({ emotion: '高兴.wav' }),
    delivered({ projection: 'firm' }),
    withScript(state, state.copy, [mark]),
  ]
  // Comparing whole lists shows by its position which change went unnoticed.
  expect(changes.map(change => isOutOfDate(spoken, { ...state, ...change }))).toEqual(changes.map(() => true))
  // The title isn't spoken, so it must not count.
  expect(isOutOfDate(spoken, { ...state, title: '新' })).toBe(false)
  // Chosen for an emotion that he has given up since.
  expect(isOutOfDate(spoken, { ...state, ...delivered({ degree: 'strong' }) })).toBe(false)
  // With an emotion chosen, the degree does matter: the same 'strong' that was ignored above now
  // makes the dubbing outdated.
  const glad = { ...state, ...delivered({ emotion: '高兴.wav' }) }
  expect(isOutOfDate(spokenFrom(glad), { ...glad, ...delivered({ emotion: '高兴.wav', degree: 'strong' }) })).toBe(true)
  // An emotion that he looked at, while the voice speaks as in its reference recording.
  const asRecorded = { ...state, ...delivered({ reference_style: true }) }
  const looked = delivered({ reference_style: true, emotion: '高兴.wav', degree: 'strong', note: '轻快些' })
  expect(isOutOfDate(spokenFrom(asRecorded), { ...asRecorded, ...looked })).toBe(false)
  // The video's fingerprint must ignore the same fields, or merely looking at an emotion would
  // count as a change there.
  expect(quickVideoFingerprint({ ...asRecorded, ...looked })).toBe(quickVideoFingerprint(asRecorded))
  // Switching to the reference style is itself a change of how the voice speaks.
  expect(isOutOfDate(spoken, asRecorded)).toBe(true)
  // A snapshot without a voice design can't be compared and counts as current, even though its
  // text '旧' differs from the copy.
  expect(isOutOfDate({ ...spoken, snapshot: { text: '旧' } }, state)).toBe(false)
})

test('an edit of the script brings its own marks and keeps what was made', () => {
  const audio = spokenFrom(state)
  // The undefined design stands for a draft that stores only the emotion; both cases must end at
  // revision 1.
  for (const voiceDesign of [state.voiceDesign, undefined]) {
    const before = { ...state, voiceDesign, copyTitle: '旧稿', artifacts: { audio } }
    const after = commitWorkflow(before, withScript(before, '今天有新品', [mark]))
    expect(after).toMatchObject({ copy: '今天有新品', copyTitle: undefined, artifacts: { audio } })
    expect(after.voiceDesign).toMatchObject({ annotations: [mark], text_revision: 1 })
  }
})

test('the recipe names the voice and how it spoke', () => {
  const voices = [{ id: 'v', name: '店主' }]
  expect(recipeOf(spokenFrom(state), voices)).toEqual({ voice: '店主', emotion: '自然.mp3' })
  // A voice that isn't in the list gets the general name, so the recipe still has a text.
  expect(recipeOf(spokenFrom(state), [])).toEqual({ voice: '我的声音', emotion: '自然.mp3' })
  const design = currentDesign(state)
  const asRecorded = { ...design, delivery: { ...design.delivery, reference_style: true } }
  expect(recipeOf(spokenFrom({ ...state, voiceDesign: asRecorded }), voices).emotion).toBeNull()
  // Without a design in the snapshot the emotion falls back to 'natural'.
  expect(recipeOf({ ...spokenFrom(state), snapshot: {} }, voices).emotion).toBe('natural')
})

test('a voice preview with an unknown outcome can be looked up, also when the settings allow no new one', () => {
  expect(previewButton('idle', true)).toEqual({ label: '试听一句', disabled: true, busy: false })
  expect(previewButton('uncertain', true)).toEqual({ label: '查询试听', disabled: false, busy: false })
  expect(previewButton('unsubmitted', true)).toEqual({ label: '重试本次试听', disabled: false, busy: false })
  // A running preview is marked busy, not disabled.
  expect(previewButton('tracking', false)).toEqual({ label: '正在生成试听', disabled: false, busy: true })
})

test('a copy that is longer than the editor allows is not dubbed', () => {
  // This emoji takes two UTF-16 units, so 5000 of them have a `length` of 10000. That they pass
  // shows that code points are counted.
  const lacks = [5000, 5001].map(length => whatIsLacking({ ...state, copy: '😀'.repeat(length) }))
  expect(lacks).toEqual(['', '文案最多5000字'])
})

test('voices are found by a part of their name', () => {
  const voices = [{ name: 'Anna 早安' }, { name: '店主' }]
  expect(findVoices(voices, ' anna ')).toEqual([voices[0]])
  expect(findVoices(voices, '')).toEqual(voices)
})
