import { mkdir, mkdtemp, open, readdir, rm, utimes } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'

export const id = (digit: string) => digit.repeat(32)
export const ownerId = id('a')
export const png = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3])
export const jpg = Buffer.from([0xff, 0xd8, 0xff, 4, 5, 6])

export const answer = (
  body: ConstructorParameters<typeof Response>[0],
  type = 'application/octet-stream',
  more: ResponseInit = {},
) => new Response(body, { ...more, headers: { 'content-type': type, ...more.headers } })

/** A response body in steps: a string is sent, a function is called and may break the connection. */
export function inSteps(...steps: (string | (() => void))[]) {
  const pull = (controller: ReadableStreamDefaultController) => {
    const step = steps.shift()
    if (step === undefined) return controller.close()
    if (typeof step === 'string') return controller.enqueue(Buffer.from(step))
    step()
    pull(controller)
  }
  return new ReadableStream({ pull }, { highWaterMark: 0 })
}
export const breakOff = () => {
  throw new Error('Connection lost')
}

/** An account with an empty cache folder, and a fake media server with the test's answers. */
export async function cacheFixture() {
  const root = await mkdtemp(join(tmpdir(), 'cache-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const folder = join(root, ownerId)
  const account = { generation: 1, user: { id: ownerId, phone_masked: '' }, reason: 'login' } as AccountSnapshot
  const requests: { url: string; range: string | null }[] = []
  const server = {
    answer: (_signal?: AbortSignal | null): Response | Promise<Response> => answer('', '', { status: 500 }),
  }
  return {
    folder,
    requests,
    server,
    signInAnew: () => void account.generation++,
    files: async () => (await readdir(folder).catch(() => [])).toSorted(),
    dependencies: {
      root,
      snapshot: () => ({ ...account }),
      localURL: (file: string) => `local:${basename(file)}`,
      allowedHosts: { hosts: new Set(['media.test', 'other.test']), developmentOrigin: null },
      fetchMedia: (async (url: string, init?: RequestInit) => {
        requests.push({ url, range: new Headers(init?.headers).get('range') })
        return server.answer(init?.signal)
      }) as typeof fetch,
    },
    /** Creates a file that was last changed some hours ago. A number as content is a size that takes no disk space. */
    async put(name: string, content: number | string, hoursAgo: number) {
      await mkdir(folder, { recursive: true })
      const file = await open(join(folder, name), 'w')
      if (typeof content === 'number') await file.truncate(content)
      else await file.writeFile(content)
      await file.close()
      const time = new Date(Date.now() - hoursAgo * 3_600_000)
      await utimes(join(folder, name), time, time)
    },
  }
}
