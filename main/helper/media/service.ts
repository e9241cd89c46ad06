import { isMediaOperation, type MediaOperation, type MediaUploadKind, uploadMebibytes } from '#common/agent/media.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { serialQueue } from '#common/queues.ts'
import { createVideoWorkflowService } from '../workflows/index.ts'
import { getBrandImage, listAssets } from './assets.ts'
import { capabilities } from './catalog.ts'
import { answered, type MediaCall, type MediaContext, openCall, ToolFailure } from './frame/index.ts'
import type { MediaService, MediaServiceOptions } from './index.ts'
import { generate } from './plans/orders.ts'
import { prepare } from './plans/prepare.ts'
import { result, status } from './plans/results.ts'
import { callSentences, rules } from './rules.ts'
import { uploadFile, uploadPair } from './uploads.ts'

type Operation = {
  /** The names of its arguments. */
  keys: readonly string[]
  run(call: MediaCall, args: PlainRecord): Promise<unknown>
}

const isUploadKind = (kind: unknown): kind is MediaUploadKind =>
  typeof kind === 'string' && Object.hasOwn(uploadMebibytes, kind)

/** Whether a call only uploads files that the user chooses. For two recordings a receipt is stored here, too. */
const onlyChooses = (operation: string, args: unknown) =>
  ['assets', 'poster'].includes(operation) && isRecord(args) && args.action === 'upload' && args.kind !== 'avatar_pair'

/** Generates pictures and videos for the agent. Every call names its account and conversation. */
export function createMediaOperations(options: MediaServiceOptions): MediaService {
  const { poster, downloads, readBrandImage, now = Date.now } = options
  const workflow = createVideoWorkflowService(options)

  async function assets(call: MediaCall, args: PlainRecord): Promise<unknown> {
    const { action, kind } = args
    if (action === 'list') return listAssets(call)
    if (action === 'get') return getBrandImage(call, args, readBrandImage)
    if (action !== 'upload' || !isUploadKind(kind)) throw new ToolFailure('请选择支持的上传类型')
    return kind === 'avatar_pair' ? uploadPair(call, options) : uploadFile(call, kind, options)
  }

  const which = ['plan_id', 'job_id', 'save_local']
  const operations: Record<Exclude<MediaOperation, 'workflow' | 'poster'>, Operation> = {
    capabilities: { keys: [], run: capabilities },
    assets: { keys: ['action', 'kind', 'brand_id'], run: assets },
    prepare: { keys: ['tasks'], run: (call, args) => prepare(call, args, now) },
    generate: { keys: ['plan_id'], run: (call, args) => generate(call, args, now) },
    status: { keys: which, run: status },
    result: { keys: which, run: (call, args) => result(call, args, downloads) },
  }

  async function carryOut(operation: unknown, args: unknown, context: MediaContext): Promise<unknown> {
    if (!isMediaOperation(operation)) throw new ToolFailure('不支持的生成操作')
    if (operation === 'poster') return poster(args, context)
    if (operation === 'workflow') return workflow.execute(args, context)
    const call = openCall(options, context, callSentences)
    call.check()
    const { keys, run } = operations[operation]
    return run(call, rules.record(args, keys))
  }

  // Serialises all other calls: no two of them can order the same, and their files need no locks.
  const inOrder = serialQueue()
  // A file dialog may stay open for long, as when its user is on the phone.
  const choosing = serialQueue()
  const otherwise = { code: 'MEDIA_ERROR', message: '生成请求失败，请稍后查询原任务' }
  return {
    execute(operation, args, context) {
      const queue = onlyChooses(operation, args) ? choosing : inOrder
      return queue(() => answered(() => carryOut(operation, args, context), otherwise))
    },
  }
}
