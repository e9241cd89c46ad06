/*
 * Gathers what the succeeded steps of a flow have made, in the order of the steps. For each result
 * it asks the cloud for a link and, if wanted, has a copy saved; a failure of one doesn't stop the
 * other, and either makes the result ready.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { rowOf } from '#common/workflow-steps/table.ts'
import type { GeneratedDownloads } from '../../media/downloads.ts'
import { downloadKindOf } from '../media/frame/index.ts'
import { assetView, type FlowStep, type Work } from './flow.ts'
import { readyAssets } from './receipts.ts'

/** Everything that a step has made, each once. */
const artifactsOf = ({ output = {} }: FlowStep) => [
  ...new Set([...readyAssets(output.candidates), ...(output.artifact ? [String(output.artifact)] : [])]),
]

async function linkOf(
  { call }: Work,
  id: string,
): Promise<{ asset: PlainRecord; url: unknown; expires_at: unknown } | null> {
  try {
    const link = await call.request('GET', `/v1/assets/${id}/media`)
    if (!isRecord(link) || !isRecord(link.asset)) return null
    return { asset: assetView(link.asset), url: link.url, expires_at: link.expires_at }
  } catch {
    // A failed request counts as a missing link, but what `check` throws must still end the whole
    // collection.
    call.check()
    return null
  }
}

/** The results of all finished steps: where they can be seen, and unless told otherwise copies in the download folder. */
export async function collect(work: Work, downloads: Pick<GeneratedDownloads, 'save'>, saves: boolean) {
  const { call, flow } = work
  const { ownerId } = call.expected

  async function resultOf(step: FlowStep, artifactId: string) {
    const link = await linkOf(work, artifactId)
    // Without a link the asset's own kind is unknown, so the step's type decides. A result without
    // a download kind gets no copy.
    const kind = downloadKindOf(link ? link.asset.kind : rowOf(step.type).resultKind)
    let path: string | null = null
    let trouble = {}
    if (saves && kind) {
      try {
        path = (await downloads.save({ ownerId, artifactId, kind, automatic: false })).path
      } catch {
        trouble = { download_error: '成片下载未完成，请重取已有成果，不重新生成' }
      }
      call.check()
    }
    const ready = link !== null || path !== null
    return { step_id: step.id, artifact_id: artifactId, ready, ...link, local_path: path, ...trouble }
  }

  const outputs = []
  for (const step of flow.steps.filter(({ state }) => state === 'succeeded'))
    for (const artifactId of artifactsOf(step)) outputs.push(await resultOf(step, artifactId))
  return outputs
}
