/*
 * Lets the scripted media role talk to the real media and poster services on a local cloud, and
 * checks its words, its tool calls and what is charged. converse sets up one account and returns
 * say, which asks media.next for a step, runs its calls through perform and hands the results back
 * until a step has no calls. Calls of a finished message move from done to before, which is how a
 * later message can refer to earlier work. A timer moves the cloud's clock meanwhile, so jobs
 * finish while say is polling.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import { createPollThrottle } from '#main/helper/host/plugins/multimodal/poll-throttle.ts'
import { mediaTools } from '#main/helper/host/plugins/multimodal/tools/media-tools.ts'
import { posterTool } from '#main/helper/host/plugins/multimodal/tools/poster-tool.ts'
import { workflowTool } from '#main/helper/host/plugins/multimodal/tools/workflow-tool.ts'
import { createMediaService } from '#main/helper/media/index.ts'
import { createPosterService } from '#main/posters/index.ts'
import { argumentReader } from '#platform/agent/loop/tools.ts'
import { cloudForEachTest, formOf, sampleBytes } from '#platform/cloud/fixture.ts'
import { media } from '#platform/cloud/model/roles/media/index.ts'
import type { ToolCall } from '#platform/cloud/model/talk.ts'
import { cloudAccount, downloadsIn } from '../support/cloud-account.ts'
import { samples } from '../support/program.ts'

/** The scripted model with the real services behind its tools, as the agent host joins them, without the host. */

const local = cloudForEachTest()
/**
 * Keyed by the full name that the model uses; say strips the prefix again, so tests compare short
 * names such as 'prepare'.
 */
const tools = new Map(
  [workflowTool, ...mediaTools, posterTool].map(({ operation, parameters }) => [
    `morvia_media_${operation}`,
    { operation, read: argumentReader({ name: operation, parameters }) },
  ]),
)

/**
 * The chosen text answers every question that the model asks the user. The default names both the
 * voice and the person's video, so nothing is left to ask for.
 */
async function converse({ chosen = '上传一段录音、上传人物视频' } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'role-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  await mkdir(join(folder, 'downloads'))
  const { client, snapshot, user, token } = cloudAccount(() => local.cloud)
  // Half a second of cloud time passes every 20 ms, about 25 times real speed, so a minute of work
  // takes some 2.4 seconds.
  const time = setInterval(() => local.pass(500), 20)
  onTestFinished(() => clearInterval(time))
  const downloads = downloadsIn(folder, { client, snapshot })
  const shared = { ...client, snapshot, downloads }
  const poster = createPosterService({
    ...shared,
    root: folder,
    readMedia: async () => new Uint8Array(),
    brandImage: async () => null,
    chooseFile: async () => null,
    exportFile: async () => ({ canceled: true }) as never,
  })
  // Kinds that aren't listed here get the photo.
  const files: Record<string, string> = { voice: 'voice.wav', avatar: 'talk.mp4' }
  const service = createMediaService({
    ...shared,
    chooseFile: async kind => join(samples, files[kind] ?? 'photo.jpg'),
    readBrandImage: async () => ({ mediaType: 'image/png', data: 'AAAA' }),
    poster: poster.execute,
  })
  const context = { owner: user.id, home: folder, workspace: folder, sessionId: 'talk' }

  const agent = { session: { snapshotEvents: () => [] } }
  // Replaced at the start of each message, so the limits on polling apply to one message at a
  // time.
  let look = createPollThrottle()

  async function perform(name: string, input: PlainRecord): Promise<Omit<ToolCall, 'name' | 'input'>> {
    const tool = tools.get(name)
    // The names offered beside the media tools have no service behind them. They get a fixed
    // answer, and ask_user gets the chosen one.
    if (!tool) return { result: name === 'ask_user' ? `用户回答：${chosen}` : '好了', failed: false }
    const signal = new AbortController().signal
    const { operation } = tool
    // The input goes through text and the tool's own reader, so a call that doesn't fit the tool's
    // parameters is noticed here too.
    const args = tool.read(JSON.stringify(input))
    // The turn is the number of messages so far, so all calls made for one message share it.
    const exec = { agent, turn: said.length, signal }
    // The throttle stands between model and service: it decides when a call goes through and which
    // arguments are passed on.
    const answer = await look({ operation, args, exec }, sent =>
      service.execute(operation, sent, { ...context, signal }),
    )
    const { error } = answer as { error?: { code: string; message: string } | string }
    // An error object means that the call itself failed. An error given as plain text stays in the
    // answer, and the call counts as done.
    if (typeof error === 'object' && error) return { result: `${error.code}: ${error.message}`, failed: true }
    return { result: JSON.stringify(answer), failed: false }
  }

  const before: ToolCall[] = []
  const said: string[] = []
  const system = '- morvia-video-creation：做视频时使用'
  const offered = [...tools.keys(), 'skill', 'ask_user', 'present']
  return {
    token,
    /** Sends a message and runs the model to its final answer. Its polls wait up to `longestMs` for news. */
    async say(words: string, { longestMs = 120_000 } = {}) {
      const done: ToolCall[] = []
      said.push(words)
      // Rendering a film takes long on a busy machine.
      look = createPollThrottle({ everyMs: 50, longestMs })
      // The limit turns a model that keeps calling tools into an error showing its last three
      // calls, instead of an endless test.
      for (let step = 0; step < 60; step++) {
        const talk = { system, tools: offered, words, said, done, before, serverTool: null }
        // Checked before every step, because the role must still recognise the talk as its own
        // once results have come in.
        expect(media.fits(talk), words).toBe(true)
        const { text = '', calls = [] } = media.next(talk, () => null)
        // The calls run one after another, and each result is recorded before the next call
        // starts.
        for (const { name, input } of calls) done.push({ name, input, ...(await perform(name, input)) })
        if (calls.length) continue
        // Moved only once the final answer is there, so during a message its own calls are found
        // in done alone.
        before.push(...done)
        return { text, called: done.map(({ name }) => name.replace('morvia_media_', '')) }
      }
      throw new Error(`No end: ${JSON.stringify(done.slice(-3))}`)
    },
  }
}

