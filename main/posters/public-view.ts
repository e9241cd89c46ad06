import { isRecord } from '#common/checks.ts'

/** Signed addresses, and what tells how a provider works inside. The model's name stays: the articles keep it. */
const privateFields: ReadonlySet<string> = new Set([
  ...['url', 'urls', 'signed_url', 'download_url', 'upload_url', 'thumbnail_url', 'headers'],
  ...['provider', 'provider_id', 'provider_job_id', 'provider_task_id', 'provider_request_id', 'provider_response'],
  ...['endpoint', 'request_id', 'trace_id', 'raw', 'raw_request', 'raw_response', 'system_prompt', 'debug'],
  ...['token', 'secret', 'api_key', 'authorization', 'idempotency_key'],
])

/** A copy for callers that hand it on: to a model, or into a document. */
export function publicView(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(publicView)
  if (!isRecord(value)) return value
  const shown = Object.entries(value).filter(([name]) => !privateFields.has(name))
  return Object.fromEntries(shown.map(([name, entry]) => [name, publicView(entry)]))
}
