/*
 * Checks how refusals and lost connections become sentences for the user. Two groups of tests call
 * refusedBy directly and one calls unreachable; the last goes through callModel with a replaced
 * global fetch, so it also covers the way from a response body to the draft or to a failure. The
 * expectations match fragments of the Chinese sentences in failures.ts, so rewording one there can
 * fail a test here.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { messageOf } from '#common/failure.ts'
import { eventsOf } from '../testing/model.ts'
import { callModel } from './client.ts'
import { refusedBy, unreachable } from './failures.ts'

/** Real error messages of different services. */
test.each([
  [400, 'invalid_request_error', 'prompt is too long: 208310 tokens > 200000 maximum', /新建对话，或少附/],
  [
    400,
    'invalid_request_error',
    "This model's maximum context length is 131072 tokens. However, you requested",
    /新建对话，或少附/,
  ],
  [
    400,
    'invalid_request_error',
    'input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000',
    /新建对话，或少附/,
  ],
  [413, undefined, undefined, /新建对话，或少附/],
  [400, 'invalid_request_error', 'Your credit balance is too low to access the API.', /充值/],
  [429, 'insufficient_quota', 'You exceeded your current quota, please check your plan and billing details.', /充值/],
  [402, 'unknown_error', 'Insufficient Balance', /充值/],
  [401, 'authentication_error', 'invalid x-api-key', /API key，请在设置的“模型”里重新填写/],
  [400, 'invalid_request_error', 'Incorrect API key provided: sk-1', /API key，请在设置的“模型”里重新填写/],
  [404, 'not_found_error', 'model: some-model-5', /检查模型名称/],
  [400, 'invalid_request_error', 'The model `some-model` does not exist', /检查模型名称/],
  [429, 'rate_limit_error', 'Number of request tokens has exceeded your per-minute rate limit', /稍等片刻/],
  [529, 'overloaded_error', 'Overloaded', /过几分钟/],
  [undefined, 'overloaded_error', 'Overloaded', /过几分钟/],
  [500, 'api_error', 'Internal server error', /过几分钟/],
  [400, 'invalid_request_error', 'max_tokens: 16384 > 8192, which is the maximum allowed', /换一个模型/],
  [400, 'invalid_request_error', '内容含有敏感词', /^内容含有敏感词$/],
])('%s %s, %s: the user reads what to do', (status, type, message, sentence) => {
  // Words count before the status: the 429 with insufficient_quota gets the sentence about the
  // balance, not the one about the rate limit. The order of the causes matters too: "input length
  // and `max_tokens` exceed context limit" also contains max_tokens, but the cause for long
  // conversations comes first.
  expect(refusedBy({ platform: false }, { status, type, message }).message).toMatch(sentence)
})

test('with the program’s own quota nobody is told of a key', () => {
  // Without type and message no words can match, so the status alone picks the cause; 500 belongs
  // to no cause and gets the general sentence.
  for (const status of [400, 401, 402, 403, 404, 413, 429, 500, 529])
    expect(refusedBy({ platform: true }, { status }).message).not.toMatch(/API key|设置/)
})

test('only a request that no connection was there for is said not to have been sent', () => {
  // One code with two syscalls: after a failed read the connection had been open, so the request
  // may have arrived.
  const lost = (syscall: string) =>
    unreachable(
      { platform: false },
      new TypeError('fetch failed', { cause: Object.assign(new Error(), { code: 'EHOSTUNREACH', syscall }) }),
    )
  expect(lost('connect')?.message).toContain('这次没有发出')
  expect(lost('read')).toBeUndefined()
})

test.each([
  ['a site’s page', '<p>Welcome</p>', /检查模型名称和接口地址/],
  [
    'an answer that is called a page',
    Object.values(eventsOf({ text: '好' }))
      .flat()
      .join(''),
    /^好$/,
  ],
])('%s is told from the other', async (_, body, sentence) => {
  // Both bodies are labelled text/html, so only their content can tell them apart. Each call gets
  // a new Response because a body can be read only once.
  const answered = async () => new Response(body, { headers: { 'Content-Type': 'text/html' } })
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(answered)
  onTestFinished(() => fetched.mockRestore())
  const connection = { baseURL: 'https://model.example', apiKey: 'key', maxTokens: 1, platform: false }
  const { draft, answer } = callModel({ connection, body: {}, signal: new AbortController().signal, chunk() {} })
  const said = () => draft.text().map(block => (block.type === 'text' ? block.text : ''))
  // Success and rejection both end as one string: the draft's text or the failure's message.
  expect(await answer.then(() => said().join(''), messageOf)).toMatch(sentence)
})
