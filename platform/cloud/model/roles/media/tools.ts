import type { MediaOperation, MediaUploadKind } from '#common/agent/media.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { call, recordIn, type Talk, type ToolCall } from '../../talk.ts'
import type { Answer } from '../../writer.ts'

const nameOf = (operation: MediaOperation) => `morvia_media_${operation}`

/** Calls one of the program's media tools. */
export const use = (operation: MediaOperation, input: PlainRecord, text?: string): Answer =>
  call(nameOf(operation), input, text)

/** The newest call of this turn with at least these arguments. */
export const used = ({ done }: Talk, operation: MediaOperation, input: PlainRecord = {}): ToolCall | undefined =>
  done.findLast(
    ({ name, input: given }) =>
      name === nameOf(operation) && Object.entries(input).every(([member, value]) => given[member] === value),
  )

/** A tool's result as a record; empty if the call failed. */
export const answerOf = (done: ToolCall | undefined): PlainRecord => (!done || done.failed ? {} : recordIn(done.result))

/** The message of a failed call, without its error code. */
export const errorOf = ({ result }: ToolCall) =>
  `${result
    .replace(/^[A-Z][A-Z\d_]*: /, '')
    .trim()
    .replace(/。$/, '')}。`

/** The number of unchanged polls after which the model stops polling. Each takes a while (long polling). */
const MAX_UNCHANGED = 4

/** Whether the last polls have all returned the same. */
export function isUnchanged({ done }: Talk, look: ToolCall): boolean {
  const looks = done.filter(({ name }) => name === look.name).slice(-MAX_UNCHANGED)
  return looks.length === MAX_UNCHANGED && looks.every(({ result }) => result === look.result)
}

/** Has the user pick a file. Returns the tool call to make, the id of the upload, or why there is none. */
export function upload(
  talk: Talk,
  kind: MediaUploadKind,
  text?: string,
): { ask: Answer } | { id: string } | { none: string } {
  const done = used(talk, 'assets', { action: 'upload', kind })
  if (!done) return { ask: use('assets', { action: 'upload', kind }, text) }
  if (done.failed) return { none: `素材没有传上去。${errorOf(done)}` }
  const { asset } = answerOf(done)
  return isRecord(asset)
    ? { id: String(asset.id) }
    : { none: '你没有选文件，我先停在这里，没有花额度。选好了再告诉我。' }
}

/** Markdown for a local picture. */
export const picture = (name: string, path: unknown) => `![${name}](${encodeURI(String(path).replaceAll('\\', '/'))})`
