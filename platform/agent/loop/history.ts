import { readFile, stat } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import type { ContentPart, ImagePart, LogEvent } from '#common/agent/events.ts'
import { inputOf } from '#common/agent/parameter.ts'
import { MAX_MODEL_PICTURE_BYTES } from '#common/pictures.ts'
import type { SaidBlock, Thought } from '../model/client.ts'

type Block =
  | { type: 'text'; text: string }
  | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }
  | { type: 'tool_use'; id: string; name: string; input: unknown }
  | { type: 'tool_result'; tool_use_id: string; is_error: boolean; content: Block[] }
  | Thought
export type Message = { role: 'user' | 'assistant'; content: Block[] }

/** How many bytes of pictures each call sends again, the newest first. */
const PICTURE_BYTES = 20 * 1024 * 1024
const PICTURE_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']
/** Longer texts in the results of earlier turns are cut in the middle. */
const LONGEST_OLD_RESULT = 6000
const HEAD = 3000
const TAIL = 1500

/** A long text without its middle. */
export const shortened = (text: string) =>
  text.length <= LONGEST_OLD_RESULT
    ? text
    : `${text.slice(0, HEAD)}\n…（中间省略 ${text.length - HEAD - TAIL} 字，需要时请重新读取）…\n${text.slice(-TAIL)}`

/** The first line of the summary that replaces older turns. */
export const SUMMARY_INTRO = '以下是此前对话的摘要，供继续时参考：'

function* partsOf(events: readonly LogEvent[]): Iterable<ContentPart> {
  for (const event of events)
    if (event.type === 'user/message') yield* event.data.content
    else if (event.type === 'tool/result') yield* event.data.message.content
}

/** Reads the newest pictures as Base64, as many as fit into `PICTURE_BYTES`. */
async function pictures(events: readonly LogEvent[], workspace: string): Promise<Map<ImagePart, string>> {
  const found = new Map<ImagePart, string>()
  let left = PICTURE_BYTES
  const images = [...partsOf(events)].filter(part => part.type === 'image').reverse()
  for (const image of images) {
    const path = resolve(workspace, image.path)
    const size = (await stat(path).catch(() => null))?.size ?? 0
    if (!size || size > MAX_MODEL_PICTURE_BYTES || !PICTURE_TYPES.includes(image.mediaType)) continue
    left -= size
    if (left < 0) break
    const bytes = await readFile(path).catch(() => null)
    if (bytes) found.set(image, bytes.toString('base64'))
  }
  return found
}

const BROKEN_OFF: Block = { type: 'text', text: '（回答在这里中断）' }

/** The answers of the running turn by message id, with their thinking blocks, which the log doesn't keep. */
export type Answers = ReadonlyMap<string, readonly SaidBlock[]>

/**
 * Whether the model had a call's result before it as it wrote its latest answer, and in full: it belongs to no turn that
 * has been summarised, and isn't a long one of an earlier turn.
 */
export function showsWhole(events: readonly LogEvent[], callId: string): boolean {
  const at = events.findIndex(event => event.type === 'tool/result' && event.data.message.toolCallId === callId)
  const result = events[at]
  if (result?.type !== 'tool/result') return false
  const later = events.slice(at)
  if (later.some(event => event.type === 'session/compacted' && event.data.throughSeq >= result.seq)) return false
  const isOld = later.some(({ type }) => type === 'turn/start')
  const isLong = result.data.message.content.some(part => part.type === 'text' && shortened(part.text) !== part.text)
  return later.some(({ type }) => type === 'assistant/message') && !(isOld && isLong)
}

/** A conversation's log as messages for the model. Only this view is shortened, never the log. */
export async function historyOf(
  events: readonly LogEvent[],
  { workspace, withPictures, answers }: { workspace: string; withPictures: boolean; answers?: Answers },
): Promise<Message[]> {
  const compacted = events.findLast(event => event.type === 'session/compacted')
  const from = compacted?.type === 'session/compacted' ? compacted.data.throughSeq : 0
  const told = events.filter(event => event.seq > from)
  const lastTurn = told.findLast(({ type }) => type === 'turn/start')?.seq ?? 0
  const shown = withPictures ? await pictures(told, workspace) : new Map<ImagePart, string>()

  const messages: Message[] = []
  const say = (role: Message['role'], content: Block[]) => {
    const last = messages.at(-1)
    if (!content.length) return
    if (last?.role === role) last.content.push(...content)
    else messages.push({ role, content })
  }
  const blockOf = (part: ContentPart, old: boolean): Block[] => {
    if (part.type === 'text') {
      const text = old ? shortened(part.text) : part.text
      return text.trim() ? [{ type: 'text', text }] : []
    }
    const name = part.name ?? basename(part.path)
    if (part.type === 'file') return [{ type: 'text', text: `[文件：${name}，路径 ${part.path}]` }]
    const data = shown.get(part)
    const label: Block = { type: 'text', text: `[图片：${name}，路径 ${part.path}${data ? '' : '，此处未附原图'}]` }
    return data ? [label, { type: 'image', source: { type: 'base64', media_type: part.mediaType, data } }] : [label]
  }

  if (compacted?.type === 'session/compacted')
    say('user', [{ type: 'text', text: `${SUMMARY_INTRO}\n${compacted.data.summary}` }])
  for (const event of told) {
    if (event.type === 'user/message')
      say(
        'user',
        event.data.content.flatMap(part => blockOf(part, false)),
      )
    else if (event.type === 'assistant/message') {
      const { id, content } = event.data.message
      const blocks = (answers?.get(id) ?? content).map(
        (block): Block =>
          block.type === 'tool-call'
            ? { type: 'tool_use', id: block.id, name: block.name, input: inputOf(block.arguments) }
            : { ...block },
      )
      say('assistant', event.data.interrupted ? [...blocks, BROKEN_OFF] : blocks)
    } else if (event.type === 'tool/result') {
      const { toolCallId, isError, content } = event.data.message
      const blocks = content.flatMap(part => blockOf(part, event.seq < lastTurn))
      say('user', [
        {
          type: 'tool_result',
          tool_use_id: toolCallId,
          is_error: isError,
          content: blocks.length ? blocks : [{ type: 'text', text: '（没有输出）' }],
        },
      ])
    } else if (event.type === 'turn/end' && messages.at(-1)?.content.at(-1)?.type === 'tool_result') {
      // Closes the turn for services that want its thinking back: the next prompt would count as a part of it.
      say('assistant', [BROKEN_OFF])
    }
  }
  return messages
}

/** Estimates the tokens that messages take; every picture counts the same. */
export function estimateTokens(value: unknown): number {
  if (typeof value === 'string') return Math.ceil(value.length * 0.7)
  if (Array.isArray(value)) return value.reduce((sum: number, entry) => sum + estimateTokens(entry), 0)
  if (typeof value !== 'object' || value === null) return 1
  if ('type' in value && value.type === 'image') return 1600
  return Object.values(value).reduce((sum: number, entry) => sum + estimateTokens(entry), 0)
}
