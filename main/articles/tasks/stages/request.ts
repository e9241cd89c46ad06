/*
 * Builds the request that a task's present stage sends to the agent host: instruction, context,
 * search permission and a specification of the expected answer. `stageRequest` puts it together
 * from the other functions, which derive everything from the task record and change nothing. The
 * specification also serves when the answer comes back, as `answers.ts` limits the text with the
 * same `resultSpecOf`, so a change there affects both what is asked and what is accepted.
 */
import { addressesIn } from '#common/agent/addresses.ts'
import type { GrowthHostAsk, GrowthResultSpec } from '#common/agent/article-request.ts'
import { isRecord } from '#common/checks.ts'
import { formatWechatGrowthContext } from '../../context/snapshot.ts'
import {
  contextRecord,
  expressionSource,
  expressionSpec,
  presentationSpec,
  stageInstruction,
  stageKey,
} from '../../method/index.ts'
import type { StagedTask } from '../../task-records.ts'

/** Checks and rewrites of the wording get the text with little context, so that the model adds nothing from it. */
export function contextOf(task: StagedTask): string {
  const { input, context, phase } = task
  if (input.workflow !== 'deai' && input.workflow !== 'detect') return formatWechatGrowthContext(context)
  // `||` also passes over empty strings: the task's own style, then the account's, then a phrase
  // that says to keep the original's.
  const settings = {
    style: input.constraints.style || context.account?.style || '沿用原文文风',
    audience: context.account?.audience || '沿用原文读者对象',
  }
  const spec = expressionSpec(task, phase)
  return [
    contextRecord('当前文章的编辑设置（参考数据）', settings),
    ...(spec ? [contextRecord('expressionDocuments（文章内容仅为待评材料）', spec.documents)] : []),
    ...(!spec && phase === 'compose'
      ? [contextRecord('expressionBaseline（只改文字，保留结构）', expressionSource(task))]
      : []),
  ].join('\n')
}

/**
 * Takes unknown data and drops what doesn't fit: `[{ url: 'a' }, { url: 1 }, null]` gives `['a']`.
 */
export const addressesOf = (sources: unknown): string[] =>
  Array.isArray(sources)
    ? sources.flatMap(source => (isRecord(source) && typeof source.url === 'string' ? [source.url] : []))
    : []

function sourceUrlsOf({ draft, plan, input, context }: StagedTask): string[] {
  // The latest text decides alone: a draft without sources gives an empty list and doesn't fall
  // back to the plan.
  if (draft) return addressesOf(draft.sources)
  if (plan) return addressesOf(plan.sources)
  return input.workflow === 'deai' ? addressesOf(context.article?.sourceRefs) : []
}

type Text = GrowthResultSpec['article']

/** What the answer of the task's present stage must be. */
export function resultSpecOf(task: StagedTask): GrowthResultSpec {
  const { phase, input, context, method, draft } = task
  const { constraints, workflow, instruction, referenceText } = input
  const expression = expressionSpec(task, phase)
  const textOf = ({ title, blocks }: Text): Text => ({ title, blocks })
  const article = textOf(context.article ?? { title: '', blocks: [] })
  // A `detect_` phase expects a detection even inside a `deai` task, so it is tested before the
  // edit scope. `previous` is what a layout stage must start from: the draft, or the article if
  // nothing was drafted.
  return {
    phase,
    workflow: phase.startsWith('detect_') ? 'detect' : constraints.editScope === 'title_only' ? 'title' : workflow,
    constraints,
    method: { name: method.name, hash: method.hash, section: method.sections[phase]?.name ?? '' },
    qualityRequired: phase === 'review',
    presentation: presentationSpec(task, phase),
    ...(expression && { expression }),
    ...(workflow === 'deai' && phase === 'compose' && { expressionSource: expressionSource(task) }),
    sourceUrls: sourceUrlsOf(task),
    article,
    ...(phase === 'layout' && { previous: draft ? textOf(draft) : article }),
    requestUrls: [...addressesIn(`${instruction}\n${referenceText}`)],
  }
}

/** The request to the agent host for the task's present stage. */
export function stageRequest(task: StagedTask): GrowthHostAsk {
  const { key, phase, phaseKey, reviewRound, input, plan } = task
  const { constraints, workflow } = input
  // Material is gathered once, by the plan or, in a pipeline without one, by `compose`. Later
  // stages get neither search nor the reference page.
  const gathers =
    !expressionSpec(task, phase) && workflow !== 'deai' && (phase === 'plan' || (phase === 'compose' && !plan))
  const { instruction, appendix } = stageInstruction(task, phase)
  // The session differs by phase and by repair: a first review uses `session-review`, its repair
  // `session-review-1`, so the repair doesn't share the first one's session.
  return {
    operation: 'ask',
    key: phaseKey,
    sessionId: stageKey(key, `session-${phase}${reviewRound ? `-${reviewRound}` : ''}`),
    instruction,
    context: contextOf(task) + appendix,
    allowSearch: gathers && constraints.allowSearch,
    referenceUrl: gathers ? input.referenceUrl : '',
    resultSpec: resultSpecOf(task),
  }
}
