/*
 * Serves the agent's actions on video flows through a single execute. perform checks the
 * arguments, opens a call and hands the action either to a handler that needs no stored flow or,
 * once the ledger has loaded the flow, to one that works on it. Status and result first
 * synchronise the flow and may wait for submitted steps; result then gathers links and local
 * copies. The flow lives in the ledger between calls, which is why each action on it starts with a
 * load.
 */
import type { SnapshotSource } from '#common/account.ts'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { CloudError } from '#common/cloud/exchange.ts'
import { pause } from '#common/waiting.ts'
import { rowOf } from '#common/workflow-steps/table.ts'
import type { CloudClient } from '../../cloud/index.ts'
import type { GeneratedDownloads } from '../../media/downloads.ts'
import type { PortraitService } from '../../portrait/index.ts'
import {
  answered,
  downloadKindOf,
  type MediaCall,
  type MediaContext,
  openCall,
  type PublicError,
  ToolFailure,
} from '../media/frame/index.ts'
import { readCatalog, readProjects } from './catalog.ts'
import { libraryQuery } from './copy-requests.ts'
import { assetView, type FlowStep, flowLedger, flowView, openWork, rules, type Work } from './flow.ts'
import { prepare } from './prepare.ts'
import { readyAssets } from './receipts.ts'
import { run, sync } from './run.ts'

/** The ids of all results of a step, without duplicates. */
const artifactsOf = ({ output = {} }: FlowStep) => [
  ...new Set([...readyAssets(output.candidates), ...(output.artifact ? [String(output.artifact)] : [])]),
]

/**
 * Null stands for a failed request as well as for an answer of the wrong shape, so one
 * unobtainable link doesn't stop the other results from being collected.
 */
async function linkOf(
  { call }: Work,
  id: string,
): Promise<{ asset: PlainRecord; url: unknown; expires_at: unknown } | null> {
  try {
    const link = await call.request('GET', `/v1/assets/${id}/media`)
    if (!isRecord(link) || !isRecord(link.asset)) return null
    return { asset: assetView(link.asset), url: link.url, expires_at: link.expires_at }
  } catch {
    // Gives the call a chance to throw for itself before the failure is treated as a mere missing
    // link.
    call.check()
    return null
  }
}

/** The results of all finished steps: their URLs and, by default, copies in the download folder. */
async function collect(work: Work, downloads: Pick<GeneratedDownloads, 'save'>, saves: boolean) {
  const { call, flow } = work
  const { ownerId } = call.expected

  async function resultOf(step: FlowStep, artifactId: string) {
    const link = await linkOf(work, artifactId)
    // Without a link the kind comes from the step's row in the table, so a download can still be
    // tried when the link request has failed.
    const kind = downloadKindOf(link ? link.asset.kind : rowOf(step.type).resultKind)
    let path: string | null = null
    let trouble = {}
    if (saves && kind) {
      try {
        path = (await downloads.save({ ownerId, artifactId, kind, automatic: false })).path
      } catch {
        // A failed download is noted on this output alone; its link, if there is one, is still
        // returned.
        trouble = { download_error: '成片下载未完成，请重取已有成果，不重新生成' }
      }
      // Stands outside the try, so that what it throws ends the collection instead of turning into
      // a download_error.
      call.check()
    }
    // Either a link or a local copy makes a result ready. Spreading a null link adds nothing, so
    // asset, url and expires_at are then absent from the output.
    const ready = link !== null || path !== null
    return { step_id: step.id, artifact_id: artifactId, ready, ...link, local_path: path, ...trouble }
  }

  const outputs = []
  for (const step of flow.steps.filter(({ state }) => state === 'succeeded'))
    for (const artifactId of artifactsOf(step)) outputs.push(await resultOf(step, artifactId))
  return outputs
}

const POLL_MS = 3000
const LONGEST_WAIT_S = 40

export type VideoWorkflowOptions = {
  snapshot: SnapshotSource
  request: CloudClient['request']
  downloads: Pick<GeneratedDownloads, 'save'>
  portraitPrepare?: PortraitService['prepare']
  now?(): number
}

