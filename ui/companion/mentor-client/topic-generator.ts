/*
 * Asks the desktop mentor for ten topics and turns her reply into a checked answer. A request is
 * condensed into a brief within a prompt, askMentorOnce puts the question under the request's id
 * with a local record, and the reply is parsed and validated against the same request. The
 * settings object in between decides what a record holds and which errors leave the outcome open.
 * The generator is kept for the whole window, so a screen that comes back works with the same
 * calls in flight.
 */
import { isRecord } from '#common/checks.ts'
import { targetIds } from '#common/companion/targets.ts'
import {
  TOPIC_CONTRACT,
  type TopicAnswer,
  type TopicGenerator,
  type TopicRequest,
  validateTopicResult,
} from '#common/companion/topics.ts'
import { Failure, messageOf } from '#common/failure.ts'
import { singleFlight } from '#common/queues.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import {
  answerAsJson,
  askMentorOnce,
  companionRecords,
  type MentorBridge,
  type MentorOptions,
  type MentorQuestionKind,
} from './ask-once.ts'

const MOST_PROMPT = 16_000
const MOST_EXCERPTS = 3
const MOST_EXCERPT_LENGTH = 150
const MOST_INSIGHTS = 6
const MOST_TITLES = 10

const instruction =
  '本次只准备恰好10条选题，不生成文章或视频，不修改工程。不调用 ip_companion 写入批次、采用或排期；候选由当前页面保存，用户勾选后才采用。读取桌面已保存的我的资料作为真实业务上下文，并按导师规则检索知识。结合下面本轮方向、原稿节选和诊断；标注为示例的输入只作参考，不能当真实商户数据。缺少的来源明确写未提供，不编造爆款热度、播放或账号诊断。避免近期重复角度。'

/**
 * Shrinks a diagnosis to what the prompt uses: the works become a count, and at most six insights
 * keep six named fields each. The array and record checks let a snapshot of another shape yield a
 * sample of 0 and no insights instead of throwing.
 */
function briefDiagnosis(diagnosis: TopicRequest['context']['diagnosis']) {
  if (!diagnosis) return '未提供'
  const { id, platform, account, capturedAt, works, insights, warnings } = diagnosis
  return {
    id,
    platform,
    account,
    capturedAt,
    sample: Array.isArray(works) ? works.length : 0,
    insights: (Array.isArray(insights) ? insights.filter(isRecord) : [])
      .slice(0, MOST_INSIGHTS)
      .map(({ title, facts, principle, knowledgeTitle, strategy, direction }) => ({
        title,
        facts,
        principle,
        knowledgeTitle,
        strategy,
        direction,
      })),
    warnings,
  }
}

/** The prompt for ten topics. */
export function nativeTopicPrompt({ requestId, direction, context }: TopicRequest): string {
  // Of 12 recent titles, slice(-10) drops the first two. The direction and the texts within the
  // diagnosis are not cut, which is why the finished prompt still needs the length check below.
  const { viralReferences, diagnosis, recentContent } = context
  const brief = {
    direction,
    referenceExcerpts: viralReferences.slice(0, MOST_EXCERPTS).map(({ id, title, text, source }) => ({
      id,
      title,
      text: text.slice(0, MOST_EXCERPT_LENGTH),
      source,
      excerpt: true,
    })),
    diagnosis: briefDiagnosis(diagnosis),
    recentTitles: recentContent.slice(-MOST_TITLES).map(({ title }) => title),
  }
  const output = `只输出合法JSON，不加围栏或解释。顶层contract=${TOPIC_CONTRACT}，requestId=${requestId}，topics为10项。每项必须有字符串id、title、angle、goal、rationale，evidence为依据字符串数组，suggestedTypes为英文ID数组，只能使用${JSON.stringify(targetIds)}。这些ID分别表示公众号、小红书、免训练数字人口播、创意视频、探店视频、文案；不要在ID里附加中文。标题、角度、理由各一句短句。`
  const prompt = [instruction, JSON.stringify(brief), output].join('\n')
  // Measures the joined prompt, fixed instructions included, so the room left for the brief is
  // less than the limit. Exactly 16,000 passes; 16,001 throws.
  if (prompt.length > MOST_PROMPT) throw new Failure('本轮参考与方向过长，请缩小参考范围后再生成；尚未发起 AI 请求。')
  return prompt
}

