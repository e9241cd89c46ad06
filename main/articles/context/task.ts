/*
 * Turns an unknown value into a checked task request, or throws ContextSnapshotError with the code
 * INVALID_TASK and a sentence to show. validateTask leads: it refuses unknown fields, checks how
 * workflow, input mode, account and revision fit together, and has constraintsOf fill in the
 * defaults. The instruction's own wishes are then laid over those constraints by withWishes, and
 * the layout workflow fixes three of them last. Every check goes through hold, so the first one
 * that fails ends the work.
 */
import {
  editScopes,
  type GrowthConstraints,
  type GrowthTaskInput,
  imagePolicies,
  inputModes,
  workflows,
} from '#common/articles/tasks.ts'
import { hasOnly, isAmong, isFilledText, isWhole, matches, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { withWishes } from './wishes.ts'

export type ContextCode =
  | 'INVALID_TASK'
  | 'AUTH_REQUIRED'
  | 'CANCELLED'
  | 'SCOPE_CHANGED'
  | 'SCOPE_MISMATCH'
  | 'REVISION_CONFLICT'
  | 'CONTEXT_UNAVAILABLE'
  | 'INVALID_CONTEXT'
  | 'CONTEXT_TOO_LARGE'

/** Why a task can't begin. Nothing has been stored or sent by then. */
export class ContextSnapshotError extends Failure {
  constructor(code: ContextCode, message: string, cause?: unknown) {
    super(message, { code, cause })
    this.name = 'ContextSnapshotError'
  }
}

/**
 * A request with a key outside this list is refused whole, so a new field has to be added here as
 * well as read in validateTask.
 */
const fields = [
  ...['workflow', 'inputMode', 'accountId', 'sessionId', 'articleId', 'baseRevisionId', 'instruction'],
  ...['coverFeedback', 'referenceText', 'referenceUrl', 'constraints'],
]
/**
 * The names in these three lists are both the permitted constraint keys and the ones checked for
 * their type. Adding a name to the right list does both.
 */
const switches = ['allowSearch', 'stance', 'aiLayout', 'screenshot']
const lists = ['blockIds', 'preserveAssetIds']
const words = ['factsPolicy', 'editScope', 'imagePolicy', 'style', 'category', 'engine', 'mode']

const MOST_INSTRUCTION = 20_000
const MOST_FEEDBACK = 600
const MOST_REFERENCE = 200_000
const MOST_ADDRESS = 4096
const MOST_WORD = 120
const MOST_CHARS = 100_000
const MOST_REFERENCES = 200

const isReference = matches(/^[A-Za-z0-9_-]{1,128}$/)
/**
 * The colon keeps such an id from passing as an ordinary reference, so account ids of this shape
 * need their own pattern.
 */
const isOfficialAccount = matches(/^wx[A-Za-z0-9]{16}:wx[A-Za-z0-9]{16}$/)
const isText = (value: unknown, most: number): value is string => typeof value === 'string' && value.length <= most

/**
 * The asserts return type lets callers use the narrowed type after the call, which is why the
 * checks below need no casts.
 */
function hold(condition: boolean, sentence: string): asserts condition {
  if (!condition) throw new ContextSnapshotError('INVALID_TASK', sentence)
}

const badText = '任务文字为空或超过长度上限'

/** An optional text; empty where it is missing. */
function textOf(value: unknown, most: number): string {
  // Only a missing value becomes empty. Null reaches the check and is refused, unlike in
  // referenceOf.
  if (value === undefined) return ''
  hold(isText(value, most), badText)
  return value
}

function referenceOf(value: unknown): string | null {
  if (value === undefined || value === null) return null
  hold(isReference(value), '任务引用无效')
  return value
}

function constraintsOf(given: unknown = {}): GrowthConstraints {
  hold(hasOnly(given, [...switches, ...lists, ...words, 'maxVisibleChars']), '写作约束无效')
  // Keys that are present but undefined are dropped, so the result carries no empty entries and
  // each check below can treat them as missing.
  const present = ([key]: [string, unknown]) => given[key] !== undefined
  const set = Object.fromEntries(Object.entries(given).filter(present))
  const every = (names: string[], check: (value: unknown) => boolean) =>
    names.every(name => set[name] === undefined || check(set[name]))
  hold(
    every(switches, value => typeof value === 'boolean'),
    '写作开关无效',
  )
  hold(
    every(['maxVisibleChars'], value => isWhole(value, 1, MOST_CHARS)),
    '字数上限无效',
  )
  const isList = (value: unknown) =>
    Array.isArray(value) && value.length <= MOST_REFERENCES && value.every(id => isReference(id))
  hold(every(lists, isList), '文章资源引用无效')
  hold(
    every(words, value => isText(value, MOST_WORD)),
    badText,
  )
  // These defaults apply to missing values alone. A wrong type has already been refused above, so
  // nothing malformed is replaced in silence.
  const {
    factsPolicy = 'provided_and_cited_only',
    editScope = 'full',
    imagePolicy = 'off',
    allowSearch = false,
  } = set as PlainRecord
  hold(
    factsPolicy === 'provided_and_cited_only' && isAmong(editScopes)(editScope) && isAmong(imagePolicies)(imagePolicy),
    '事实或编辑范围约束无效',
  )
  // The four settled values come after the spread so that they win. The clone detaches the id
  // lists from the caller's arrays, which may change after the check.
  return structuredClone({ ...set, allowSearch: allowSearch === true, factsPolicy, editScope, imagePolicy })
}

const isPublicAddress = (address: string) => {
  // URL.parse gives null for text that is no address instead of throwing, so the caller can answer
  // with its own sentence.
  const url = URL.parse(address)
  return url !== null && ['https:', 'http:'].includes(url.protocol) && !url.username && !url.password
}

/** Validates a task request; explicit wishes in the instruction's text override the constraints. */
export function validateTask(input: unknown): GrowthTaskInput {
  hold(hasOnly(input, fields), '任务字段无效')
  const { workflow, inputMode, instruction } = input
  hold(isAmong(workflows)(workflow) && isAmong(inputModes)(inputMode), '当前创作方式不支持')
  hold(workflow !== 'topic' || inputMode === 'ai_topic', 'AI选题的输入方式无效')
  hold(workflow !== 'remix' || inputMode === 'remix_url' || inputMode === 'remix_text', '仿写的输入方式无效')
  // An account may be named by the paired form or by a plain reference; missing and null both
  // become null.
  const accountId = isOfficialAccount(input.accountId) ? input.accountId : referenceOf(input.accountId)
  const sessionId = referenceOf(input.sessionId)
  const articleId = referenceOf(input.articleId)
  const baseRevisionId = referenceOf(input.baseRevisionId)
  hold(workflow !== 'diagnose' || accountId !== null, '请先确定当前公众号')
  // Both null or both set passes. An article without its revision, or a revision without its
  // article, is refused.
  hold((articleId === null) === (baseRevisionId === null), '文章与版本必须同时指定')
  const constraints = constraintsOf(input.constraints)
  hold(isFilledText(instruction, MOST_INSTRUCTION), badText)
  // The limit counts the surrounding spaces, as trimming comes after it. Feedback of nothing but
  // spaces becomes empty and is then accepted in any workflow.
  const coverFeedback = textOf(input.coverFeedback, MOST_FEEDBACK).trim()
  hold(!coverFeedback || workflow === 'cover', '封面修改意见只能用于封面生成')
  // Needs the checked constraints and the checked instruction, so it can't move up. It returns a
  // changed copy.
  const wished = withWishes(constraints, instruction, workflow)
  const referenceUrl = textOf(input.referenceUrl, MOST_ADDRESS)
  hold(!referenceUrl || isPublicAddress(referenceUrl), '参考链接无效')
  // Empty feedback spreads to nothing, so the key is absent instead of blank. For layout the three
  // fixed values follow the wishes and beat them: "不要图片" sets imagePolicy to off, yet layout still
  // ends with existing_only.
  return {
    workflow,
    inputMode,
    accountId,
    sessionId,
    articleId,
    baseRevisionId,
    instruction,
    ...(coverFeedback && { coverFeedback }),
    referenceText: textOf(input.referenceText, MOST_REFERENCE),
    referenceUrl,
    constraints:
      workflow === 'layout'
        ? { ...wished, allowSearch: false, imagePolicy: 'existing_only', editScope: 'full' }
        : wished,
  }
}