test.each<[wish: string, answer: RegExp, jobs: object]>([
  ['帮我生成一条探店视频', /^视频做好了/, { video_generate: 1 }],
  ['把这张照片里的衣服换成白色厨师服', /^!\[修改后的照片\]\(\S+\)/, { outfit: 1 }],
  ['做一条口播视频', /^口播视频做好了[^!]+!\[封面\]\(\S+\)/, { voice: 1, avatar: 1, effects: 1, cover: 1 }],
  ['找一篇爆款文案', /^照着这篇爆款改写好了：\n\n> \S+/, { rewrite: 1 }],
  ['做一张周末买一送一的海报', /^!\[海报\]\(\S+\)/, { poster: 1 }],
])(
  '%s: it comes, is paid once, and neither asking after it nor the same words again make another',
  async (wish, answer, jobs) => {
    const { say } = await converse()
    expect((await say(wish)).text).toMatch(answer)
    // The comparison is exact, so a charge of a kind that isn't listed fails as well.
    expect(local.cloud.counts.chargesByKind).toEqual(jobs)
    for (const words of [wish, '好了吗']) {
      const { text, called } = await say(words)
      expect(text).toMatch(answer)
      // Without a new plan there can be no new order, so the answer has to come from the work
      // already done.
      expect(called).not.toContain('prepare')
    }
    expect(local.cloud.counts.chargesByKind).toEqual(jobs)
  },
)

test('the logo is looked at, and what is slow is left alone with a true word', async () => {
  const { say, token } = await converse()
  expect((await say('用我们的标志')).text).toContain('还没有标志')
  // Sent to the cloud directly, as if the logo had been added elsewhere in the program while the
  // talk was open.
  const form = formOf({ kind: 'brand_image', name: '招牌', category: 'logo' }, { file: sampleBytes('cover.png') })
  await local.ask('POST', '/v1/assets', { token: token(), ...form })
  expect((await say('用我们的标志')).text).toContain('找到了“招牌”')

  // The job can't finish while it is held, and polls give up after 500 ms, so the model has to say
  // that the film is still being made.
  const held = local.order({ do: 'hold-jobs', kind: 'video_generate', stage: 'generating' })
  expect((await say('生成一条探店视频', { longestMs: 500 })).text).toContain('还在制作中')
  held.end()
  expect((await say('继续')).text).toMatch(/^视频做好了/)
  // The wait and the later message belong to one order, so there is one charge.
  expect(local.cloud.counts.chargesByKind).toEqual({ video_generate: 1 })
})

test('half of what is needed is asked for once more; another one is a new order, and a refusal is none', async () => {
  const { say } = await converse({ chosen: '上传人物视频' })
  // The answer names the person's video but no voice, so a second call of assets has to fetch what
  // is missing.
  expect((await say('做一条口播视频')).called.filter(name => name === 'assets')).toHaveLength(2)
  const once = { voice: 1, avatar: 1, effects: 1, cover: 1 }
  expect(local.cloud.counts.chargesByKind).toEqual(once)
  // The sentence contains the words for making a poster but declines it, so the charges must stay
  // as they were.
  expect((await say('算了，不做海报了')).text).toContain('先不做')
  expect(local.cloud.counts.chargesByKind).toEqual(once)
  expect((await say('做张海报')).text).toMatch(/^!\[海报\]/)
  expect((await say('不错，再来一张')).text).toMatch(/^!\[海报\]/)
  // Two posters: the one asked for and the one more. The parts of the earlier film are still
  // charged once.
  expect(local.cloud.counts.chargesByKind).toEqual({ ...once, poster: 2 })
})

test('who only asks about videos or posters has none made', () => {
  // No service is needed here: the role is asked directly with an empty history. That matters for
  // '继续', which continued a film in an earlier test but has nothing to continue here.
  const talk = { system: '', tools: [...tools.keys()], done: [], before: [], serverTool: null }
  for (const words of [
    '探店视频怎么拍',
    '帮我做个视频脚本',
    '拍视频要注意什么',
    '算了，不做海报了',
    '再做一份销售表格',
    '做视频号有用吗',
    '继续',
    '[文件：海报.csv，路径 a.csv] 看看',
  ])
    expect([words, media.fits({ ...talk, words, said: [words] })]).toEqual([words, false])
  const words = '刚才的海报好了吗'
  // Asking after a poster when none was ordered gets a plain answer instead of a new order.
  expect(media.next({ ...talk, words, said: [words] }, () => null).text).toContain('没有正在做的作品')
})
