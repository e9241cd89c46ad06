/*
 * Cuts the power at the moment a service sends its paying or creating request, then starts the
 * service again on what the disk kept, and checks that the request isn't sent a second time. Each
 * starter takes `send`, which counts and cuts, and returns a `Life` that is called once before the
 * cut and once after it. What a starter keeps outside the function that takes the folder stands
 * for the remote side or the user and outlives the cut. What it creates inside is new in each
 * life, which can know the past only from its folder.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { GrowthArticle } from '#common/articles/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type CloudRequest, cloudError } from '#common/cloud/exchange.ts'
import { createWechatPlatform } from '#main/articles/platform/index.ts'
import { createMediaService } from '#main/helper/media/index.ts'
import { createMobileLauncher } from '#main/phone/launcher/index.ts'
import { createPosterService } from '#main/posters/index.ts'
import { cloudForEachTest } from '#platform/cloud/fixture.ts'
import { forgetfulDisk } from '#platform/node/fixture-disk.ts'
import { cloudAccount } from './support/cloud-account.ts'
import { samples } from './support/program.ts'

/** The request that pays or creates something remote. Its answer is lost in the power cut. */
type Send = () => Promise<unknown>
/** A run of the program on a data folder. Returns the function that places the order. */
type Life = (root: string) => () => Promise<unknown>

const local = cloudForEachTest()
const user = { id: 'a'.repeat(32) }
const snapshot = () => ({ generation: 1, user })
const nothing = async () => null

/**
 * Only the order itself goes to `send`. Any other request is told that the job is running, so the
 * second life can learn that its poster exists.
 */
const posters =
  (send: Send): Life =>
  root => {
    const { execute } = createPosterService({
      root,
      snapshot,
      upload: nothing,
      brandImage: nothing,
      chooseFile: nothing,
      warn: () => {},
      request: async ({ method }: CloudRequest) =>
        method === 'POST' ? send() : { id: 'c'.repeat(32), status: 'running' },
      downloads: { save: async () => ({ path: '', alreadySaved: false }) },
      readMedia: async () => new Uint8Array(),
      exportFile: async () => ({ canceled: true }),
    })
    // Both lives use the same key, as a repeated click on the same order would.
    return () => execute({ action: 'generate', key: 'key-00000001', body: { plan_id: 'b'.repeat(32), index: 0 } })
  }

/**
 * The text is the same in both lives. Queries are answered with an error, so the second life can't
 * find out from the cloud what became of the first request and depends on its own notes.
 */
const articles = (send: Send): Life => {
  const src = 'data:image/jpeg;base64,AAAA'
  const blocks = [{ tag: 'p', children: [{ text: '早上好' }] }]
  const written = { articleId: 'a', title: '早上好', theme: 6, blocks, cover: { src } }
  return root => {
    // Sending the same revision again is harmless, as it has the same key; another one would create a second draft.
    const article = { ...written, revisionId: randomUUID() }
    const request = async (input: unknown) =>
      (input as CloudRequest).method === 'GET' ? cloudError(503, '云端连接中断') : send()
    const platform = createWechatPlatform({ root, snapshot, request, openExternal: async () => {} })
    const accountId = `wx${'a'.repeat(16)}:wx${'b'.repeat(16)}`
    // Owner and generation have to agree with `snapshot`, which names the signed-in user.
    return () => platform.sync({ ownerId: user.id, generation: 1 }, article as unknown as GrowthArticle, accountId)
  }
}

const phone = (send: Send): Life => {
  // The created session, kept outside the life. In the first life it is null until
  // `session/create` sets it; the second life finds it there and can recognise its task.
  let values: unknown = null
  const answers: Record<string, (request: object) => unknown> = {
    'session/list': () => ({ items: [] }),
    'session/projections': () => values && { values, asOfSeq: 0 },
    'session/page': () => ({ records: [], hasMore: false }),
    'workspace/initializeDefault': () => ({ workspace: { workspaceId: 'default' } }),
    'session/create': request => {
      values = request
      return request
    },
    'session/prompt': send,
    'morviaMobileConversations/read': () => ({ archivedSessionIds: [], pinnedSessionIds: [] }),
  }
  // A method that isn't in the table gives undefined.
  const rpc = async (method: string, args: unknown) => answers[method]?.((args as { request: object }).request)
  return root => {
    const launcher = createMobileLauncher({ root, rpc, current: () => true, manageConversations: true })
    return () => launcher.launch({ key: 'phone-0001', persona: 'helper', text: '写文案' })
  }
}

