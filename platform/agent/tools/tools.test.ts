/*
 * Runs the built-in tools in a real host whose model follows a script, and checks the results told
 * to the model as well as the files left on disk. `begin` opens a conversation, `use` scripts a
 * turn of tool calls and returns their results as strings, and `reply` answers a question that
 * comes up in between. One host and one workspace serve the whole run. Files that a test leaves
 * behind are therefore there for the later ones, and a new test needs file names of its own, or
 * numbered copies turn up.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { InteractionAnswer, LogEvent } from '#common/agent/events.ts'
import { sampleBytes } from '#platform/cloud/fixture.ts'
import { FileSystemSkillProvider } from '../index.ts'
import { startToolHost, type ToolHost } from '../testing/tool-host.ts'
import { readWorkbook } from './files/documents.ts'

/** The built-in tools in real turns, called by the scripted model. */

let model: ToolHost['model']
/**
 * Assigned again when a test restarts the host, so helpers must read this variable at the time of
 * the call and not keep its value.
 */
let host: ToolHost['host']
let workspace: string
let restart: ToolHost['restart']
let stop: ToolHost['stop']

/**
 * The script picks its arguments by position: after the program, the script and `--daily` comes
 * 12, and after `--days` comes 5. It prints 12 * 5 = 60, the figure that the test of the skill
 * looks for.
 */
const stockSkill = {
  'pack/stock/SKILL.md':
    '---\nname: stock\ndescription: 计算备货\n---\n运行：\n\n```\nnode scripts/count.mjs --daily 12 --days 5\n```',
  'pack/stock/scripts/count.mjs':
    'const [, , , daily, , days] = process.argv; console.log("该备：" + daily * days + " 份")',
}

beforeAll(async () => {
  ;({ model, host, workspace, restart, stop } = await startToolHost(stockSkill))
})
afterAll(() => stop())

/**
 * Counts on through the whole run, as the host is shared and two conversations must not get the
 * same id.
 */
let sessions = 0
async function begin() {
  const id = `talk-${++sessions}`
  await host.create(id)
  return id
}

/**
 * Turns the results in the log into strings that are easy to compare. A failed call gets “! ” in
 * front, and a part that isn't text, such as a picture, is stood for by its path.
 */
const results = (events: readonly LogEvent[]) =>
  events.flatMap(event => {
    if (event.type !== 'tool/result') return []
    const { isError, content } = event.data.message
    const text = content.map(part => (part.type === 'text' ? part.text : part.path)).join('\n')
    return [isError ? `! ${text}` : text]
  })
/**
 * Gives the text of the latest assistant message, with blocks of other types left out. The type is
 * compared once more to narrow it, and a log without such a message yields an empty string.
 */
const lastWords = (events: readonly LogEvent[]) => {
  const last = events.findLast(event => event.type === 'assistant/message')
  return last?.type === 'assistant/message'
    ? last.data.message.content.map(block => (block.type === 'text' ? block.text : '')).join('')
    : ''
}

type Call = [name: string, input: object]

/** Has the model make these tool calls one after the other, and returns their results. Those of a list are one answer. */
async function use(id: string, calls: (Call | Call[])[], answer?: InteractionAnswer) {
  // A single call starts with its name, a list of calls starts with another call, so the type of
  // the first element tells them apart.
  const isOne = (call: Call | Call[]): call is Call => typeof call[0] === 'string'
  const answers = calls.map(call => (isOne(call) ? [call] : call))
  // Each entry becomes one answer of the model, so calls in separate entries are made with the
  // earlier results known. The closing text has no calls and ends the turn.
  model.say(...answers.map(each => ({ calls: each.map(([name, input]) => ({ name, input: { ...input } })) })), {
    text: '好了',
  })
  // The log keeps the results of earlier turns. They are counted once the conversation is at rest,
  // and cut off at the end, so that the caller gets just those of this turn.
  const before = results(await host.settled(id)).length
  await host.say(id, '开始')
  // The question comes up in the middle of the turn and has to be answered before the wait for its
  // end. One answer is given per turn, so a script may raise only one question.
  if (answer) await reply(id, answer)
  return results(await host.settled(id)).slice(before)
}

