import type { PlainRecord } from '#common/checks.ts'
import { recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import type { RemixJobBody } from './model/draft.ts'
import { type RemixJob, type RemixShot, soundCapability, soundRemixJob } from './model/job.ts'

/** A job in which the media of this machine have their own ids again. */
const asked = async (answer: Promise<unknown>): Promise<RemixJob> => cloudApi.localizeMedia(soundRemixJob(await answer))

const jobs = '/v1/remix/jobs'

/** The cloud's editor of filmed material, one method an operation. A `key` makes a repeated call the same request. */
export const remixApi = {
  capabilities: () => callCloud('GET', '/v1/remix/capabilities').then(soundCapability),
  generate: (body: RemixJobBody, key: string) => asked(callCloud('POST', jobs, body, key)),
  /** The remix, analysis or transcription of that key; fails with 404 when the cloud never received it. */
  byKey: (key: string) => asked(callCloud('GET', `${jobs}/by-key/${key}`)),
  job: (id: string) => asked(callCloud('GET', `${jobs}/${id}`)),
  adjust: (jobId: string, candidateId: string, shots: readonly RemixShot[], key: string) =>
    asked(callCloud('POST', `${jobs}/${jobId}/adjust`, { candidate_id: candidateId, shots }, key)),
  retry: (jobId: string, candidateId: string, key: string) =>
    asked(callCloud('POST', `${jobs}/${jobId}/retry`, { candidate_id: candidateId }, key)),
  analyze: (projectId: string, materialIds: readonly string[], key: string) =>
    asked(callCloud('POST', '/v1/remix/analyze', { project_id: projectId, material_ids: materialIds }, key)),
  transcribe: (projectId: string, sourceId: string, key: string) =>
    asked(callCloud('POST', '/v1/remix/transcribe', { project_id: projectId, source_id: sourceId }, key)),
  script: (body: PlainRecord, key: string) =>
    callCloud('POST', '/v1/remix/script', body, key).then(shaped<{ text: string }>(recordOf({ text }))),
}

export type RemixApi = typeof remixApi