/** The helper's tools, with plans that the real cloud client has made. */
function helper(order: (call: (name: string, args: object) => Promise<PlainRecord>) => Promise<unknown>) {
  return (send: Send): Life => {
    // The account is shared by both lives, so the second one meets the same cloud with its plans.
    const { client, user, snapshot } = cloudAccount(() => local.cloud)
    /** The cloud takes a key once. */
    const taken = new Set<unknown>()
    return home => {
      // A new list for each life: the first choice gives `talk.mp4`, the second `shop.mp4`, and
      // further ones count as cancelled.
      const picked = ['talk.mp4', 'shop.mp4'].map(name => `${samples}/${name}`)
      const service = createMediaService({
        ...client,
        snapshot,
        poster: nothing,
        releaseAvatarPair: client.releaseAvatarPair,
        // Only requests that start work are caught. Preparing a plan passes through to the local
        // cloud, so its id is one that this cloud knows.
        request: async (input, expected) =>
          input.method === 'POST' && /jobs|text/.test(input.path) ? send() : client.request(input, expected),
        async upload({ idempotencyKey }) {
          // `taken` outlives the cut, so an upload repeated under its first key isn't counted. One
          // under a new key would reach `send` and fail the test.
          if (taken.has(idempotencyKey)) return { status: 'running' }
          taken.add(idempotencyKey)
          return send()
        },
        chooseFile: async () => picked.shift() ?? null,
        downloads: { save: async () => ({ path: '', alreadySaved: false }) },
        readBrandImage: async () => ({ mediaType: 'image/png', data: '' }),
      })
      const context = { owner: user.id, home, workspace: home, sessionId: 'talk', signal: new AbortController().signal }
      // Turns an answer with an error into an exception, so that a failed step ends the order
      // instead of passing a missing id to the next one.
      async function call(name: string, args: object) {
        const answer = await service.execute(name, args, context)
        if (isRecord(answer) && !answer.error) return answer
        throw new Error(JSON.stringify(answer))
      }
      return () => order(call)
    }
  }
}

const plans = (send: Send) => {
  // Kept across the lives: the plan is prepared once, and the second life generates from the same
  // id. A new plan would be a new order, and sending that would be right.
  let planned: PlainRecord | undefined
  return helper(async call => {
    const photo = await local.upload(local.signIn(), 'photo', 'photo.jpg')
    planned ??= await call('prepare', {
      tasks: [{ type: 'image_edit', reference_id: photo, prompt: '换成白色厨师服' }],
    })
    return call('generate', { plan_id: planned.plan_id })
  })(send)
}
/**
 * Like the plans, with a flow of one text step: the second life runs the same flow again instead
 * of preparing another.
 */
const flows = (send: Send) => {
  let planned: PlainRecord | undefined
  return helper(async call => {
    planned ??= await call('workflow', {
      action: 'prepare',
      steps: [{ id: 'text', type: 'text', input: { text: '写一段' } }],
    })
    return call('workflow', { action: 'run', flow_id: planned.flow_id })
  })(send)
}
/**
 * Needs nothing from the first life, as the upload has no plan before it.
 */
const recordings = helper(call => call('assets', { action: 'upload', kind: 'avatar_pair' }))

test.each<[string, (send: Send) => Life]>([
  ['a poster', posters],
  ['an article for its account', articles],
  ["the phone's task for the helper", phone],
  ["the helper's plan", plans],
  ["the helper's flow", flows],
  ["the helper's two recordings", recordings],
])('%s goes out once, even if the power is cut the moment it does', async (_, start) => {
  const disk = await forgetfulDisk()
  let sent = 0
  let left = ''
  const life = start(async () => {
    sent++
    // The power goes before the answer comes, so whatever the first life does on hearing of the
    // failure is too late for the folder it leaves. A further request would be counted but
    // couldn't replace that folder.
    left ||= await disk.cut()
    return cloudError(503, '云端连接中断')
  })
  // The first life may fail, as its request gets an error. The second one below isn't caught, so
  // it has to succeed.
  await life(disk.root)().catch(() => {})
  // Without this check, a service that sent nothing at all would pass.
  expect(sent).toBe(1)
  // The next run still knows the request: it only queries it, or sends it under its first key.
  await life(left)()
  expect(sent).toBe(1)
})