/**
 * Waits for an open question of the conversation, answers it and returns it, so that a test can
 * check what was asked. It fails if no question comes up, which also makes it proof that one was
 * asked.
 */
async function reply(id: string, answer: InteractionAnswer) {
  const asked = () =>
    host.ctx
      .use('sessions')
      .list()
      .find(session => session.id === id)
      ?.snapshotEvents()
      .findLast(event => event.type === 'interaction/asked' || event.type === 'interaction/answered')
  const question = await vi.waitFor(
    () => {
      // The latest event of the two types decides: if it is an answer, the question before it is
      // settled and the wait goes on. Throwing makes `waitFor` try again.
      const event = asked()
      if (event?.type !== 'interaction/asked') throw new Error('Nothing was asked')
      return event.data
    },
    { interval: 10 },
  )
  await host.call('session/answer', { sessionId: id, id: question.id, answer })
  return question
}

test('an added sales sheet becomes true totals and a workbook that is handed over', async () => {
  const id = await begin()
  const data = sampleBytes('cake-sales.xlsx').toString('base64')
  const file = await host.call('session/attach', { sessionId: id, name: '九月.xlsx', mediaType: '', data })
  // The prompt is sent by a direct call because its content holds the attached file beside the
  // text.
  const content = [{ type: 'text' as const, text: '看看这张表' }, file]
  const prompt = { sessionId: id, requestId: 'r1', mode: 'queue' as const, content, clientTimeZone: 'Asia/Shanghai' }
  await host.call('session/prompt', prompt)
  const events = await host.settled(id)

  const [sheet] = await readWorkbook(sampleBytes('cake-sales.xlsx'))
  // The expected total is worked out from the sheet itself: the header row is left out and the
  // fifth column is added up. The summary must reach the same sum in its third column.
  const total = (sheet?.rows.slice(1) ?? []).reduce((sum, row) => sum + Number(row[4]), 0)
  expect(lastWords(events)).toContain(`合计 **${total.toLocaleString('zh-CN')} 元**`)
  const [byProduct] = await readWorkbook(readFileSync(join(workspace, '九月-汇总.xlsx')))
  expect(byProduct?.rows.slice(1).reduce((sum, row) => sum + Number(row[2]), 0)).toBe(total)
  const card = events.find(event => event.type === 'file/granted')
  expect(card?.data).toMatchObject({ name: '九月-汇总.xlsx', presented: true })
})

test('a file that is sent again after a lost answer is stored once', async () => {
  const sessionId = await begin()
  // The name holds a character that reverses the direction of writing. The pattern below matches
  // names without it, so the test also shows that it is dropped on the way to the disk.
  const attach = (requestId: string) =>
    host.call('session/attach', { sessionId, requestId, name: '门头\u202e.txt', mediaType: '', data: 'AAAA' })
  // The same request id is used twice at once, then a third time after both are done; all three
  // must give the same file. A new id with the same name and bytes must give another one, which
  // makes two files: “门头.txt” and “门头 (1).txt”.
  const [first, again] = await Promise.all([attach('one'), attach('one')])
  expect([again, await attach('one')]).toEqual([first, first])
  expect(await attach('two')).not.toEqual(first)
  const stored = readdirSync(join(workspace, 'attachments')).filter(name => /^门头( \(1\))?\.txt$/.test(name))
  expect(stored).toHaveLength(2)
})

test('a campaign asks one question, and the plan holds the answer, beside that of another conversation', async () => {
  const [first, second] = [await begin(), await begin()]
  // The order of the rows matters. The first conversation takes the plain name, the second finds
  // it taken and gets “(1)”, and its next turn writes to that same file instead of starting a
  // “(2)”.
  for (const [id, goal, name] of [
    [first, '卖掉库存', '活动方案.md'],
    [second, '请回老客', '活动方案 (1).md'],
    [second, '带来新客', '活动方案 (1).md'],
  ] as const) {
    await host.say(id, '帮我做个活动')
    const asked = await reply(id, { kind: 'question', choices: [goal] })
    expect(asked.kind === 'question' && asked.choices.length).toBe(3)
    const events = await host.settled(id)
    expect(events.findLast(({ type }) => type === 'file/granted')?.data).toMatchObject({ name, presented: true })
    expect(readFileSync(join(workspace, name), 'utf8')).toContain(goal)
  }
})

