/*
 * Maps each remix operation to one call of the cloud, with the arguments turned into the path and
 * body the routes expect. Most results pass through `localized`; `capabilities` and `script`
 * return the answer of `callCloud` directly.
 */
import type { CloudBody } from '#common/cloud/contract.ts'
import type { RemixJobBody, RemixShot } from '#common/creation/remix.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { localized } from '#ui/creation/cloud/creation-api.ts'

/** The cloud's API for remixes. `key` is the idempotency key of a request. */
export const remixApi = {
  capabilities: () => callCloud('GET', '/v1/remix/capabilities'),
  // A caller that repeats a request after a lost answer has to pass the same key, or the cloud
  // can't recognise the repetition.
  generate: (body: RemixJobBody, key: string) => localized(callCloud('POST', '/v1/remix/jobs', body, key)),
  /** The remix, analysis or transcription of that key; fails with 404 when the cloud never received it. */
  byKey: (key: string) => localized(callCloud('GET', `/v1/remix/jobs/by-key/${key}`)),
  job: (id: string) => localized(callCloud('GET', `/v1/remix/jobs/${id}`)),
  // Ids of the job go into the path, the candidate's into the body under its snake case name.
  adjust: (jobId: string, candidateId: string, shots: readonly RemixShot[], key: string) =>
    localized(callCloud('POST', `/v1/remix/jobs/${jobId}/adjust`, { candidate_id: candidateId, shots }, key)),
  retry: (jobId: string, candidateId: string, key: string) =>
    localized(callCloud('POST', `/v1/remix/jobs/${jobId}/retry`, { candidate_id: candidateId }, key)),
  analyze: (projectId: string, materialIds: readonly string[], key: string) =>
    localized(callCloud('POST', '/v1/remix/analyze', { project_id: projectId, material_ids: materialIds }, key)),
  transcribe: (projectId: string, sourceId: string, key: string) =>
    localized(callCloud('POST', '/v1/remix/transcribe', { project_id: projectId, source_id: sourceId }, key)),
  // The body's type is looked up by method and route in the contract, so a change there shows up
  // here as a type error.
  script: (body: CloudBody<'POST', '/v1/remix/script'>, key: string) =>
    callCloud('POST', '/v1/remix/script', body, key),
}

/**
 * Derived from the object, so a new operation needs no second declaration.
 */
export type RemixApi = typeof remixApi
