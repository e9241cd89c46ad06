import type { MyContextDocument } from '#common/bridge/records.ts'
import type { CompanionState, DiagnosisSnapshot } from '#common/companion/state.ts'
import { buildTopicRequest, type TopicReference, type TopicRequest } from '#common/companion/topics.ts'
import { Failure } from '#common/failure.ts'

/** The code of a failure that the user mends in "我的资料". */
export const NO_AUDIENCE = 'NO_AUDIENCE'

/** What the user has saved in the preset categories, in one record. */
export const mergePresetContext = ({ categories }: Pick<MyContextDocument, 'categories'>): Record<string, string> =>
  Object.assign({}, ...categories.filter(({ preset }) => preset).map(({ values }) => values))

function profileOf(context: MyContextDocument) {
  const merged = mergePresetContext(context)
  if (!merged.audience) throw new Failure('请先在我的资料中补充业务和目标客群', { code: NO_AUDIENCE })
  const { businessName, name, industry, audience } = merged
  return { ...merged, brand: businessName || name || industry || '已保存的业务上下文', audience }
}

// The calendar refuses a request above 100,000 characters, and the mentor reads less than this of each.
const MOST_REFERENCES = 5
const MOST_REFERENCE_LENGTH = 1000
const MOST_RECENT = 50
const MOST_ANGLE_LENGTH = 200

const referencesIn = ({ topics }: CompanionState): TopicReference[] =>
  topics
    .filter(({ source, copy, referenceText }) => source === 'viral' && (copy || referenceText))
    .slice(-MOST_REFERENCES)
    .map(({ id, title, copy, referenceText, sourceRefs }) => ({
      id,
      title,
      text: (copy || referenceText).slice(0, MOST_REFERENCE_LENGTH),
      source: sourceRefs.join(' ') || '用户选用原文',
    }))

/** A diagnosis without what only its own screen shows. */
function briefDiagnosis({ knowledge: _, works, ...diagnosis }: DiagnosisSnapshot) {
  return { ...diagnosis, works: works.map(work => ({ id: (work as { id?: unknown } | null)?.id })) }
}

type Parts = {
  context: MyContextDocument
  companion: CompanionState
  direction: string
  /** The diagnosis that the user has come from; otherwise the last one counts. */
  diagnosis: DiagnosisSnapshot | null
  requestId: string
}

/** A request for ten topics, from what the calendar and "我的资料" hold. */
export function topicRequestOf({ context, companion, direction, diagnosis, requestId }: Parts): TopicRequest {
  const known = diagnosis ?? companion.diagnoses.at(-1)
  return buildTopicRequest({
    profile: profileOf(context),
    direction,
    diagnosis: known ? briefDiagnosis(known) : null,
    references: referencesIn(companion),
    topics: companion.topics
      .slice(-MOST_RECENT)
      .map(topic => ({ ...topic, angle: topic.angle.slice(0, MOST_ANGLE_LENGTH) })),
    requestId,
  })
}
