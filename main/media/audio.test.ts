/*
 * Checks which addresses the audio reader accepts, what it takes for a sound and that it stops
 * when the account changes. `read` builds a reader from the settings, account and fetcher of one
 * fake cloud, whose queued responses stand for the media host.
 */
import { expect, test } from 'vitest'
import { id, setUp } from '../cloud/fixture.ts'
import { createAudioReader } from './audio.ts'

const sound = (type: string, body: string | ReadableStream = 'sound') =>
  new Response(body, { headers: { 'content-type': type } })
const onMedia = (path: string) => `https://media.morvia.example${path}`
const local = 'http://127.0.0.1:8080'
const read = ({ client, account, fetcher }: ReturnType<typeof setUp>, url: string) =>
  createAudioReader({ settings: client.settings, snapshot: account.snapshot, fetcher })({ url })

// Host, port, scheme, folder and extension all count. The local origin is refused until the third
// column configures it, and then just for its own port and `/media/`.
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
  const cloud = setUp([sound('Audio/MPEG; rate=1')], environment)
  const reading = read(cloud, url)
  if (!allowed) return expect(reading).rejects.toThrow('音频地址无效')
  const { bytes, mime } = await reading
  // Reads the whole underlying buffer, not the view, so foreign bytes from a shared pool would
  // show up next to `sound`.
  expect([Buffer.from(bytes.buffer).toString(), mime]).toEqual(['sound', 'audio/mpeg'])
  expect(cloud.sent[0]?.token).toBeNull()
})

test('a sound must be one, and belong to who asked', async () => {
  const url = onMedia(`/assets/${id}`)
  await expect(read(setUp([sound('text/html')]), url)).rejects.toThrow('音频格式无效或文件过大')
  await expect(read(setUp([sound('audio/wav', '')]), url)).rejects.toThrow('音频读取失败')
  const cloud = setUp([
    sound(
      'application/octet-stream',
      new ReadableStream({
        // The stream has no end of its own: the account check has to stop it after the sign-in.
        pull(controller) {
          controller.enqueue(new Uint8Array(1))
          cloud.signIn(id)
        },
      }),
    ),
  ])
  await expect(read(cloud, url)).rejects.toThrow('登录账号已变化')
})