test('a skill’s own script runs unasked under “auto”, and its figures are told', async () => {
  const id = await begin()
  await host.call('session/permission', { sessionId: id, preset: 'auto' })
  await host.say(id, '备货怎么算')
  expect(lastWords(await host.settled(id))).toContain('该备：60 份')
  // Under the default preset the same script needs permission.
  const other = await begin()
  // This conversation never got the “auto” preset, so the script has to wait for `reply`, which
  // refuses it here.
  await host.say(other, '备货怎么算')
  expect(await reply(other, { kind: 'approval', allow: false })).toMatchObject({
    purpose: expect.stringContaining('备'),
  })
  expect(lastWords(await host.settled(other))).toContain('你没有允许')
})

test('what a skill saves where it is told to is a skill, also from a folder of the user’s own, and when it is written anew', async () => {
  const path = join(host.home, 'pack')
  const { workspaceId } = await host.call('workspace/add', { path })
  await host.call('session/create', { sessionId: 'elsewhere', workspaceId, agentPreset: 'standard' })
  expect(await host.call('session/folder', { sessionId: 'elsewhere' })).toEqual({ path })
  const [text = ''] = await use('elsewhere', [['skill', { name: 'stock' }]])
  // The folder is taken from what the skill tool tells the model, so the test writes where a model
  // would be led to. The match ends with the line.
  const [, folder = ''] = /用户自己的技能放在：(.+)/.exec(text) ?? []
  // The first round writes from a conversation in a folder of its own, the second from a new one
  // in the default workspace. Both aim at the same file, and each needs an approval.
  for (const [id, step] of [
    ['elsewhere', '先看库存'],
    [await begin(), '先问店长'],
  ] as const) {
    const content = `---\nname: order\ndescription: 订货\n---\n${step}`
    const write: Call = ['write', { path: join(folder, 'order/SKILL.md'), content }]
    await use(id, [write], { kind: 'approval', allow: true })
    // The second conversation has not read the file, yet its text must land in this very place.
    // Ordinary files behave differently: there a numbered copy would be made.
    expect(readFileSync(join(folder, 'order/SKILL.md'), 'utf8')).toBe(content)
  }
  // A provider created afterwards has to find the skill on disk. One entry after two writes means
  // that the second took the place of the first.
  const provider = new FileSystemSkillProvider(host.ctx, { changed() {} }, { providerName: 'own' })
  expect((await provider.list()).map(({ id }) => id)).toEqual(['order'])
})

test('a conversation whose folder is gone says so, and makes no new one in its place', async () => {
  const path = join(host.home, 'stick')
  mkdirSync(path)
  const { workspaceId } = await host.call('workspace/add', { path })
  await host.call('session/create', { sessionId: 'stick', workspaceId, agentPreset: 'standard' })
  // With full access no approval is asked for, so the refusals below can only come from the lost
  // folder.
  await host.call('session/permission', { sessionId: 'stick', preset: 'full-access' })
  // The folder goes after the conversation was created in it, as when a memory stick is pulled
  // out.
  rmdirSync(path)
  const told = await use('stick', [
    ['read', { path: '价格.csv' }],
    ['glob', { pattern: '*' }],
    ['write', { path: '价格.csv', content: '桃,3' }],
    ['bash', { command: 'ls', purpose: '看看文件' }],
  ])
  const gone = expect.stringMatching(/^! 这段对话的文件夹打不开了/)
  expect(told).toEqual([gone, gone, gone, gone])
  const file = { sessionId: 'stick', name: '价格.csv', mediaType: '', data: Buffer.from('桃').toString('base64') }
  await expect(host.call('session/attach', file)).rejects.toThrow('这段对话的文件夹打不开了')
  // Writing a file or saving an attachment could easily create its parent folders; that would
  // bring the folder back, empty, under the old name.
  expect(existsSync(path)).toBe(false)
})

