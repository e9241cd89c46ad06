/*
 * Checks, through the topic generator and the account analysis, that a question is sent to the
 * mentor once and only looked up afterwards. A fake bridge notes the name of each operation, and
 * the storage in memory plays the part of the disk that outlasts a restart. In the expected lists,
 * 'create' and 'ask' make up one sending, and each 'request' is one poll. The last test needs no
 * bridge, as it looks at the text of the prompt alone.
 */
import { expect, test } from 'vitest'
import type { MentorReceipt } from '#common/agent/receipts.ts'
import { buildTopicRequest, TOPIC_CONTRACT, type TopicRequest } from '#common/companion/topics.ts'
import { codeOf, messageOf } from '#common/failure.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { requestMentorAnalysis } from './analysis.ts'
import { createNativeTopicGenerator, nativeTopicPrompt } from './topic-generator.ts'

const profile = { brand: '小满', audience: '上班族' }
/**
 * The direction is part of the request, so the same id with another direction makes a different
 * question.
 */
const requestOf = (requestId: string, direction = '') => buildTopicRequest({ profile, requestId, direction })
/**
 * The suggested types are untidy on purpose: the first test expects 'copy文案创作' to be read as
 * 'copy' and 'film' to be dropped.
 */
const answerTo = ({ requestId }: TopicRequest) =>
  JSON.stringify({
    contract: TOPIC_CONTRACT,
    requestId,
    topics: Array.from({ length: 10 }, (_, index) => ({
      id: `${index}`,
      title: `选题${index}`,
      angle: '角度',
      goal: '目标',
      rationale: '理由',
      evidence: [],
      suggestedTypes: ['copy文案创作', 'film'],
    })),
  })

/** A fake mentor that gives these receipts in turn and repeats the last one; an error is a lost connection. */
function mentor(...receipts: (MentorReceipt | Error)[]) {
  const account = { generation: 1, user: { id: 'a'.repeat(32), phone_masked: '' }, reason: 'login' as const }
  const calls: string[] = []
  const storage = memoryStorage()
  const after: Partial<Record<string, () => void>> = {}
  const bridge = {
    // A copy each time: raising account.generation later must not alter the session that the code
    // under test already holds, or the change would go unnoticed.
    getSession: async () => ({ ...account }),
    async mentorAgent(input: unknown) {
      const { operation } = input as { operation: string }
      calls.push(operation)
      // Runs after the call is noted and before it is answered, so an error thrown here looks like
      // a connection that broke during sending.
      after[operation]?.()
      if (operation !== 'request') return { id: 'c'.repeat(32) }
      const receipt = receipts.length > 1 ? receipts.shift() : receipts[0]
      if (receipt instanceof Error) throw receipt
      return receipt
    },
  }
  // Three polls without any delay: a mentor that stays pending times out at once.
  const options = { storage, polls: 3, wait: async () => {} }
  /** Asks with a new generator, as after a restart of the program. */
  const ask = (request: TopicRequest) => createNativeTopicGenerator(bridge, options).generateTopics(request)
  return { account, calls, storage, after, bridge, options, ask }
}

const request = requestOf('r1')
const done: MentorReceipt = { status: 'succeeded', answer: `\`\`\`JSON\n${answerTo(request)}\n\`\`\`` }

test('one question is asked once, however often its topics are wanted', async () => {
  const { calls, bridge, options, ask } = mentor({ status: 'pending' }, done)
  const { generateTopics } = createNativeTopicGenerator(bridge, options)
  const [first, second] = await Promise.all([generateTopics(request), generateTopics(request)])
  // The same object, not just an equal one: two simultaneous calls share one run.
  expect(first).toBe(second)
  expect(first.topics[9]).toMatchObject({ title: '选题9', suggestedTypes: ['copy'] })
  // Two polls, as the first receipt is still pending and the second is done.
  expect(calls).toEqual(['create', 'ask', 'request', 'request'])
  await ask(request)
  // The new generator has nothing in memory and answers from the stored record, so the count stays
  // at 4.
  expect(calls).toHaveLength(4)
  await expect(ask(requestOf('r1', '别的方向'))).rejects.toThrow('请求ID已用于另一份选题简报')
})

const cut = '模型回复连接中断，本次选题未完成。原请求已保留，不会自动重试。'
const untold = '本次选题未完成，原请求已保留，不会自动重试。'
// Each row holds the receipt, the failure code and the sentence for the user. An answer that can't
// be read as topics has no code.
test.each<[MentorReceipt | Error, string | undefined, string]>([
  [{ status: 'pending' }, 'TOPICS_PENDING', '桌面导师仍在生成，稍后可查询原请求。'],
  [{ status: 'unknown' }, 'TOPICS_PENDING', '原请求结果待核对，请稍后查询，不要重复生成。'],
  [new Error('EPIPE'), 'TOPICS_PENDING', '桌面连接暂时中断，请查询原选题请求。'],
  [{ status: 'failed', message: 'Stream ended early' }, 'TOPICS_FAILED', cut],
  [{ status: 'failed' }, 'TOPICS_FAILED', untold],
  [{ status: 'succeeded', answer: '好的' }, undefined, '导师回复未形成完整选题结构，原回复已保留；不会自动再调用 AI。'],
])('%o ends as %s, and is never asked again', async (receipt, code, sentence) => {
  const { calls, ask } = mentor(receipt)
  // The second press finds the record of the first and must end in the same error without another
  // 'ask'.
  for (let press = 1; press <= 2; press++) {
    const error = await ask(request).catch(cause => cause)
    expect([codeOf(error), messageOf(error)]).toEqual([code, sentence])
  }
  expect(calls.filter(call => call === 'ask')).toHaveLength(1)
})

