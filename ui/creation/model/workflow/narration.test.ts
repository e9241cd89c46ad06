/*
 * Checks how the spoken text of a video is traced through the snapshots of its sources, and what
 * is built on that text. The first cases pass plain lists of results to the search itself. The
 * later ones build whole states and ask whether the copy was dubbed or filmed, and which text the
 * cover brief and the title draft take up.
 */
import { expect, test } from 'vitest'
import { mergeProjectIntoWorkflow } from '../projects/binding.ts'
import { coverBriefOf } from '../requests/bodies.ts'
import { settleJob } from '../requests/jobs.ts'
import { artifact, artifactId, fullState, jobId, projectOf } from './fixture.ts'
import { isCopyDubbed, isCopyFilmed, narrationForAsset } from './narration.ts'
import { titleDraftOf } from './title.ts'

// Each row is the snapshot of the asset `video`. Muting ends the search before the dubbing is
// reached. The third row refers to itself and ends only because a visited id is removed from the
// map; the fourth leads to an id that isn't listed.
test.each([
  [{ reference_id: 'avatar' }, '你好'],
  [{ reference_id: 'avatar', mute_source: true }, ''],
  [{ reference_id: 'video' }, ''],
  [{ reference_id: 'gone' }, ''],
])('a video made with %j says "%s"', (snapshot, narration) => {
  // The avatar names both a dubbing and a person. `audio_id` goes first, so the first row runs
  // video, avatar, audio; following `person` instead would find nothing.
  const artifacts = [
    { id: 'video', kind: 'video', snapshot },
    { id: 'avatar', kind: 'avatar', snapshot: { audio_id: 'audio', reference_id: 'person' } },
    { id: 'audio', kind: 'audio', snapshot: { text: '你好' } },
  ]
  expect(narrationForAsset('video', artifacts)).toBe(narration)
})

// Only white space is ignored: 9.9 and 99 must stay different prices, so punctuation counts. A
// dubbing without a known text gives undefined, not false.
test.each([
  ['今天有新茶，\n118元。', ' 今天有新茶， 118元。', true],
  ['今天有新茶，118元。', '今天有新茶，99元。', false],
  ['一杯9.9元。', '一杯99元。', false],
  [undefined, '今天有新茶。', undefined],
])('a dubbing of %j, and its video, say %j: %s', (text, copy, isSaid) => {
  const audio = artifact('audio', artifactId('audio'), { text })
  const avatar = artifact('avatar', artifactId('avatar'), { audio_id: audio.id })
  const state = fullState({ copy, artifacts: { audio, avatar } })
  expect([isCopyDubbed(state), isCopyFilmed(state)]).toEqual([isSaid, isSaid])
})

test('cover and title are about the video that there is, also reopened, and not about the text that was typed since', () => {
  const audio = artifact('audio', artifactId('audio'), { text: '今天有新茶。' })
  const avatar = artifact('avatar', artifactId('avatar'), { audio_id: audio.id })
  const filmed = fullState({ copy: '明天有蛋糕。', coverBrief: undefined, artifacts: { audio, avatar } })
  const wordsOf = (state: typeof filmed) => [coverBriefOf(state), titleDraftOf(state).copy]
  // Merging the project again must not put the typed copy in the place of what the video says.
  const reopened = mergeProjectIntoWorkflow({ ...filmed, sourceRevision: 1 }, projectOf())
  // It was finished while the program was closed.
  const asset = { ...avatar, name: '原片', created_at: 1 }
  const outputs = [{ role: 'source', job_id: jobId('avatar'), source_revision: 2, asset }]
  const ordered = { ...filmed, artifacts: { audio }, sourceRevision: 1 }
  const found = settleJob(mergeProjectIntoWorkflow(ordered, projectOf({ outputs })), 'avatar', jobId('avatar'), avatar)
  expect([filmed, reopened, found].map(wordsOf)).toEqual(Array(3).fill(['今天有新茶。', '今天有新茶。']))
  // The dubbing is still there, but without a video its text isn't used: both fall back to the
  // copy.
  expect(wordsOf({ ...filmed, artifacts: { audio } })).toEqual(['明天有蛋糕。', '明天有蛋糕。'])
  // Of one from another computer, only its cover's description is known.
  const described = { ...filmed, coverRecipe: 'recipe', coverBrief: '今天有新茶。' }
  // This avatar is made without an `audio_id`, so the dubbing beside it in the state must not be
  // taken for its text.
  const elsewhere = { ...described, artifacts: { audio, avatar: artifact('avatar', artifactId('avatar')) } }
  expect(wordsOf(elsewhere)).toEqual(['今天有新茶。', '今天有新茶。'])
  // An unknown narration is an empty text, which has to become undefined; compared as it is, it
  // would wrongly count as a different copy.
  expect(isCopyFilmed(elsewhere)).toBeUndefined()
})
