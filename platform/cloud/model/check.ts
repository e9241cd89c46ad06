/*
 * Checks the body of a model request and throws a refusal with status 400 at the first thing that
 * is wrong. The model, the token limit, the tools and the system text come first, then the
 * messages in order, each with its blocks and the pairing of calls and results. The thinking of
 * the current turn is compared last, when the messages are known to be well formed. Nothing is
 * changed or returned, so a normal return means that the request is accepted.
 */
import { Ajv } from 'ajv'
import { isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { refusal } from '../core/route.ts'
import { blocksOf } from './talk.ts'
import { signatureOf, THINKING_ID } from './writer.ts'

const ajv = new Ajv({ strict: false })
/**
 * Counted in base64 characters, not in decoded bytes: 5,242,880 characters hold 3,932,160 bytes of
 * picture.
 */
const MAX_PICTURE_TEXT = 5 * 1024 * 1024
const pictures = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']

const wrong = (where: string, what: string) =>
  refusal(400, `模型请求无效（${where}）：${what}`, 'invalid_request_error')

function checkTools(tools: unknown) {
  if (tools === undefined) return
  if (!Array.isArray(tools)) throw wrong('tools', 'must be a list')
  const names = new Set<unknown>()
  for (const [at, tool] of tools.entries()) {
    const where = `tools.${at}`
    if (!isRecord(tool) || typeof tool.name !== 'string' || !/^[\w-]{1,128}$/.test(tool.name))
      throw wrong(where, 'name must be 1 to 128 letters, digits, underscores or hyphens')
    if (names.has(tool.name)) throw wrong(where, `the name ${tool.name} is used twice`)
    names.add(tool.name)
    // Tools of another type need a valid, unique name as well, but no schema.
    if (tool.type !== undefined && tool.type !== 'custom') continue
    const schema = tool.input_schema
    if (!isRecord(schema) || schema.type !== 'object') throw wrong(where, 'input_schema must be of type object')
    // This compares the schema with the JSON Schema rules without compiling it. `required: true`
    // on a field fails here, since `required` must be a list.
    if (!ajv.validateSchema(schema)) throw wrong(where, `input_schema is no JSON schema: ${ajv.errorsText()}`)
  }
}

function checkPicture({ source }: PlainRecord, where: string) {
  if (!isRecord(source) || source.type !== 'base64' || typeof source.data !== 'string')
    throw wrong(where, 'a picture needs its data')
  if (!pictures.includes(String(source.media_type))) throw wrong(where, `${source.media_type} is no picture type`)
  if (source.data.length > MAX_PICTURE_TEXT) throw wrong(where, 'the picture exceeds 5 MB')
}

/** Checks a message's blocks, and those inside tool results. */
function checkContent(content: unknown, where: string, empty = false) {
  const blocks = blocksOf(content)
  // `empty` is set for the content of tool results, which may hold nothing; a blank text block is
  // refused even there.
  if (!empty && !blocks.length) throw wrong(where, 'the content is empty')
  for (const [at, block] of blocks.entries()) {
    const place = `${where}.content.${at}`
    if (block.type === 'text' && !String(block.text ?? '').trim()) throw wrong(place, 'the text is empty')
    if (block.type === 'image') checkPicture(block, place)
    if (block.type === 'tool_use' && !isRecord(block.input)) throw wrong(place, 'input must be an object')
    if (block.type === 'tool_result') checkContent(block.content ?? [], place, true)
  }
}

/** Within a turn, the thinking before a call must be sent back unchanged. */
function checkThinking(messages: readonly unknown[], model: string) {
  const blocks = messages.map(message => blocksOf(isRecord(message) ? message.content : []))
  // The current turn starts at the user's last message without a tool result. For a question, a
  // call and its result that is message 0, so the call in message 1 is checked; once a new
  // question follows as message 3, it no longer is. Without such a message the start is -1, and
  // all messages are checked.
  const start = messages.findLastIndex(
    (message, at) =>
      isRecord(message) && message.role === 'user' && !blocks[at]?.some(({ type }) => type === 'tool_result'),
  )
  for (const [at, said] of blocks.entries()) {
    const [thought, secret] = said
    // Within this loop the name hides the imported number check. The signature is computed anew
    // from the model and the text, so changed words or another model's thinking don't match.
    const isWhole =
      thought?.type === 'thinking' &&
      thought.signature === signatureOf(model, String(thought.thinking)) &&
      secret?.type === 'redacted_thinking' &&
      secret.data === thought.signature
    // The prefix of the call's id shows that thinking came before it, even if the client dropped
    // the thinking block.
    const hasThought = said.some(({ type, id }) => type === 'thinking' || String(id).startsWith(THINKING_ID))
    if (at > start && hasThought && !isWhole)
      throw wrong(`messages.${at}`, 'the thinking before a call must be passed back unchanged')
  }
}

/** Refuses requests that a real model's API would refuse, so that tests find them. */
export function checkModelRequest(body: PlainRecord): void {
  if (typeof body.model !== 'string' || !body.model) throw wrong('model', 'is missing')
  if (!isWhole(body.max_tokens, 1)) throw wrong('max_tokens', 'must be a whole number of at least 1')
  const { messages } = body
  if (!Array.isArray(messages) || !messages.length) throw wrong('messages', 'at least one message is needed')
  checkTools(body.tools)
  if (blocksOf(body.system).some(({ text }) => !String(text ?? '').trim())) throw wrong('system', 'the text is empty')

  // `known` gathers the call ids of the whole talk, while `open` holds those of the message
  // before, which the current one must answer completely.
  const known = new Set<unknown>()
  let open: unknown[] = []
  for (const [at, message] of messages.entries()) {
    const where = `messages.${at}`
    if (!isRecord(message) || (message.role !== 'user' && message.role !== 'assistant'))
      throw wrong(where, 'the role must be user or assistant')
    if (at === 0 && message.role !== 'user') throw wrong(where, 'the first message must be the user’s')
    checkContent(message.content, where)
    const blocks = blocksOf(message.content)
    const answered = blocks.filter(({ type }) => type === 'tool_result').map(block => block.tool_use_id)
    const missing = open.find(id => !answered.includes(id))
    if (missing !== undefined) throw wrong(where, `the call ${missing} has no result right after it`)
    if (new Set(answered).size < answered.length) throw wrong(where, 'a call has two results')
    const stray = answered.find(id => !open.includes(id))
    if (stray !== undefined) throw wrong(where, `the result ${stray} belongs to no call right before it`)
    // With n results, the first n blocks must all be results. A text followed by one result fails,
    // as block 0 is the text.
    if (blocks.slice(0, answered.length).some(({ type }) => type !== 'tool_result'))
      throw wrong(where, 'results must stand before everything else')
    open = blocks.filter(({ type }) => type === 'tool_use').map(({ id }) => id)
    for (const id of open) {
      if (known.has(id)) throw wrong(where, `the call ${id} stands there twice`)
      known.add(id)
    }
  }
  // Calls in the last message have no next message in which the loop could miss their results.
  if (open.length) throw wrong('messages', `the call ${open[0]} has no result`)
  checkThinking(messages, body.model)
}