/** Parses and validates the topics of an answer, and normalises their content types. */
export function parseTopicAnswer(answer: string | undefined, request: TopicRequest): TopicAnswer {
  const otherwise = '导师回复未形成完整选题结构，原回复已保留；不会自动再调用 AI。'
  const parsed = answerAsJson(answer, /^```(?:json)?\s*/i, otherwise)
  // Must run before the cast below, which takes the shape for granted. Its results are matched to
  // the topics by index, and their targets replace the types that the model wrote.
  const checked = validateTopicResult(parsed, request)
  const { topics, ...rest } = parsed as TopicAnswer
  return { ...rest, topics: topics.map((topic, at) => ({ ...topic, suggestedTypes: checked[at]?.targets })) }
}

/**
 * For outcomes that are still open: the code tells callers to look up the same request instead of
 * ordering another one.
 */
const pending = (message: string, cause?: unknown) => new Failure(message, { code: 'TOPICS_PENDING', cause })

const topics: MentorQuestionKind = {
  prefix: 'ip-topics-native-v1:',
  newRecord: ({ id: key, fingerprint }, id) => ({ id, key, fingerprint, phase: 'submitted' }),
  // A success without text is stored as an empty answer, which storedAnswer still counts as
  // finished because it tests the type, not the length. A failure stores its phase alone; other
  // statuses change no field.
  outcomeFields: ({ status, answer }) =>
    status === 'succeeded' ? { phase: status, answer: answer ?? '' } : status === 'failed' ? { phase: status } : {},
  storedAnswer: ({ answer }) => (typeof answer === 'string' ? { status: 'succeeded', answer } : null),
  signedOutMessage: '请在已登录的Morvia客户端使用 AI 选题',
  accountChangedMessage: '登录账号已变化，原选题请求未重提',
  idTakenMessage: '请求ID已用于另一份选题简报',
  sendingFailed: cause => pending('桌面导师请求的接纳结果待核对，请查询原选题请求。', cause),
  // Compares wording, not a code: accountChangedMessage contains the phrase looked for here, so
  // the two have to be reworded together. Such an error passes through unchanged instead of
  // becoming a pending one.
  lookupFailed: cause =>
    messageOf(cause).includes('账号已变化') ? cause : pending('桌面连接暂时中断，请查询原选题请求。', cause),
  refused({ status, message }) {
    if (status === 'unknown') return pending('原请求结果待核对，请稍后查询，不要重复生成。')
    // A broken stream is recognised by its technical message and gets a readable sentence. Other
    // messages are shown as they are, and an empty one falls back to the general sentence.
    const isCut = /stream ended|message_stop|STREAM_CLOSED/i.test(message ?? '')
    const sentence = isCut
      ? '模型回复连接中断，本次选题未完成。原请求已保留，不会自动重试。'
      : message || '本次选题未完成，原请求已保留，不会自动重试。'
    return new Failure(sentence, { code: 'TOPICS_FAILED' })
  },
  timedOut: () => pending('桌面导师仍在生成，稍后可查询原请求。'),
}

/** Generates ten topics with the mentor. Concurrent calls for the same request share one answer. */
export function createNativeTopicGenerator(bridge: MentorBridge, options: MentorOptions) {
  // Lives as long as the generator; a new generator would not know of the calls in flight in this
  // one.
  const once = singleFlight()

  async function ask(request: TopicRequest): Promise<TopicAnswer> {
    // The prompt is built first, so one that is too long throws before the mentor is asked. The
    // fingerprint covers the whole request, so an id reused with another direction gives a
    // different one.
    const question = { id: request.requestId, text: nativeTopicPrompt(request), fingerprint: JSON.stringify(request) }
    const { answer } = await askMentorOnce(topics, question, bridge, options)
    return parseTopicAnswer(answer, request)
  }

  return {
    kind: 'native-mentor',
    generateTopics: (request: TopicRequest): Promise<TopicAnswer> => once(request.requestId, () => ask(request)),
  }
}

let generator: TopicGenerator | undefined

/** The window's only generator, which outlives its screen; null outside the desktop program. */
function topicGenerator(): TopicGenerator | null {
  const bridge = getDesktopBridge()
  if (!('mentorAgent' in bridge)) return null
  generator ??= createNativeTopicGenerator(bridge, { storage: companionRecords() })
  return generator
}

/** The mentor's part in planning topics. */
export type TopicMentor = {
  generator(): TopicGenerator | null
  /** Throws if the prompt would be too long, before the request is stored. */
  checkPrompt(request: TopicRequest): void
  /** Deletes the local record of an abandoned request. */
  forget(request: TopicRequest): void
}

export const topicMentor: TopicMentor = {
  generator: topicGenerator,
  checkPrompt: nativeTopicPrompt,
  forget({ requestId }) {
    const storage = companionRecords()
    // The colon keeps ids apart that end alike: for request "12", a key ending in ":12" matches
    // and one ending in ":312" does not.
    const isIts = (key: string) => key.startsWith(topics.prefix) && key.endsWith(`:${requestId}`)
    // Ignores failures: the next request deletes the remaining records.
    for (const key of storage.keys().filter(isIts)) storage.remove(key).catch(() => {})
  },
}
