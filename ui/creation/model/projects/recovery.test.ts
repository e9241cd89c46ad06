/*
 * Checks when a finished job's output may be put back into a workflow that lacks it. One matching
 * set of project, state, output, job and request is built first, and each refusal then changes a
 * single part of it, so a failure points to one rule. The requests come from the same body
 * builders as real orders, which keeps the fixtures in step with them.
 */
import { expect, test } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { coverJobBody, effectsJobBody } from '../requests/bodies.ts'
import { fullState, idOf, projectOf } from '../workflow/fixture.ts'
import type { WorkflowState } from '../workflow/state.ts'
import { canRecoverCoverOutput, canRecoverVideoOutput } from './recovery.ts'

const state = fullState({
  pip: false,
  pendingJobs: {},
  styleEnabled: false,
  coverContent: {},
  coverAutomatic: undefined,
})
const { video: _, cover: __, ...unfinished } = state.artifacts
/**
 * Recovery requires that the artifact is absent and no job of its kind is pending, hence the empty
 * `pendingJobs` above and the removal of both results here.
 */
const lost: WorkflowState = { ...state, artifacts: unfinished }
const asset = { id: idOf('e2'), kind: 'video', name: '成片', created_at: 1 }
const output = { role: 'video', source_revision: 2, job_id: idOf('e1'), asset }
const jobOf = (kind: string, snapshot: object): GenerationJob => ({
  id: idOf('e1'),
  kind,
  status: 'succeeded',
  artifact_id: asset.id,
  snapshot: { ...snapshot },
})

test('a finished video or cover is taken back only when it is what the workflow would order now', () => {
  const request = effectsJobBody(lost)
  const found = { project: projectOf(), state: lost, output, job: jobOf('effects', request), request }
  expect(canRecoverVideoOutput(found)).toBe(true)
  // Switching between videos raises the revision, so an output and job from revision 1 still match
  // as long as the `reference_id` is the same.
  const earlier = {
    output: { ...output, source_revision: 1 },
    job: jobOf('effects', { ...request, source_revision: 1 }),
  }
  expect(canRecoverVideoOutput({ ...found, ...earlier })).toBe(true)
  // In turn: another music volume, a failed job, an asset that expires, a job for another video, a
  // project without a source, a film still pending, and a workflow that has its video already.
  const others = [
    { job: jobOf('effects', { ...request, bgm_volume: 0.5 }) },
    { job: { ...found.job, status: 'failed' as const } },
    { output: { ...output, asset: { ...asset, expires_at: 1 } } },
    { job: jobOf('effects', { ...request, reference_id: idOf('a9') }) },
    { project: projectOf({ source: null }) },
    { state: { ...lost, pendingJobs: { effects: idOf('9') } } },
    { state },
  ]
  for (const other of others) expect(canRecoverVideoOutput({ ...found, ...other })).toBe(false)

  const coverRequest = coverJobBody(lost)
  const cover = { ...asset, kind: 'cover' }
  const back = { ...found, request: coverRequest, job: jobOf('cover', coverRequest) }
  expect(canRecoverCoverOutput({ ...back, output: { ...output, role: 'cover', asset: cover } })).toBe(true)
  // Only the request's text differs from the job's snapshot here, which is enough to refuse the
  // cover.
  const renamed = { ...coverRequest, text: '别的' }
  expect(canRecoverCoverOutput({ ...back, request: renamed, output: { ...output, role: 'cover', asset: cover } })).toBe(
    false,
  )
})

test('a template package answers by its manifest and its hash', () => {
  // The hash has to agree in three places: the request, the snapshot and the package's manifest.
  const hash = '5'.repeat(64)
  const { project_id, source_revision, reference_id } = effectsJobBody(lost)
  // The request names no music, so the package defaults apply: no `bgm_id` gives volume 0.12 and
  // `music_enabled` false, exactly what the snapshot below holds.
  const request = {
    kind: 'effects' as const,
    project_id,
    source_revision,
    reference_id: String(reference_id),
    packaging_template: 'morvia-news-1',
    expected_sha256: hash,
  }
  const manifest = { schema: 'morvia.template-package', schema_version: 1, template_id: 'morvia-news-1' }
  const snapshot = {
    project_id,
    source_revision,
    reference_id,
    expected_sha256: hash,
    bgm_volume: 0.12,
    music_enabled: false,
    standard_package: { manifest: { ...manifest, content_sha256: hash } },
  }
  const found = { project: projectOf(), state: lost, output, request }
  expect(canRecoverVideoOutput({ ...found, job: jobOf('standard_packaging', snapshot) })).toBe(true)
  // With music enabled the snapshot no longer equals those defaults, although template and hash
  // still match.
  const changed = { ...snapshot, music_enabled: true }
  expect(canRecoverVideoOutput({ ...found, job: jobOf('standard_packaging', changed) })).toBe(false)
})