test('a refused command runs nothing; an allowed one runs; each is asked for anew', async () => {
  const id = await begin()
  // The command leaves two traces, its output and a file, so a refusal can be checked on disk and
  // not just by the message.
  const command = { command: 'printf 一; touch ran.txt', purpose: '写一个小文件' }
  expect(await use(id, [['bash', command]], { kind: 'approval', allow: false })).toEqual([
    expect.stringMatching(/^! 用户没有同意/),
  ])
  expect(existsSync(join(workspace, 'ran.txt'))).toBe(false)
  // The very same command must raise a new question: without one, `reply` would find nothing open
  // and fail.
  expect(await use(id, [['bash', command]], { kind: 'approval', allow: true })).toEqual(['一'])
  expect(existsSync(join(workspace, 'ran.txt'))).toBe(true)
})

test('a cancel and a time limit end a command with all that it has started', async () => {
  const id = await begin()
  await host.call('session/permission', { sessionId: id, preset: 'full-access' })
  // The shell ignores TERM, and its child inherits that, so a polite signal ends neither. The
  // child writes the time to a file about every 50 ms while the shell waits, which shows from
  // outside whether it still lives.
  const endless = 'trap "" TERM; (while :; do date +%s%N > beat.txt; sleep 0.05; done) & wait'
  // Reads the beat twice, 200 ms apart. A living loop would have written about four times in
  // between, so equal contents mean that it has stopped.
  const stands = async () => {
    const beat = readFileSync(join(workspace, 'beat.txt'), 'utf8')
    await new Promise(resolve => setTimeout(resolve, 200))
    return beat === readFileSync(join(workspace, 'beat.txt'), 'utf8')
  }
  const purpose = '一直运行'
  const [late] = await use(id, [['bash', { command: endless, purpose, timeout_seconds: 1 }]])
  expect(late).toMatch(/^! （超过 1 秒没有结束，已停止/)
  expect(await stands()).toBe(true)

  // `use` would wait for the end of the turn, which doesn't come by itself here, so the turn is
  // started by hand.
  model.say({ calls: [{ name: 'bash', input: { command: endless, purpose } }] })
  await host.say(id, '开始')
  // The file of the first command is still there. Waiting until it changes again makes sure that
  // the cancel meets a running command.
  await vi.waitFor(async () => expect(await stands()).toBe(false))
  await host.call('session/cancel', { sessionId: id })
  await host.settled(id)
  await vi.waitFor(async () => expect(await stands()).toBe(true))
})

test('a command goes on in the background until it is stopped', async () => {
  const id = await begin()
  await host.call('session/permission', { sessionId: id, preset: 'full-access' })
  // No approval is needed, and the sleep far outlasts the turn, so the job is still running when
  // it is listed and then stopped. The id `job-1` relies on no other test starting a background
  // job.
  const told = await use(id, [
    ['bash', { command: 'echo 开始; sleep 60', purpose: '等一分钟', background: true }],
    ['jobs', { action: 'list' }],
    ['jobs', { action: 'stop', id: 'job-1' }],
  ])
  expect(told).toEqual([
    expect.stringContaining('job-1'),
    'job-1：等一分钟（运行中）',
    expect.stringContaining('（已停止）'),
  ])
})

test('without a search the helper says so and answers all the same', async () => {
  const id = await begin()
  await host.say(id, '搜索最新行情')
  expect(lastWords(await host.settled(id))).toMatch(/没有查到最新信息。还没有设置搜索服务[\s\S]+今天就能做/)
})

test('output without end is cut short, and no secret stands in a command’s surroundings', async () => {
  const id = await begin()
  await host.call('session/permission', { sessionId: id, preset: 'full-access' })
  // Set in the test's own process, from which a child would inherit it by default. It is deleted
  // after the turn so that later tests don't run with it.
  process.env.MORVIA_PLATFORM_MODEL_CAP = 'capability'
  const [flood, surroundings] = await use(id, [
    ['bash', { command: 'yes 一二三', purpose: '没完没了' }],
    ['bash', { command: 'env', purpose: '看看环境' }],
  ])
  delete process.env.MORVIA_PLATFORM_MODEL_CAP
  // The command would print forever. The result must keep the beginning, mark the gap in the
  // middle and say why it ended, all within 40,000 characters.
  expect(flood).toMatch(/^! 一二三[\s\S]*…（中间省略）…[\s\S]*（输出过多，已停止/)
  expect((flood ?? '').length).toBeLessThan(40_000)
  // Shows that the command had surroundings at all, without which the next line would prove
  // little.
  expect(surroundings).toContain('PATH=')
  expect(surroundings).not.toContain('capability')
})

