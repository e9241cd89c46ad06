/*
 * Builds the requests for texts and recognises stored ones. A stored request is parsed first and
 * then offered to the readings for revisions and creations, which check its path and fields and
 * return undefined for whatever doesn't fit. In the other direction, a revision is built from the
 * intent of the current copy, so the original input and conditions go along with the notes.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { SourceGeneration } from '#common/cloud/answers/texts.ts'
import type { CopyCreationMode, CopyIntent, TextPath } from '#ui/creation/model/workflow/copy-records.ts'

/** The body of a request for a text. Unless `use_my_context` is false, the saved context about the business is used. */
export type TextGenerationRequest = { kind: string; text: string; context: string; use_my_context?: false }

export const MAX_TEXT = 12_000
export const MAX_NOTES = 2000
const MAX_CONTEXT = 2000

/** The beginnings of the two forms' instructions, by which a stored request is recognised as theirs. */
export const creationMarks: Record<CopyCreationMode, string> = { hooks: '钩子创作：', idea: 'AI加工：' }

/** A pending request: it is stored because its outcome is unknown. */
export type OpenRequest = { path: TextPath; body: PlainRecord; operation?: unknown; baseline?: unknown }

/** Parses a stored request; undefined when there is none or it can't be read. */
export function openRequestOf(stored: string | null): OpenRequest | undefined {
  try {
    // The stored value is JSON whose `signature` is JSON text again, hence the two steps. A stored
    // `null` can't be destructured, so it ends in the catch like broken JSON.
    const { signature, operation, baseline } = JSON.parse(stored ?? '')
    const { path, body }: Partial<OpenRequest> = JSON.parse(signature)
    return typeof path === 'string' && isRecord(body) ? { path, body, operation, baseline } : undefined
  } catch {
    return undefined
  }
}

export type PendingRevision = CopyIntent & { baseline?: string }

const kindOfAction = (action: unknown) => (action === 'structured' ? 'structured_copy' : 'rewrite')

export function revisionReading(open: OpenRequest | undefined): PendingRevision | undefined {
  if (open?.operation !== 'revision') return undefined
  const { path, body, baseline } = open
  // Spreading `false` adds nothing, so a baseline that isn't text leaves no key behind.
  const since = typeof baseline === 'string' && { baseline }
  if (path === '/v1/text/generate' && (body.kind === 'copy' || body.kind === 'rewrite'))
    return { path, body, kind: body.kind, ...since }
  if (path === '/v1/copy/generate' && (body.action === 'rewrite' || body.action === 'structured'))
    return { path, body, kind: kindOfAction(body.action), ...since }
  return undefined
}

export type PendingCreation = { mode: CopyCreationMode; body: TextGenerationRequest }

export function creationReading(open: OpenRequest | undefined): PendingCreation | undefined {
  if (open?.path !== '/v1/text/generate') return undefined
  const { kind, text, context } = open.body
  if (kind !== 'copy' || typeof text !== 'string' || typeof context !== 'string') return undefined
  // The form is known only by how the context begins: one starting with `AI加工：` gives `idea`.
  // Changing a mark makes requests stored earlier unrecognisable.
  const mode = (['hooks', 'idea'] as const).find(each => context.startsWith(creationMarks[each]))
  return mode && { mode, body: open.body as TextGenerationRequest }
}

export const copyIntentForText = (body: TextGenerationRequest): CopyIntent => ({
  path: '/v1/text/generate',
  kind: body.kind,
  body: { ...body },
})

export const copyIntentForSource = (made: Omit<SourceGeneration, 'id'>): CopyIntent => ({
  path: '/v1/copy/generate',
  kind: kindOfAction(made.action),
  body: {
    source_kind: made.source.kind,
    source_id: made.source.id,
    source_version: made.source.version,
    action: made.action,
    ...(made.structure_type && { structure_type: made.structure_type }),
    ...(made.persona_id && { persona_id: made.persona_id }),
  },
})

const revisionInstruction =
  '文案修改：输入JSON中的original_input是最初的主题、想法或原文，current_copy是用户当前编辑的文案，revision_notes是本轮修改意见。在当前文案基础上按修改意见调整，保留未要求改变的内容与真实事实；意见与最初篇幅、口吻等表达要求冲突时，以本轮意见为准，不编造事实。只返回一条适合抖音、视频号的纯口播正文，开头具体有吸引力，信息递进，短句自然，结尾收束；不输出标题、分镜、画面说明、角色标签、Markdown或候选列表。'

/** With notes the current copy is revised; without them its original request is repeated. */
export function buildCopyRevisionRequest(
  intent: CopyIntent | undefined,
  copy: string,
  notes: string,
  useContext = true,
): CopyIntent {
  if (notes.length > MAX_NOTES) throw new Error('修改意见不能超过2000字')
  const wish = notes.trim()
  if (!wish) {
    if (!intent) throw new Error('这条历史文案未保留最初的创作条件，请填写修改意见，或返回文案创作重新开始')
    // The copy keeps later changes to the returned request out of the intent.
    return structuredClone(intent)
  }
  if (!copy.trim()) throw new Error('请先输入需要修改的文案')
  if (intent?.path === '/v1/copy/generate')
    return structuredClone({ ...intent, body: { ...intent.body, revision_notes: wish, current_text: copy } })

  const text = JSON.stringify({ original_input: intent?.body.text ?? '', current_copy: copy, revision_notes: wish })
  // The limit applies to the whole JSON text, with field names and escapes: a line break in the
  // copy counts as two characters.
  if (text.length > MAX_TEXT) throw new Error('原始资料与当前文案合计过长，请精简当前文案后再修改')
  const first = intent?.body.context
  // The instruction comes first, so a stored revision doesn't begin with a creation mark and isn't
  // taken for a creation.
  const context = first ? `${revisionInstruction}\n最初创作条件：${first}` : revisionInstruction
  if (context.length > MAX_CONTEXT) throw new Error('原始创作条件过长，请返回文案创作重新开始')
  // An existing intent decides about the saved context, and `useContext` counts only without one.
  // With an intent that lacks the flag, the context is used even if `useContext` is false.
  const withoutContext = intent ? intent.body.use_my_context === false : !useContext
  return copyIntentForText({ kind: 'copy', text, context, ...(withoutContext && { use_my_context: false }) })
}
