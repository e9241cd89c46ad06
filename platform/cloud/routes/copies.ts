/*
 * Writes, revises and reviews texts and keeps the user's history of them. The text is composed
 * first and then put into a paid job as its request; the job only runs through its stages and
 * hands the request back as its result. All writing routes end in deliver, which waits for that
 * job and returns its text. The history is a separate table that changes only through its own
 * routes, so a generated text isn't in it until the user saves it.
 */
import { isFilledText, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type { CopyGeneration, TextResult } from '#common/cloud/answers/texts.ts'
import { HEARTFELT_PROMPT_START } from '#common/heartfelt/lines.ts'
import { structures } from '../catalog/phrases.ts'
import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import {
  reviewCopy,
  reviseCopy,
  type Speaker,
  writeCopy,
  writeFromSource,
  writeHeartfelt,
  writeVariant,
} from '../writers/texts.ts'
import { nameOf } from './my-context.ts'

/** A text in the user's history. */
type Copy = { id: string; owner: string; title: string; content: string; created_at: number }

/**
 * Each kind here gets a job handler below, and jobs of these kinds count towards the speaker's
 * round.
 */
const kinds = ['copy', 'rewrite', 'review', 'structured_copy', 'fission']
export const isCopyKind = (kind: unknown) => kinds.includes(String(kind))

const stages = [
  { stage: 'reading', label: '正在理解内容', ms: 600 },
  { stage: 'writing', label: '正在撰写', ms: 1400 },
]

/** A finished text job as answers carry it. */
export const textOf = ({ id, kind, end }: Job) => ({ id, kind, provider: 'qwen', text: '', ...end?.result })

/**
 * Only an explicit false leaves the name out; a missing use_my_context still uses it. The round is
 * the number of text jobs the user already has, so it grows with each new one.
 */
const speakerOf = ({ store, jobs }: Core, owner: string, { use_my_context }: PlainRecord): Speaker => ({
  name: use_my_context === false ? undefined : nameOf(store, owner),
  round: jobs.list(owner).filter(({ kind }) => isCopyKind(kind)).length,
})

/** Creates a paid job for a text and waits for its end. The same key finds the same job. */
export async function deliver<Written extends PlainRecord>(
  { jobs }: Core,
  owner: string,
  kind: string,
  key: string | null,
  written: Written,
) {
  // A repeated key returns the text of the first job, even if a different one was just composed,
  // and creates no second paid job. Without a key, every call creates one.
  const known = key === null ? undefined : jobs.byKey(owner, key)
  const job = await jobs.whenEnded(known ?? jobs.create({ owner, kind, key, request: written, paid: true }))
  if (job.end?.status !== 'succeeded') throw refusal(502, '文字生成失败，请重试')
  return textOf(job) as TextResult & Written
}

/** Parses a request for a revision, which is JSON in a text. */
function revisionIn(text: string): PlainRecord {
  // Broken JSON and a revision without current_copy both fall through to the one refusal at the
  // end.
  try {
    const revision: unknown = JSON.parse(text)
    if (isRecord(revision) && isFilledText(revision.current_copy, 20_000)) return revision
  } catch {}
  throw refusal(422, '修改内容无效')
}

/** Writes, revises or reviews a copy from the user's own words. */
export function generateCopy(core: Core, owner: string, key: string | null, body: PlainRecord) {
  const { text, kind } = body
  if (!isFilledText(text, 20_000)) throw refusal(422, '请先填写内容')
  const answer = (written: PlainRecord) => deliver(core, owner, String(kind), key, written)
  // Decided before the context is read, so a review ignores it.
  if (kind === 'review') {
    const review = reviewCopy(text)
    return answer({ text: review.reviewed_text, review })
  }
  // The start of the context selects the writer. The heartfelt prompt is tested first, then
  // '文案修改：' for a revision, and whatever is left becomes a new copy.
  const [context, speaker] = [String(body.context ?? ''), speakerOf(core, owner, body)]
  if (context.startsWith(HEARTFELT_PROMPT_START))
    return answer({ text: writeHeartfelt(text, kind === 'rewrite', speaker) })
  if (!context.startsWith('文案修改：')) return answer({ text: writeCopy(text, context, speaker) })
  // For a revision, text isn't the copy itself but JSON that holds current_copy and
  // revision_notes.
  const { current_copy, revision_notes } = revisionIn(text)
  return answer({ text: reviseCopy(String(current_copy), String(revision_notes), speaker) })
}

/** Copies from a source, the history of copies, and variants of them. */
export const copyRoutes: Routes = core => {
  const { store, clock, jobs, copySources } = core
  // The finished text is already in the request, so finish just passes it on.
  for (const kind of kinds) jobs.kind(kind, { stages, finish: ({ request }) => request })
  const copies = store.table<Copy>('copies')

  function own(owner: string, id: string): Copy {
    const copy = copies.get(id)
    // A missing copy and one of another owner are refused alike.
    if (copy?.owner !== owner) throw refusal(404, '这条文案已不存在')
    return copy
  }

  return [
    route({
      method: 'GET',
      path: '/v1/copy/structures',
      // The values count from 1: the first structure gets 1.
      handle: () => ({ items: structures.map(({ listed }, at) => ({ value: at + 1, ...listed })) }),
    }),
    route({
      method: 'POST',
      path: '/v1/copy/generate',
      create: true,
      handle({ user, body, key }) {
        const { source_kind: kind, source_id: id, action, structure_type = null, persona_id = null } = body
        // An unknown kind of source has no function to call, which gives undefined and the same
        // 404 as a missing source.
        const found = copySources.get(String(kind))?.(user.id, String(id))
        if (!found) throw refusal(404, '来源文案不存在或不能用于创作')
        // 'structured' counts only with a known structure. With an unknown one, the next check
        // refuses it, as the action isn't 'rewrite' either.
        const isStructured = action === 'structured' && structures.some(({ listed }) => listed.key === structure_type)
        if (!isStructured && action !== 'rewrite') throw refusal(422, '请选择创作方式')
        // The source's text goes to the writer only; the rest of its details travel with the
        // answer.
        const { text: matter, ...about } = found
        const speaker = speakerOf(core, user.id, body)
        // With revision notes, the text the caller sends is revised, and the source serves only as
        // a reference in the answer.
        const text = body.revision_notes
          ? reviseCopy(String(body.current_text), String(body.revision_notes), speaker)
          : writeFromSource(matter, structure_type, speaker)
        const source = { kind, id, ...about }
        const written = { text, action, structure_type, persona_id, source } as Omit<CopyGeneration, 'id'>
        return deliver(core, user.id, isStructured ? 'structured_copy' : 'rewrite', key, written)
      },
    }),

    route({
      method: 'GET',
      path: '/v1/copy/history',
      // The owner is taken out of each copy before it is sent.
      handle: ({ user }) => ({
        items: copies
          .all()
          .flatMap(({ owner, ...copy }) => (owner === user.id ? [copy] : []))
          .reverse(),
      }),
    }),
    route({
      method: 'POST',
      path: '/v1/copy/history',
      handle({ user, body: { content, title } }) {
        if (!isFilledText(content, 20_000)) throw refusal(422, '文案不能为空')
        const copy = { id: newId(), title: String(title ?? ''), content, created_at: Math.floor(clock() / 1000) }
        // The owner is stored with the copy but left out of the answer, as in the list.
        copies.put({ owner: user.id, ...copy })
        return copy
      },
    }),
    route({
      method: 'DELETE',
      path: '/v1/copy/history/<id>',
      handle({ user, params }) {
        // The lookup throws for copies of others, so only the user's own can be removed.
        copies.remove(own(user.id, params.id).id)
        return { deleted: true }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/copy/history/<id>/fission',
      create: true,
      handle({ user, params, body: { variant }, key }) {
        if (!isWhole(variant, 1, 3)) throw refusal(422, '裂变方式无效')
        // The variant is composed before deliver looks at the key, so repeating a request after
        // its copy was deleted gives 404 rather than the earlier text.
        return deliver(core, user.id, 'fission', key, { text: writeVariant(own(user.id, params.id).content, variant) })
      },
    }),
  ]
}