test('files: what can be read is read, and everything else says why not', async () => {
  const id = await begin()
  mkdirSync(join(workspace, 'in'), { recursive: true })
  // Each entry stands for one outcome: decoded text, an empty file, an old format with advice,
  // files that don't hold what their names promise, and bytes that are no text. The long one has
  // 2500 numbered lines, so what is shown can be checked by its numbers.
  const files: Record<string, string | Uint8Array> = {
    'old.csv': Buffer.from('c9ccc6b72cbdf0b6ee0ab5b0b8e22c3132', 'hex'),
    'empty.txt': '',
    'old.xls': 'x',
    'broken.xlsx': 'x',
    'broken.docx': 'x',
    'data.bin': new Uint8Array([1, 0, 2]),
    'long.txt': Array.from({ length: 2500 }, (_, at) => `${at + 1}`).join('\n'),
    'photo.png': sampleBytes('cover.png'),
  }
  for (const [name, content] of Object.entries(files)) writeFileSync(join(workspace, 'in', name), content)
  // The link lies in the workspace but leads out of it. Reading through it must be refused, so the
  // place it leads to has to count, not the path as written.
  symlinkSync(host.home, join(workspace, 'in/home'))
  const read = (path: string, more: object = {}): [string, object] => ['read', { path: `in/${path}`, ...more }]
  const told = await use(id, [
    ...['old.csv', 'empty.txt', 'old.xls', 'broken.xlsx', 'broken.docx', 'data.bin', 'none.txt'].map(name =>
      read(name),
    ),
    read('long.txt'),
    read('long.txt', { offset: 2499 }),
    read('photo.png'),
    read('home/test.patch.yml'),
  ])
  // In the order of the calls. The long file stops at the default limit of 2000 lines and names
  // offset 2001 to go on with; from offset 2499 the two remaining lines reach the end, so no
  // further offset is offered.
  expect(told).toEqual([
    '商品,金额\n蛋糕,12',
    '! 这个文件是空的',
    expect.stringContaining('另存为 .xlsx'),
    expect.stringContaining('已损坏'),
    expect.stringContaining('已损坏'),
    expect.stringContaining('不能读取这种格式'),
    '! 没有找到这个文件或文件夹：in/none.txt',
    expect.stringMatching(/^1\n2\n[\s\S]*\n2000\n（共 2500 行，以上是第 1 至 2000 行，继续读取请用 offset 2001）$/),
    '2499\n2500\n（以上是第 2499 行至末尾）',
    join(workspace, 'in/photo.png'),
    expect.stringContaining('不能打开'),
  ])
})

test('a written workbook is a real one, and a file is changed only where its text is certain', async () => {
  const id = await begin()
  // Each cell tests a conversion: 007 must keep its zeros, 50% comes back as the number 0.5, and
  // the quoted comma must not split its cell. The headings in brackets become two sheets.
  const content = '【工作表：一月】\n编号,金额,占比\n007,12.5,50%\n【工作表：二月】\n名称\n"a,b"'
  // The calls build on each other. “一” occurs twice and is refused, “二” once and is replaced. `$&`
  // would insert the match if it were taken as a replacement pattern, so it must arrive literally.
  // The pattern `^(a+)+$` backtracks enormously on fifty a's and a b, so the search has to be
  // given up.
  const told = await use(id, [
    ['write', { path: 'out/账.xlsx', content }],
    ['read', { path: 'out/账.xlsx' }],
    ['write', { path: 'out/a.pdf', content: 'x' }],
    ['write', { path: 'out/a.md', content: '一 二 一' }],
    ['edit', { path: 'out/a.md', old_text: '一', new_text: '三' }],
    ['edit', { path: 'out/a.md', old_text: '二', new_text: '$&' }],
    ['grep', { pattern: '二|&', path: 'out' }],
    ['write', { path: 'out/slow.txt', content: `${'a'.repeat(50)}b` }],
    ['grep', { pattern: '^(a+)+$', path: 'out' }],
    ['glob', { pattern: '**/*.xlsx', path: 'out' }],
    ['glob', { pattern: '../**' }],
  ])
  expect(told).toEqual([
    '已写入 out/账.xlsx',
    '【工作表：一月】\n编号,金额,占比\n007,12.5,0.5\n【工作表：二月】\n名称\n"a,b"',
    expect.stringMatching(/^! 不能生成这种格式/),
    '已写入 out/a.md',
    expect.stringContaining('出现了 2 次'),
    '已修改 out/a.md',
    'out/a.md:1: 一 $& 一',
    '已写入 out/slow.txt',
    expect.stringContaining('太费时'),
    'out/账.xlsx',
    expect.stringMatching(/^! 匹配式只能/),
  ])
  expect(readFileSync(join(workspace, 'out/a.md'), 'utf8')).toBe('一 $& 一')
})