const members = [
  ...['action', 'section', 'name', 'steps', 'flow_id', 'wait_seconds', 'save_local', 'project_id', 'query'],
]

/** Rewords the cloud's refusals for the model. */
function refused({ status, code }: CloudError): PublicError {
  // Codes that begin with AUTH_ are kept. Others are replaced by the status, such as HTTP_503, or
  // by SERVICE_UNAVAILABLE when there is no whole status.
  if (code?.startsWith('AUTH_')) return { code, message: '登录账号已变化，请在当前账号继续' }
  const named = Number.isInteger(status) ? `HTTP_${status}` : 'SERVICE_UNAVAILABLE'
  return { code: named, message: '视频服务未完成请求，请查询原流程，勿重复生成' }
}

const sentences = { cancelled: '流程已暂停；请按原flow_id继续', refused }

/**
 * Runs the agent's flows of several steps, from a text to a finished video. Each step's idempotency key and request are
 * stored before it is sent; it is sent once and only looked up afterwards. The caller serialises all calls.
 */
export function createVideoWorkflowService(options: VideoWorkflowOptions) {
  const { snapshot, request, downloads, portraitPrepare, now = Date.now } = options

  /** Polls until no step is running, or until the agent's time limit. */
  async function pollSteps(work: Work, seconds: unknown = 0) {
    const { call, flow } = work
    if (!isWhole(seconds, 0, LONGEST_WAIT_S)) throw new ToolFailure('每次等待须为0至40秒')
    // Comes before the deadline is set, so even a wait of 0 seconds refreshes the flow once.
    await sync(work)
    const deadline = now() + seconds * 1000
    while (flow.steps.some(({ state }) => state === 'submitted') && now() < deadline) {
      // The last pause is cut to the time left: a wait of 10 seconds allows pauses of 3, 3 and 3
      // seconds and then at most 1. A rejected pause, as on an aborted signal, is reported as
      // CANCELLED.
      await pause(Math.min(POLL_MS, deadline - now()), call.context.signal).catch(() => {
        throw new ToolFailure('流程等待已暂停', 'CANCELLED')
      })
      call.check()
      await sync(work)
    }
  }

  // These actions run without loading a flow, so they don't look at flow_id.
  const free: Readonly<Record<string, (call: MediaCall, args: PlainRecord) => unknown>> = {
    catalog: (call, { section }) => readCatalog(call, section),
    search: (call, { query = {} }) => call.request('GET', libraryQuery(query)),
    project: (call, { project_id }) => readProjects(call, project_id),
    prepare: (call, args) => prepare(call, args, now()),
  }

  const ofFlow: Readonly<Record<string, (work: Work, args: PlainRecord) => Promise<unknown>>> = {
    async run(work) {
      await run(work, portraitPrepare)
      return flowView(work.flow)
    },
    async status(work, { wait_seconds }) {
      await pollSteps(work, wait_seconds)
      return flowView(work.flow)
    },
    async result(work, { wait_seconds, save_local = true }) {
      await pollSteps(work, wait_seconds)
      if (typeof save_local !== 'boolean') throw new ToolFailure('保存选项无效')
      return { ...flowView(work.flow), outputs: await collect(work, downloads, save_local) }
    },
  }

  async function perform(given: unknown, context: MediaContext): Promise<unknown> {
    const args = rules.record(given, members)
    const call = openCall({ snapshot, request }, context, sentences)
    call.check()
    const action = String(args.action)
    // Object.hasOwn keeps inherited names such as 'constructor' from passing as actions.
    if (Object.hasOwn(free, action)) return free[action]?.(call, args)
    // Loading precedes the check of the action's name, so a flow that can't be loaded is reported
    // before an unsupported action.
    const flow = await flowLedger.load(context, args.flow_id)
    if (!Object.hasOwn(ofFlow, action)) throw new ToolFailure('不支持的视频流程操作')
    return ofFlow[action]?.(openWork(call, flow), args)
  }

  return {
    /** The action's result, or its failure as an answer for the tools. */
    execute: (args: unknown, context: MediaContext) =>
      answered(() => perform(args, context), { code: 'WORKFLOW_ERROR', message: '视频流程未完成，请按原flow_id查询' }),
  }
}
