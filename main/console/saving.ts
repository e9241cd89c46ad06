/*
 * Downloads attachments, table exports and reports for the console and saves them where the user
 * chooses. Each exported download function checks its input, builds one cloud request and tells
 * `save` how to read, compare and serialise the answer. `save` then runs the shared sequence:
 * fetch, dialog, second fetch, comparison, write. The value of `generation()` taken at its start
 * ties these steps to one state of the account. A refusal at any step is thrown as a `Failure`
 * before the write begins.
 */
import type { SaveOutcome } from '#common/bridge/index.ts'
import { hasExactly, hasOnly, isHash, isId, isRecord, isWhole, matches, type PlainRecord } from '#common/checks.ts'
import type { PathAt } from '#common/cloud/contract.ts'
import { type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import { base64, encoded } from '#common/cloud/policies/private-customer/forms.ts'
import { type ConsoleRequests, validRequest } from '#common/cloud/policies/private-customer-policy.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { consoleRoot } from '#common/console/access.ts'
import { compactDate, type ReportData, type ReportRange, reportSheets } from '#common/console/figures.ts'
import { Failure } from '#common/failure.ts'
import { suggestedName } from '../program/policy.ts'
import { sha256 } from '../sha256.ts'

export type ConsoleServices = {
  request(request: CloudRequest): Promise<unknown>
  /**
   * Compared with `!==` before and after a wait, so going from a number to undefined counts as a
   * change too.
   */
  generation(): number | undefined
  openExternal(url: string): Promise<void>
  choose(options: { suggestedName: string }): Promise<{ canceled: boolean; filePath?: string }>
  write(path: string, bytes: Uint8Array): Promise<void>
}

const MiB = 1024 * 1024
/**
 * Limit on the file itself, not on its encoded form: the decoded attachment, the UTF-8 bytes of an
 * export and the finished workbook. 20 × 1,048,576 is 20,971,520 bytes.
 */
const MOST_BYTES = 20 * MiB

/** A request of the console in one of the user's enterprises. */
export const requestIn = <Method extends CloudMethod, Path extends string>(
  workspaceId: string,
  method: Method,
  path: PathAt<ConsoleRequests, Method, Path>,
): CloudRequest => ({ method, path: `${consoleRoot}${path}`, workspaceId })

/** Sends a request and fails if the account has changed meanwhile. */
export async function askFor(
  { request, generation }: Pick<ConsoleServices, 'request' | 'generation'>,
  query: CloudRequest,
  sentences: { changed: string; otherwise: string },
  epoch = generation(),
): Promise<unknown> {
  // `epoch` is settled before the request leaves, so the comparison below spans the whole wait.
  const answer = await request(query)
  // Tested before the cloud error: after a switch of account, the user reads about the change and
  // not about an error that belonged to the old one.
  if (generation() !== epoch) throw new Failure(sentences.changed)
  if (isCloudError(answer)) throw new Failure(answer.cloudError.message || sentences.otherwise)
  return answer
}

/**
 * Fetches the file, asks where to save it, and fetches it again: an answer that went stale while the dialog was open
 * isn't written.
 */
async function save<File extends { name: string }>(
  services: ConsoleServices,
  options: {
    query: CloudRequest
    /**
     * Checks the raw answer and turns it into a file, or throws. It runs on both answers, so equal
     * answers must give files that `isSame` accepts.
     */
    read(answer: unknown): File
    isSame(first: File, second: File): boolean
    /**
     * Called once, for the second file, after the comparison. Costly work belongs here and not in
     * `read`.
     */
    bytes(file: File): Uint8Array | Promise<Uint8Array>
    sentences: { account: string; otherwise: string; differs: string }
  },
): Promise<SaveOutcome> {
  const { query, read, isSame, bytes, sentences } = options
  const { generation, choose, write } = services
  const epoch = generation()
  const check = () => {
    if (generation() !== epoch) throw new Failure(sentences.account)
  }
  const fetchFile = async () =>
    read(await askFor(services, query, { changed: sentences.account, otherwise: sentences.otherwise }, epoch))

  // Supplies the name for the dialog and the state that the second answer is compared with.
  const first = await fetchFile()
  const { canceled, filePath } = await choose({ suggestedName: first.name })
  // Comes before the test for cancelling, so a changed account is reported even if the user closed
  // the dialog.
  check()
  // A missing or empty path counts as cancelled, even where `canceled` is false.
  if (canceled || !filePath) return { canceled: true }
  const second = await fetchFile()
  if (!isSame(first, second)) throw new Failure(sentences.differs)
  const content = await bytes(second)
  // Producing the bytes may take a while, as with a workbook, so the account is compared once more
  // right before writing.
  check()
  await write(filePath, content)
  return { canceled: false, path: filePath }
}

const isEncodedFile = base64(encoded['20 MiB'])

/**
 * Checks an attachment in two stages: first the shape of the answer and its declared size and
 * hash, then the decoded bytes against both declarations.
 */
function readAttachment(answer: unknown, assetId: string) {
  const { id, name, content_base64: content, data } = isRecord(answer) ? answer : {}
  const { media_type, bytes, sha256: hash } = isRecord(data) ? data : {}
  // Padded base64 comes in groups of four characters, so a text of 10 characters is refused
  // without decoding it. A declared size of 0 is refused as well.
  const isValid =
    id === assetId &&
    media_type === 'file' &&
    isWhole(bytes, 1, MOST_BYTES) &&
    isHash(hash) &&
    typeof content === 'string' &&
    content.length % 4 === 0 &&
    isEncodedFile(content)
  if (!isValid) throw new Failure('附件原文件无效')
  // `Buffer.from` skips characters that aren't base64 instead of failing. That is why the text is
  // tested before this line, and the length and hash after it.
  const file = Buffer.from(content, 'base64')
  const given = suggestedName(name)
  if (file.length !== bytes || sha256(file) !== hash) throw new Failure('附件原文件校验未通过')
  return { name: given, hash, file }
}

/**
 * Not an async function: wrong parameters throw at the call itself, while later failures reject
 * the returned promise.
 */
export function download(input: unknown, services: ConsoleServices): Promise<SaveOutcome> {
  const { workspaceId, conversationId, assetId } = isRecord(input) ? input : {}
  const isValid =
    hasOnly(input, ['workspaceId', 'conversationId', 'assetId']) && isId(workspaceId) && isId(conversationId)
  if (!isValid || !isId(assetId)) throw new Failure('附件下载参数无效')
  return save(services, {
    query: requestIn(workspaceId, 'GET', `/conversations/${conversationId}/attachments/${assetId}`),
    read: answer => readAttachment(answer, assetId),
    // The name counts too: an attachment renamed while the dialog was open is refused, even with
    // the same bytes.
    isSame: (first, second) => first.hash === second.hash && first.name === second.name,
    bytes: ({ file }) => file,
    sentences: {
      account: '登录账号已变化，请在当前账号重新下载',
      otherwise: '附件暂时无法读取',
      differs: '附件已改变，请重新下载',
    },
  })
}

export function downloadExport(input: unknown, services: ConsoleServices): Promise<SaveOutcome> {
  const isValid =
    hasExactly(input, ['workspaceId', 'taskId', 'kind']) &&
    isId(input.workspaceId) &&
    isId(input.taskId) &&
    (input.kind === 'customers' || input.kind === 'usage')
  if (!isValid) throw new Failure('导出下载参数无效')
  const { workspaceId, taskId, kind } = input as Record<'workspaceId' | 'taskId' | 'kind', string>
  const list = kind === 'usage' ? 'usage/exports' : 'customer-exports'
  // The name is derived here and must match the answer's own. Task 12345678-1234-… of kind `usage`
  // gives 用量-12345678.csv.
  const name = `${kind === 'usage' ? '用量' : '顾客'}-${taskId.slice(0, 8)}.csv`
  return save(services, {
    query: requestIn(workspaceId, 'GET', `/${list}/${taskId}/download`),
    read(answer) {
      const { filename, content } = isRecord(answer) ? answer : {}
      // The text must begin with the byte order mark, so an empty export is refused. The mark
      // stays in the saved file as its first three bytes.
      const isText = filename === name && typeof content === 'string' && content.startsWith('\uFEFF')
      // Encoded before it is measured, because the limit is in bytes: a Chinese character is
      // usually one unit of the string but three bytes of UTF-8.
      const file = isText ? Buffer.from(content) : null
      if (!file || file.length > MOST_BYTES) throw new Failure('导出文件无效')
      return { name, hash: sha256(file), file }
    },
    // `read` has already forced the name to the same value both times, so the hash is enough.
    isSame: (first, second) => first.hash === second.hash,
    bytes: ({ file }) => file,
    sentences: {
      account: '登录账号已变化，请在当前账号重新下载',
      otherwise: '导出文件暂时无法读取',
      differs: '导出范围或内容已改变，请重新导出',
    },
  })
}

const reportName = ({ current_start_time, current_end_time }: ReportRange, detail: boolean): string =>
  `${detail ? '数据报表_详细报告' : '数据报表概览'}_${compactDate(current_start_time)}-${compactDate(current_end_time)}.xlsx`

const isDate = matches(/^\d{4}-\d{2}-\d{2}$/)

function readReport(answer: unknown): ReportData {
  const { current, trend } = isRecord(answer) ? answer : {}
  // Covers the listed parts; the cast below takes the rest of the answer as it is. An empty
  // `trend` passes. The size comes last, so an answer of the wrong shape isn't serialised just to
  // be measured.
  const isValid =
    isRecord(current) &&
    [current.conv_data, current.customer_data, current.efficiency].every(isRecord) &&
    Array.isArray(trend) &&
    trend.length <= 367 &&
    trend.every(row => isRecord(row) && isDate(row.date) && isRecord(row.conv_data)) &&
    JSON.stringify(answer).length <= 5 * MiB
  if (!isValid) throw new Failure('报表内容无效')
  return answer as ReportData
}

export function downloadReport(
  input: unknown,
  services: ConsoleServices & { workbook(data: ReportData, detail: boolean): Promise<Uint8Array> },
): Promise<SaveOutcome> {
  const isValid =
    hasExactly(input, ['workspaceId', 'parameters', 'detail']) &&
    isId(input.workspaceId) &&
    typeof input.detail === 'boolean' &&
    isRecord(input.parameters) &&
    Object.keys(input.parameters).length === 5
  if (!isValid) throw new Failure('报表下载参数无效')
  const { workspaceId, parameters, detail } = input as { workspaceId: string; parameters: PlainRecord; detail: boolean }
  // A copy, so that a caller who changes its parameters while the dialog is open alters neither
  // the second request nor the file name.
  const body = structuredClone(parameters) as ReportRange
  const query = { ...requestIn(workspaceId, 'POST', '/reports'), body }
  // `sub_sources` is read only once `validRequest` has accepted the query. Duplicates shrink the
  // set: two equal entries give size 1 against length 2 and are refused.
  const isAllowed = validRequest(query) && new Set(body.sub_sources).size === body.sub_sources.length
  if (!isAllowed) throw new Failure('报表下载条件无效')
  return save(services, {
    query,
    read(answer) {
      const data = readReport(answer)
      return { name: reportName(body, detail), data, shown: JSON.stringify(reportSheets(data, detail)) }
    },
    // Compares the visible cells only.
    isSame: (first, second) => first.shown === second.shown,
    async bytes({ data }) {
      const file = await services.workbook(data, detail)
      // An xlsx file is a ZIP archive, which starts with these four bytes ("PK", 3, 4). A shorter
      // result fails too, since its missing bytes are undefined.
      const isWorkbook = file.length <= MOST_BYTES && [0x50, 0x4b, 0x03, 0x04].every((byte, at) => file[at] === byte)
      if (!isWorkbook) throw new Failure('报表文件生成无效')
      return file
    },
    sentences: {
      account: '登录账号已变化，请重新导出',
      otherwise: '报表暂时无法读取',
      differs: '报表内容或范围已变化，请重新导出',
    },
  })
}
