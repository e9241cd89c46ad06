import type { Knowledge, MentorReceipt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { Failure } from '#common/failure.ts'
import { type DiagnosisFact, type DiagnosisMetrics, diagnosisFacts, diagnosisMetrics } from '../account-data.ts'
import {
  answerAsJson,
  askMentorOnce,
  type MentorBridge,
  type MentorOptions,
  type MentorQuestionKind,
} from './ask-once.ts'

const MOST_ASKED_WORKS = 30
const MOST_INSIGHTS = 6
const MOST_EVIDENCE = 4

const TEXTS = ['title', 'evidence', 'hypothesis', 'principle', 'knowledgeTitle', 'strategy', 'direction'] as const

/** An insight of the mentor into an account, with the strategy that she suggests. */
export type DiagnosisInsight = Record<(typeof TEXTS)[number], string> & {
  evidenceIds: string[]
  facts: DiagnosisFact[]
  knowledge: Knowledge | null
}
type DiagnosisAnalysis = { insights: DiagnosisInsight[]; actions: string[]; knowledge: Knowledge[] }

const example = {
  insights: [
    {
      title: '问题',
      evidence: '对数据的简要解读，不新增未提供的数字',
      evidenceIds: ['facts 中与本项直接相关的1至4个id'],
      hypothesis: '可能原因，不能断言',
      principle: '实际检索到的原则',
      knowledgeTitle: '返回知识片段的原始标题，无命中留空',
      strategy: '可测试的内容调整',
      direction: '适合生成下一批10条选题的方向',
    },
  ],
  actions: ['不属于选题的运营事项'],
}

const instruction = `请基于以下账号真实快照做专业内容诊断，先检索导师知识库。数据缺失或样本不足不得补零或推测完播、流量来源和涨粉归因。只用样本内比较，不冒充行业基准。把数据事实、待验证原因、指导原则、内容策略与运营事项分开。只输出JSON：${JSON.stringify(example)}。insights提供4至6个有证据的维度，包括互动结构、内容差异、样本集中度、可测试的评论引导、发布样本与缺失数据边界；不足时减少，不凑数。数据事实从facts选择，不改写或补造数字。不要声称已生成选题或改变日历。`

/** The longest prompt that the mentor accepts. */
export const MOST_PROMPT = 32_768

/** The prompt for the analysis of an account. */
export function diagnosisPrompt(snapshot: DiagnosisSnapshot, metrics: DiagnosisMetrics): string {
  // Leaves out the earlier analysis, which would take up room and bias the new one.
  const { actions, knowledge, ...captured } = snapshot
  const shown = { ...captured, works: snapshot.works.slice(0, MOST_ASKED_WORKS), insights: [] }
  const facts = diagnosisFacts(snapshot, metrics)
  const ask = (measured: DiagnosisMetrics) =>
    `${instruction}\n${JSON.stringify({ snapshot: shown, metrics: measured, facts })}`
  const whole = ask(metrics)
  if (whole.length <= MOST_PROMPT) return whole
  // Too long after many pages of works: drops the figures of works beyond those shown, as the sums include them.
  return ask({ ...metrics, interactions: metrics.interactions.slice(0, MOST_ASKED_WORKS) })
}

const isText = (value: unknown): value is string => typeof value === 'string'
type Written = Record<(typeof TEXTS)[number], string> & { evidenceIds: unknown }
const isInsight = (value: unknown): value is Written => isRecord(value) && TEXTS.every(name => isText(value[name]))

/** Parses the mentor's answer and resolves the cited facts and knowledge. Throws if an insight cites no valid fact. */
export function parseDiagnosisAnswer(
  { answer, knowledge = [] }: Pick<MentorReceipt, 'answer' | 'knowledge'>,
  snapshot: DiagnosisSnapshot,
): DiagnosisAnalysis {
  const parsed = answerAsJson(answer, /^```(?:json)?\s*/, '分析结果结构不完整，原回复已保留')
  const { insights, actions } = isRecord(parsed) ? parsed : {}
  const isWhole = Array.isArray(insights) && insights.length > 0 && insights.length <= MOST_INSIGHTS
  if (!isWhole || !insights.every(isInsight) || !Array.isArray(actions) || !actions.every(isText))
    throw new Failure('诊断结果缺少事实或策略，请查看原回复')

  const facts = new Map(diagnosisFacts(snapshot, diagnosisMetrics(snapshot)).map(fact => [fact.id, fact]))
  return {
    insights: insights.map(insight => {
      const ids: unknown[] = Array.isArray(insight.evidenceIds) ? insight.evidenceIds : []
      const cited = ids.flatMap(id => facts.get(String(id)) ?? [])
      if (!ids.length || ids.length > MOST_EVIDENCE || cited.length !== ids.length)
        throw new Failure('诊断缺少可核对的数据依据，原回复已保留')
      return {
        ...insight,
        evidenceIds: cited.map(({ id }) => id),
        facts: cited,
        knowledge: knowledge.find(({ title }) => title === insight.knowledgeTitle) ?? null,
      }
    }),
    actions,
    knowledge,
  }
}

/** A request for the analysis of a captured account. */
export type Analysis = { id: string; prompt: string; snapshotId: string }

/** Failure code: the request has definitely ended without an analysis. */
export const ANALYSIS_FAILED = 'ANALYSIS_FAILED'

const analyses: MentorQuestionKind = {
  prefix: 'ip-companion-request:',
  newRecord: ({ fingerprint }, sessionId) => ({ fingerprint, sessionId, phase: 'submitted' }),
  outcomeFields: reply => (reply.status === 'succeeded' ? { reply } : {}),
  storedAnswer: ({ reply }) => (isRecord(reply) ? (reply as MentorReceipt) : null),
  signedOutMessage: '请在已登录的桌面客户端使用导师',
  accountChangedMessage: '登录账号已变化',
  idTakenMessage: '请求身份不匹配',
  sendingFailed: cause => new Failure('接纳结果待核对，请查询原请求', { cause }),
  lookupFailed: cause => cause,
  refused: ({ status, message }) =>
    new Failure(message || '原请求尚未确认，不会自动重新生成', status === 'failed' ? { code: ANALYSIS_FAILED } : {}),
  timedOut: () => new Failure('导师仍在分析，稍后查询原请求'),
}

/** The storage key for the request of an analysis. */
export const analysisKey = (userId: string, { id }: Pick<Analysis, 'id'>) => `${analyses.prefix}${userId}:${id}`

/** Has the mentor analyse a captured account; the receipt includes the knowledge that she has found. */
export const requestMentorAnalysis = (
  bridge: MentorBridge,
  analysis: Analysis,
  options: MentorOptions,
): Promise<MentorReceipt> =>
  askMentorOnce(
    analyses,
    { id: analysis.id, text: analysis.prompt, fingerprint: JSON.stringify(analysis) },
    bridge,
    options,
  )
