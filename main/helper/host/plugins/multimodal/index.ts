/*
 * Gives agents tools for pictures, videos and posters, along with prompt texts and a skill folder.
 * A tool call passes its checks, then goes through the poll throttle to one shared bridge, which
 * sends it over the host channel. The answer is checked for a refusal, its saved files are granted
 * to the caller, and a requested brand picture becomes an attachment before `render` shapes it for
 * the model. The cleanup that `apply` hands to the context disposes of the bridge, which fails the
 * requests still waiting.
 */
import { fileURLToPath } from 'node:url'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { pictureMediaTypes } from '#common/pictures.ts'
import type { Execution, HostContext } from '#platform/agent/contract.ts'
import { defineTool, FileSystemSkillProvider } from '#platform/agent/index.ts'
import { processChannel } from '../../channel.ts'
import { checkMayChange } from '../../unlisted.ts'
import { createMediaBridge } from './bridge.ts'
import { createPollThrottle } from './poll-throttle.ts'
import { brandImageInstructions, mediaInstructions, videoWorkflowInstructions } from './prompts.ts'
import { type MediaTool, mediaTools } from './tools/media-tools.ts'
import { posterTool } from './tools/poster-tool.ts'
import { workflowTool } from './tools/workflow-tool.ts'

export const name = 'morvia-multimodal'
export const inject = ['tools', 'systemPrompt', 'skills', 'permissionPresets'] as const

type Attachment = { path: string; mediaType: string; name: string }

/** Whether the model accepts pictures. Checked before anything is sent. */
async function pictureStore(ctx: HostContext, { agent, signal }: Execution) {
  // Neither service is in `inject`, so each may be absent; that ends in the same failure as a
  // model without image input.
  const attachments = ctx.get('attachments')
  const llm = ctx.get('llm')
  // The session's request config is spread last, so its provider and model win over the agent's
  // options.
  const { provider, model } = { ...agent.options, ...agent.session.requestHeader().config }
  // A failed lookup counts as a model that can't see pictures.
  const known = llm && provider && model ? await llm.resolveModelInfo(provider, model, signal).catch(() => null) : null
  if (!attachments || !known?.inputModalities.includes('image'))
    throw new Failure('当前生意帮手模型不支持看图；仍可按资产 ID 在创作工具中引用原图')
  return attachments
}

/** Replaces the picture's data in the answer by a stored attachment; the model never gets the data as text. */
async function withPicture(answer: unknown, attachments: Awaited<ReturnType<typeof pictureStore>>) {
  const { image, name: title } = isRecord(answer) ? answer : {}
  const { mediaType, data } = isRecord(image) ? image : {}
  const isPicture = typeof mediaType === 'string' && Object.values(pictureMediaTypes).includes(mediaType)
  if (!isRecord(answer) || !isPicture || typeof data !== 'string') throw new Failure('图片资产无法作为图片读取')
  const picture = { data: Buffer.from(data, 'base64'), mediaType, name: typeof title === 'string' ? title : '图片' }
  const [attachment] = await attachments.saveImages([picture])
  return { ...answer, image: { attachment } }
}

/** The failure of a request that the main process has refused. An `error` that is a text belongs to a job instead. */
function refusalOf(answer: unknown): Failure | null {
  const error = isRecord(answer) ? answer.error : null
  if (!isRecord(error) || typeof error.code !== 'string' || typeof error.message !== 'string') return null
  return new Failure(`${error.code}: ${error.message}`)
}

/**
 * With a stored picture, the model gets five named fields as text and then the image; other fields
 * of the answer are left out. Any other answer goes to it whole, as JSON.
 */
function render(_: unknown, answer: unknown) {
  const image = isRecord(answer) && isRecord(answer.image) ? answer.image : null
  if (!isRecord(answer) || !image?.attachment) return [{ type: 'text' as const, text: JSON.stringify(answer) }]
  const { id, asset_id, name: title, category, revision } = answer
  return [
    { type: 'text' as const, text: JSON.stringify({ id, asset_id, name: title, category, revision }) },
    { type: 'image' as const, ...(image.attachment as Attachment) },
  ]
}

/** Adds the tools for pictures, videos and posters to every agent of the account. */
export function apply(ctx: HostContext, _?: unknown, channel = processChannel()): void {
  const bridge = createMediaBridge(channel)
  ctx.effect(() => () => bridge.dispose(), 'morvia: media requests')
  // One throttle serves all tools registered below.
  const throttled = createPollThrottle()

  // `reads` is true for a tool that only reads, or else lists the actions that do. Left out, it is
  // empty, so each call has to pass the check for changes.
  const toolOf = ({ operation, label, description, parameters, reads = [] }: MediaTool) =>
    defineTool<Record<string, unknown>, unknown>({
      name: `morvia_media_${operation}`,
      description,
      parameters,
      label: ({ action }) => (typeof label === 'string' ? label : (label[String(action)] ?? '制作图片和视频')),
      output: { render },
      async execute(args, exec) {
        // Comes before the request, so a call that may not change anything fails without reaching
        // the main process. A missing action becomes the text "undefined" and needs the check
        // unless `reads` is true.
        if (reads !== true && !reads.includes(String(args.action))) checkMayChange(ctx, exec)
        // Only this action returns a picture for the model. Its store is fetched before the
        // request, so a model that can't see fails early.
        const showsPicture = operation === 'assets' && args.action === 'get'
        const attachments = showsPicture ? await pictureStore(ctx, exec) : null
        const answer = await throttled({ operation, args, exec }, sent => bridge.request(operation, sent, exec))
        const refusal = refusalOf(answer)
        // Thrown before the grants, so a refused request opens no file to the page.
        if (refusal) throw refusal
        for (const path of savedFiles(answer)) exec.grant(path)
        return attachments ? withPicture(answer, attachments) : answer
      },
    })
  const tools = ctx.use('tools')
  for (const tool of [workflowTool, ...mediaTools, posterTool]) tools.register(toolOf(tool))

  const prompt = ctx.use('systemPrompt')
  prompt.context({ name: 'morvia:multimodal', order: 20, text: mediaInstructions })
  const text = `${videoWorkflowInstructions} ${brandImageInstructions}`
  prompt.context({ name: 'morvia:video-workflow', order: 21, text })

  ctx.use('skills').registerProvider(
    control =>
      new FileSystemSkillProvider(ctx, control, {
        providerName: 'morvia-video-creation',
        includeDefaultRoots: false,
        bundledSkillDir: fileURLToPath(new URL('./skills', import.meta.url)),
        watch: false,
      }),
  )
}

/**
 * Drops the null path of an output that has no local file.
 */
const isPath = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** The local paths of an answer's saved results, for the page. */
function savedFiles(answer: unknown): string[] {
  if (!isRecord(answer)) return []
  const outputs = Array.isArray(answer.outputs) ? answer.outputs.filter(isRecord) : []
  // A poster is a single result with its path and whether it was saved before.
  const poster = typeof answer.alreadySaved === 'boolean' ? [answer.path] : []
  // A bare path isn't enough: { path: '/d/b.png' } gives nothing, while the same with alreadySaved
  // false or true gives that path.
  return [...outputs.map(({ local_path }) => local_path), ...poster].filter(isPath)
}