test('a question whose sending broke off is looked up from then on', async () => {
  const { calls, after, ask } = mentor(done)
  after.ask = () => {
    throw new Error('EPIPE')
  }
  await expect(ask(request)).rejects.toThrow('桌面导师请求的接纳结果待核对，请查询原选题请求。')
  expect((await ask(request)).topics).toHaveLength(10)
  // The record was stored before the sending broke off, so the second press goes straight to the
  // lookup.
  expect(calls).toEqual(['create', 'ask', 'request'])
})

test('nothing is asked without a record of it, or looked up for another account', async () => {
  const { account, calls, storage, after, ask } = mentor(done)
  storage.full = true
  await expect(ask(request)).rejects.toThrow('请求没有发出')
  expect(calls).toEqual(['create'])
  storage.full = false
  // The account changes while the question is on its way. The second 'create' below shows that the
  // full storage had left no record, and the missing 'request' that nothing is looked up for the
  // new session.
  after.ask = () => void account.generation++
  await expect(ask(request)).rejects.toThrow('登录账号已变化，原选题请求未重提')
  expect(calls).toEqual(['create', 'create', 'ask'])
})

test('a new request takes the place of the user’s earlier ones, and of nobody else’s', async () => {
  const { storage, ask } = mentor(done)
  // One key has the same prefix but another owner, the other a different prefix. Both must
  // survive.
  const others = [`ip-topics-native-v1:${'b'.repeat(32)}:r0`, 'ip-companion-request:x']
  for (const key of others) await storage.set(key, '{}')
  await ask(request)
  // The fake still gives the answer made for r1, so the outcome is ignored. The keys are what
  // counts, and they change before the question is sent.
  await ask(requestOf('r2')).catch(() => {})
  expect(storage.keys()).toEqual([...others, `ip-topics-native-v1:${'a'.repeat(32)}:r2`])
})

test('an analysis keeps its whole receipt, and its id to itself', async () => {
  const receipt: MentorReceipt = { status: 'succeeded', answer: '{}', knowledge: [{ title: '标题', content: '内容' }] }
  const unclear: MentorReceipt = { status: 'unknown', message: '任务曾被中断' }
  const { calls, bridge, options } = mentor({ status: 'failed', message: '额度不足' }, unclear, receipt)
  const analysis = { id: 'a1', prompt: '看看', snapshotId: 's1' }
  for (const [message, code] of [['额度不足', 'ANALYSIS_FAILED'], ['任务曾被中断']])
    await expect(requestMentorAnalysis(bridge, analysis, options)).rejects.toMatchObject({ message, code })
  for (let press = 1; press <= 2; press++)
    expect(await requestMentorAnalysis(bridge, analysis, options)).toEqual(receipt)
  // Only a success is stored with its reply. The failed and the unknown receipt are therefore each
  // followed by a new lookup, the third call succeeds, and the fourth reads the record: three
  // requests for four calls.
  expect(calls).toEqual(['create', 'ask', 'request', 'request', 'request'])
  await expect(requestMentorAnalysis(bridge, { ...analysis, prompt: '再看' }, options)).rejects.toThrow(
    '请求身份不匹配',
  )
})

test('the question carries a little of everything, and is refused when it is too long', () => {
  // Each text has 1,000 characters. Of the five references, three excerpts of 150 characters may
  // remain.
  const references = Array.from({ length: 5 }, (_, index) => ({
    id: `v${index}`,
    title: '爆款',
    text: '原文'.repeat(500),
    source: 'library',
  }))
  // Eight insights are cut to six with their titles alone, and the works are reduced to their
  // number, 2.
  const diagnosis = { id: 'd', works: [1, 2], insights: Array(8).fill({ title: '洞察', evidence: '略' }) }
  const prompt = nativeTopicPrompt(buildTopicRequest({ profile, requestId: 'r1', references, diagnosis }))
  const brief = JSON.parse(prompt.split('\n')[1] ?? '')
  expect(brief.referenceExcerpts.map(({ text }: { text: string }) => text.length)).toEqual([150, 150, 150])
  expect(brief.diagnosis).toMatchObject({ sample: 2, insights: Array(6).fill({ title: '洞察' }) })
  expect(() => nativeTopicPrompt(requestOf('r1', '长'.repeat(16_000)))).toThrow('本轮参考与方向过长')
})