/** "商品,金额" and "蛋糕,12" with Windows' line ends, as older office programs save them. */
const gbkTable = Buffer.from('c9ccc6b72cbdf0b6ee0d0ab5b0b8e22c31320d0a', 'hex')
/** A shop system has cut the second name. */
const cutList = Buffer.concat([Buffer.from('李雷,1\r\n王小'), Buffer.of(0xe6, 0x98), Buffer.from(',138\r\n韩梅,5\n')])

/** GBK has no such letter, but a shop system that writes GB18030 has kept it in a customer's name. */
const smileInGb18030 = Buffer.from('9439fd36', 'hex')

test('a small change leaves all other bytes of a file as they are', async () => {
  const id = await begin()
  // The last element is either the bytes expected afterwards or, as a string, the refusal. The
  // edits use plain line feeds though the files have CRLF, and added lines must get CRLF. In the
  // customer list the two bytes of the cut name show as one replacement character, and must
  // survive an edit that spans them. Going through latin1 there maps each byte to one character,
  // so text replacement works on bytes.
  const files: [name: string, content: Uint8Array, old_text: string, new_text: string, changed: Uint8Array | string][] =
    [
      [
        '旧表.csv',
        gbkTable,
        '金额\n蛋糕,12',
        '金额\n蛋糕,15\n糕,€3',
        Buffer.concat([gbkTable.subarray(0, -3), Buffer.from('350d0ab8e22c80330d0a', 'hex')]),
      ],
      ['旧价.csv', gbkTable, '12', '12😊', '! 这个文件的编码里没有“😊”，请换个写法'],
      [
        '客户.csv',
        cutList,
        '1\n王小\ufffd,138\n韩梅,5',
        '2\n王小\ufffd,139\n韩梅,6\nLi,7',
        Buffer.from(
          cutList.toString('latin1').replace('1', '2').replace('138', '139').replace('5', '6\r\nLi,7'),
          'latin1',
        ),
      ],
      [
        '昵称.csv',
        Buffer.concat([smileInGb18030, Buffer.from(',1\r\nLi,2\r\n')]),
        '😊,1\nLi,2',
        'Li,3\n😊,4',
        Buffer.concat([Buffer.from('Li,3\r\n'), smileInGb18030, Buffer.from(',4\r\n')]),
      ],
      [
        '收银.db',
        Buffer.from('\0\0拿铁\0'),
        '拿铁',
        '大杯拿铁',
        '! 只能修改文字文件。表格请先读取，再用 write 整份写入',
      ],
      [
        '记事.txt',
        Buffer.from('\ufeff早\r\n好😊', 'utf16le'),
        '早\n好😊',
        '晚\n好😊',
        Buffer.from('\ufeff晚\r\n好😊', 'utf16le'),
      ],
    ]
  for (const [name, content] of files) writeFileSync(join(workspace, name), content)
  const told = await use(
    id,
    files.map(([path, , old_text, new_text]) => ['edit', { path, old_text, new_text }]),
  )
  for (const [at, [name, content, , , changed]] of files.entries()) {
    const isRefused = typeof changed === 'string'
    expect(told[at]).toBe(isRefused ? changed : `已修改 ${name}`)
    // After a refusal the file must still equal its former content. Comparing as hex shows
    // differences that decoded text would hide.
    expect(readFileSync(join(workspace, name)).toString('hex')).toBe(
      Buffer.from(isRefused ? content : changed).toString('hex'),
    )
  }
  expect(await use(id, [['read', { path: '客户.csv' }]])).toEqual(['李雷,2\n王小\ufffd,139\n韩梅,6\nLi,7'])
})

