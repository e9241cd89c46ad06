import { isRecord, matches, type PlainRecord } from '../checks.ts'
import { Failure } from '../failure.ts'
import { type CreationTargetId, isCreationTarget, targetIds } from './targets.ts'

/** The version of the topic format. Every request and every answer must name it. */
export const TOPIC_CONTRACT = 'morvia.ip-topics.v1'

/** The ids of topics, batches and projects in the calendar. */
export const isIdentity = matches(/^[A-Za-z0-9_:.-]{1,160}$/)

export type TopicSource = 'ai' | 'viral' | 'manual'
export type TopicStatus = 'idea' | 'generated' | 'published'

/** A text that new topics may be modelled on. */
export type TopicReference = { id: string; title: string; text: string; source: string }
/** A topic that is already in the calendar. */
type RecentTopic = {
  id: string
  title: string
  angle: string
  date: string
  targets: CreationTargetId[]
  status: TopicStatus
}

export type TopicRequest = {
  contract: typeof TOPIC_CONTRACT
  requestId: string
  count: 10
  direction: string
  context: {
    profile: PlainRecord
    viralReferences: TopicReference[]
    diagnosis: PlainRecord | null
    recentContent: RecentTopic[]
  }
  rules: {
    distinct: true
    creativeTypes: CreationTargetId[]
    separateEvidenceFromHypothesis: true
    noInventedMetrics: true
  }
  output: { topics: string }
}

/** A generator's answer after validation. */
export type TopicAnswer = PlainRecord & { contract: string; requestId: string; topics: PlainRecord[] }

/** A validated topic, ready for the calendar. */
export type TopicCandidate = PlainRecord & {
  id: string
  title: string
  angle: string
  goal: string
  rationale: string
  evidence: string[]
  targets: CreationTargetId[]
  source: 'ai'
  aiRequestId: string
  version: 0
  copy: ''
  status: 'idea'
}

/** The source of topics: the mentor. */
export type TopicGenerator = { generateTopics?(request: TopicRequest): Promise<unknown> }

const isText = (value: unknown): value is string => typeof value === 'string'
const isFilled = (value: unknown): value is string => isText(value) && value.trim() !== ''

type TopicRequestParts = {
  profile: PlainRecord
  direction?: string
  diagnosis?: object | null
  references?: readonly TopicReference[]
  topics?: readonly RecentTopic[]
  requestId: string
}

export function buildTopicRequest(parts: TopicRequestParts): TopicRequest {
  const { profile, direction = '', diagnosis = null, references = [], topics = [], requestId } = parts
  if (!isFilled(profile.brand) || !isFilled(profile.audience)) throw new Failure('请先补全品牌与目标客户')
  return {
    contract: TOPIC_CONTRACT,
    requestId,
    count: 10,
    direction: direction.trim(),
    context: {
      profile,
      viralReferences: references.map(({ id, title, text, source }) => ({ id, title, text, source })),
      diagnosis: diagnosis as PlainRecord | null,
      recentContent: topics.map(({ id, title, angle, date, targets, status }) => ({
        id,
        title,
        angle,
        date,
        targets,
        status,
      })),
    },
    rules: {
      distinct: true,
      creativeTypes: [...targetIds],
      separateEvidenceFromHypothesis: true,
      noInventedMetrics: true,
    },
    output: { topics: 'exactly 10 unique briefs: id, title, angle, goal, rationale, evidence, suggestedTypes' },
  }
}

/** Models sometimes name a target by its id and its Chinese name together. */
const targetAliases: ReadonlyMap<unknown, CreationTargetId> = new Map([
  ['wechat公众号图文', 'wechat'],
  ['xiaohongshu小红书图文', 'xiaohongshu'],
  ['digital免训练数字人口播', 'digital'],
  ['creative创意视频', 'creative'],
  ['store探店视频', 'store'],
  ['copy文案创作', 'copy'],
])

/** The valid targets in this list, without duplicates. */
export function normalizeTargets(values: unknown): CreationTargetId[] {
  if (!Array.isArray(values)) return []
  return [...new Set(values.map(value => targetAliases.get(value) ?? value))].filter(isCreationTarget)
}

/** Models sometimes use words as ids, which the calendar can't store: these are replaced by the topic's index. */
function topicId(id: unknown, requestId: string, index: number): string | null {
  if (!isFilled(id)) return null
  const whole = id.startsWith(`${requestId}:`) ? id : `${requestId}:${id}`
  return isIdentity(whole) ? whole : `${requestId}:${index + 1}`
}

/**
 * Validates the ten topics of an answer. One invalid topic rejects them all. The request was paid for, and its answer
 * can be looked up again.
 */
export function validateTopicResult(answer: unknown, { requestId }: Pick<TopicRequest, 'requestId'>): TopicCandidate[] {
  if (!isRecord(answer) || answer.requestId !== requestId || answer.contract !== TOPIC_CONTRACT)
    throw new Failure('选题结果与本次请求不匹配，请查询原请求')
  const { topics } = answer
  if (!Array.isArray(topics) || topics.length !== 10)
    throw new Failure('AI 结果需要包含完整的 10 条选题，请检查原请求结果')

  const ids = new Set<string>()
  const titles = new Set<string>()
  return topics.map((topic: unknown, index) => {
    const candidate = isRecord(topic) ? candidateOf(topic, requestId, index) : null
    if (!candidate || ids.has(candidate.id) || titles.has(candidate.title))
      throw new Failure('选题结果缺少必要信息或存在重复，请检查原请求结果')
    ids.add(candidate.id)
    titles.add(candidate.title)
    return candidate
  })
}

function candidateOf(topic: PlainRecord, requestId: string, index: number): TopicCandidate | null {
  const { title, angle, goal, rationale, evidence } = topic
  const id = topicId(topic.id, requestId, index)
  const targets = normalizeTargets(topic.suggestedTypes)
  if (id === null || !isFilled(title) || !isFilled(angle) || !isFilled(goal) || !isFilled(rationale)) return null
  if (targets.length === 0 || !Array.isArray(evidence) || !evidence.every(isText)) return null
  return {
    ...topic,
    id,
    title: title.trim(),
    angle,
    goal,
    rationale,
    evidence,
    targets,
    source: 'ai',
    aiRequestId: requestId,
    version: 0,
    copy: '',
    status: 'idea',
  }
}

export async function runTopicGenerator(
  request: TopicRequest,
  generator: TopicGenerator | null | undefined,
): Promise<TopicCandidate[]> {
  if (!generator?.generateTopics) throw new Failure('请在已登录的Morvia桌面客户端使用 AI 选题。')
  return validateTopicResult(await generator.generateTopics(request), request)
}
