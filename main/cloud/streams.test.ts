import { expect, test } from 'vitest'
import { id, json, otherId, setUp } from './fixture.ts'

const sound = (type: string, body: string | ReadableStream = 'sound') =>
  new Response(body, { headers: { 'content-type': type } })
const onMedia = (path: string) => `https://media.morvia.example${path}`
const local = 'http://127.0.0.1:8080'

test.each([
  [`https://api.morvia.example/media/${id}?until=1`, true],
  [onMedia(`/assets/${id}.mp3`), true],
  [onMedia(`/artifacts/voice-candidates/${id}.wav`), true],
  [onMedia(`/media/${id}`), false],
  [onMedia(`/artifacts/${id}.mp3`), false],
  [onMedia(`/assets/${id}.mp4`), false],
  [onMedia(`/assets/${id}#part`), false],
  [`https://api.morvia.example:8443/media/${id}`, false],
  [`http://api.morvia.example/media/${id}`, false],
  [`${local}/media/${id}`, false],
  [`${local}/media/${id}`, true, local],
  [`${local}/assets/${id}`, false, local],
  [`http://127.0.0.1:9090/media/${id}`, false, local],
])('sound from %s: %s', async (url, allowed, origin?: string) => {
  const environment: Record<string, string> = origin ? { DOVREL_API_ORIGIN: origin, DOVREL_DEVELOPMENT: '1' } : {}
  const { client, sent } = setUp([sound('Audio/MPEG; rate=1')], environment)
  const reading = client.readAudio({ url })
  if (!allowed) return expect(reading).rejects.toThrow('音频地址无效')
  const { bytes, mime } = await reading
  expect([Buffer.from(bytes.buffer).toString(), mime]).toEqual(['sound', 'audio/mpeg'])
  expect(sent[0]?.token).toBeNull()
})

test('a sound must be one, and belong to who asked', async () => {
  const url = onMedia(`/assets/${id}`)
  await expect(setUp([sound('text/html')]).client.readAudio({ url })).rejects.toThrow('音频格式无效或文件过大')
  await expect(setUp([sound('audio/wav', '')]).client.readAudio({ url })).rejects.toThrow('音频读取失败')
  const cloud = setUp([
    sound(
      'application/octet-stream',
      new ReadableStream({
        pull(controller) {
          controller.enqueue(new Uint8Array(1))
          cloud.signIn(id)
        },
      }),
    ),
  ])
  await expect(cloud.client.readAudio({ url })).rejects.toThrow('登录账号已变化')
})

const ask = ({ client }: ReturnType<typeof setUp>, owner = id) =>
  client.assistantStream('{}', 'key-12345', owner, new AbortController().signal)

test('a model stream is sent again after one 401 and belongs to its session to the end', async () => {
  const cloud = setUp([json({}, 401), new Response('event')])
  const answer = await ask(cloud)
  expect(cloud.sent.map(({ call, token, headers }) => [call, token, headers.get('idempotency-key')])).toEqual([
    ['POST /v1/assistant/messages', 'Bearer token-1', 'key-12345'],
    ['POST /v1/assistant/messages', 'Bearer token-2', 'key-12345'],
  ])
  if (!('body' in answer)) throw new Error('No stream')
  expect(await new Response(answer.body).text()).toBe('event')
  answer.verify()
  cloud.client.configureAuth({ ...cloud.account })
  expect(answer.verify).toThrow('账号已变化')
  cloud.signIn(id)
  expect(answer.verify).toThrow('登录账号已变化')
})

test('a second 401 is an answer like any other and ends no session', async () => {
  const cloud = setUp([json({}, 401), json({ detail: '额度已用完' }, 401)])
  expect(await ask(cloud)).toEqual({ status: 401, error: { status: 401, message: '额度已用完' } })
  expect(cloud.account.snapshot().user?.id).toBe(id)
})

test('a model answer for somebody else is let go unread', async () => {
  await expect(ask(setUp(), otherId)).rejects.toThrow('账号已变化')
  let cancelled = false
  const body = new ReadableStream({
    cancel() {
      cancelled = true
    },
  })
  const cloud = setUp([
    () => {
      cloud.signIn(id)
      return new Response(body)
    },
  ])
  await expect(ask(cloud)).rejects.toThrow('登录账号已变化')
  expect(cancelled).toBe(true)
})