test('a written file takes no other’s place that the conversation doesn’t know whole, and the model goes on with its new name', async () => {
  const [monday, friday] = [await begin(), await begin()]
  const write = (content: string, path = '周计划.md'): Call => ['write', { path, content }]
  const textOf = (name: string) => readFileSync(join(workspace, name), 'utf8')
  const savedAs = (name: string) => `已另存为 ${name}，接着改请用这个名称。原有的 周计划.md 没有改动`
  expect(await use(monday, [write('周一')])).toEqual(['已写入 周计划.md'])
  const present = (path: string): Call => ['present', { path }]
  // The write and the first `present` form one answer, made before the model could learn the new
  // name. Running the second call would hand over Monday's file, so it is held back; the next
  // answer uses the new name.
  expect(await use(friday, [[write('周五'), present('周计划.md')], present('周计划 (1).md')])).toEqual([
    savedAs('周计划 (1).md'),
    expect.stringMatching(/^! 没有执行：/),
    '已交给用户：周计划 (1).md',
  ])
  expect(textOf('周计划.md')).toBe('周一')

  expect(await use(monday, [write('周一，改过')])).toEqual(['已写入 周计划.md'])
  // The same conversation must still be allowed to replace its file after a restart, so what it
  // knows of the file can't live in memory alone.
  host = await restart()
  const edit: Call = ['edit', { path: '周计划.md', old_text: '改过', new_text: '又改过' }]
  expect(await use(monday, [edit, write('周一到周三')])).toEqual(['已修改 周计划.md', '已写入 周计划.md'])
  // The change comes from outside, so what the conversation knows of the file no longer holds. The
  // copy gets “(2)”, because Friday's plan already has “(1)”.
  writeFileSync(join(workspace, '周计划.md'), '用户自己写的')
  expect(await use(monday, [write('周四')])).toEqual([savedAs('周计划 (2).md')])
  expect([textOf('周计划.md'), textOf('周计划 (2).md')]).toEqual(['用户自己写的', '周四'])
})

const priceChange: Call = ['write', { path: '旧价目.csv', content: '商品,金额\n蛋糕,15' }]
const reading = (more: object = {}): Call => ['read', { path: '旧价目.csv', ...more }]

// Each inner list of `turns` is one turn, and a list within it is one answer. The table has two
// lines, so limit 1 and then offset 2 cover it together, while limit 1 alone leaves the end
// unseen. In the fourth row the read shares an answer with the write, whose text was therefore
// composed before the content was known.
test.each<[how: string, turns: (Call | Call[])[][], replaced: boolean]>([
  ['in parts', [[reading({ limit: 1 }), reading({ offset: 2 }), priceChange]], true],
  ['by a link to it', [[['read', { path: '价目链接.csv' }]], [priceChange]], true],
  ['except its end', [[reading({ limit: 1 }), priceChange]], false],
  ['only after the new text was written', [[[reading(), priceChange]]], false],
  ['as a read-only file', [[reading(), priceChange]], false],
])('a file that was read %s: all but the new price stays as it was', async (how, turns, replaced) => {
  const path = join(workspace, '旧价目.csv')
  // Clears what the previous row left, numbered copies included, so that a copy is called “(1)”
  // each time. It also lets the mode below take effect, since that applies only when a file is
  // created.
  for (const name of readdirSync(workspace).filter(each => each.startsWith('旧价目'))) rmSync(join(workspace, name))
  writeFileSync(path, gbkTable, { mode: how.includes('read-only') ? 0o444 : 0o644 })
  if (how.includes('link')) symlinkSync(path, join(workspace, '价目链接.csv'))
  const id = await begin()
  const told: string[] = []
  for (const turn of turns) told.push(...(await use(id, turn)))
  expect(told.at(-1)).toMatch(replaced ? /^已写入 旧价目.csv$/ : /^已另存为 旧价目 \(1\).csv/)
  // The written text has plain line feeds and none at its end. The file must nevertheless keep its
  // encoding, its CRLF and its last line end, with just 12 turned into 15.
  const changed = gbkTable.toString('latin1').replace('12', '15')
  expect(readFileSync(path, 'latin1')).toBe(replaced ? changed : gbkTable.toString('latin1'))
  // A write can move to another name, but an edit is bound to its file and has to fail.
  if (how.includes('read-only'))
    expect(await use(id, [['edit', { path: '旧价目.csv', old_text: '12', new_text: '15' }]])).toEqual([
      expect.stringMatching(/^! 这个文件是只读的/),
    ])
})

test('a long file that was read in an earlier turn isn’t replaced: the model sees only its ends by then', async () => {
  const id = await begin()
  // 2000 lines are exactly the default limit of one read, so the file is shown whole at first, and
  // the refusal below isn't due to a part that was never read.
  const long = '粥,3\n'.repeat(2000)
  writeFileSync(join(workspace, '库存.csv'), long)
  const write: Call = ['write', { path: '库存.csv', content: '粥,4' }]
  await use(id, [['read', { path: '库存.csv' }]])
  expect(await use(id, [write])).toEqual([expect.stringContaining('库存 (1).csv')])
  expect(readFileSync(join(workspace, '库存.csv'), 'utf8')).toBe(long)
  // Read and written within one turn, the full text is still before the model, and the file may be
  // replaced.
  expect(await use(id, [['read', { path: '库存.csv' }], write])).toEqual([expect.anything(), '已写入 库存.csv'])
})

test('a workbook is replaced only by one that lacks nothing of it', async () => {
  const [id, other] = [await begin(), await begin()]
  const write = (path: string, price: number): Call => ['write', { path, content: `商品,金额\n蛋糕,${price}` }]
  // Written by another conversation, so that this one depends on having read it.
  await use(other, [write('糕点.xlsx', 12)])
  const former = sampleBytes('cake-sales.xlsx')
  writeFileSync(join(workspace, '销售.xlsx'), former)
  const read = (path: string): Call => ['read', { path }]
  // Both workbooks are read before they are written, so reading makes no difference between them.
  // The first holds nothing beyond its cells; the second has formats and a sheet name that the new
  // content doesn't carry.
  const told = await use(id, [read('糕点.xlsx'), write('糕点.xlsx', 15), read('销售.xlsx'), write('销售.xlsx', 15)])
  expect([told[1], told[3]]).toEqual([
    '已写入 糕点.xlsx',
    '已另存为 销售 (1).xlsx，接着改请用这个名称。原有的 销售.xlsx 没有改动。新表格里没有原表的格式、工作表“九月上半月”。要沿用原名，请用户先把原来的文件改名',
  ])
  expect(readFileSync(join(workspace, '销售.xlsx')).equals(former)).toBe(true)

  const own = (months: string[]): Call => [
    'write',
    { path: '账.xlsx', content: months.map(month => `【工作表：${month}】\n粥,3`).join('\n') },
  ]
  // Dropping a sheet is accepted here, in a book that this same conversation has written.
  expect((await use(id, [own(['一月', '二月']), read('账.xlsx'), own(['一月'])])).at(-1)).toBe('已写入 账.xlsx')
})

test('a table that gets its first Chinese letters opens with them in office programs', async () => {
  // Pure ASCII with no byte order mark, which says nothing about the encoding. Once Chinese
  // letters come in, the mark at the start lets office programs recognise UTF-8.
  writeFileSync(join(workspace, 'sku.csv'), 'sku,name\r\nA1,Latte\r\n')
  const write: Call = ['write', { path: 'sku.csv', content: 'sku,name\nA1,拿铁' }]
  await use(await begin(), [['read', { path: 'sku.csv' }], write])
  expect(readFileSync(join(workspace, 'sku.csv'), 'utf8')).toBe('\ufeffsku,name\r\nA1,拿铁\r\n')
})
