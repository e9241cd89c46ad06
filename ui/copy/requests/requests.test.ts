/*
 * Checks how a paid text is ordered, looked up, stored and dropped, and that it isn't ordered
 * twice. Most cases give a bench a list of scripted cloud answers, press a button through
 * `bench.work`, then compare the calls sent, the sentence shown, the history and the request still
 * stored. The cases about sessions and about two screens use `requestTextOnce` with a stubbed
 * `window` instead, as the account check and the set of busy accounts live there. The rest covers
 * moving the history to the cloud, building a revision from a first request, and texts that bypass
 * the ledger.
 */
import { describe, expect, test, vi } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { messageOf } from '#common/failure.ts'
import type { CopyIntent } from '#ui/creation/model/workflow/copy-records.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { nextOf, notices, refusal, succeeded, textBench, written } from './fixture.ts'
import { buildCopyRevisionRequest, copyIntentForSource, creationReading, revisionReading } from './intents.ts'
import { moveHistory } from './keeping.ts'
import { createTextGeneration } from './text-generation.ts'
import { requestTextOnce, type TextWork } from './text-work.ts'

const path = '/v1/text/generate'
const body = { kind: 'copy', text: '可颂', context: '钩子创作：…' }
const good = written('新文案')
const open = { status: 'pending' }
/**
 * Passed as `keepInHistory` where no text may end up in the history: a call to it fails the test.
 */
const never = async () => expect.unreachable()
/**
 * User and generation match the `'u', 1` given to `requestTextOnce`, so the account check passes
 * until a test returns another session.
 */
const session: AccountSnapshot = { user: { id: 'u', phone_masked: '' }, generation: 1, reason: 'login' }

describe('the ledger', () => {
  // What the cloud says, what was sent, how the call ends, whether the request stays stored.
  test.each<[string, unknown[], string, string, boolean]>([
    ['an answer', [good], 'POST', '新文案', false],
    ['too many requests', [refusal(429)], 'POST', '云端 429', false],
    ['not signed in', [refusal(401)], 'POST', '云端 401', false],
    ['not paid', [refusal(402)], 'POST', '云端 402', false],
    ['a conflict', [refusal(409), succeeded(good)], 'POST GET', '新文案', false],
    ['still being written', [refusal(503), open], 'POST GET', '生成结果尚待确认', true],
    ['failed', [refusal(0), { status: 'failed' }], 'POST GET', '本次文案生成失败', false],
    [
      'failed with a reason',
      [refusal(0), { status: 'failed', error: { message: '余额不足' } }],
      'POST GET',
      '余额不足',
      false,
    ],
    ['wrong twice', [written('文', 'title'), succeeded(written(' '))], 'POST GET', '文字服务响应异常', true],
    ['a refused look-up', [refusal(503), refusal(403)], 'POST GET', '云端 403', true],
    ['never arrived', [refusal(503), refusal(404), good], 'POST GET POST', '新文案', false],
    ['lost twice', [refusal(503), refusal(404), refusal(503), refusal(404)], 'POST GET POST GET', '云端 404', true],
  ])('%s', async (_, answers, methods, end, stays) => {
    const bench = Object.assign(textBench(), { answers })
    // Both outcomes become one string, the text or the error's message, so a single column can
    // hold either ending.
    const said = await bench.work.write(path, body, 'copy').then(answer => answer?.text, String)
    expect(said).toContain(end)
    expect(bench.sent.map(({ method }) => method).join(' ')).toBe(methods)
    // A POST carries the key itself, a look-up has it at the end of its path. Sending again after
    // a 404 must reuse `key-1`: a new key would make it a second order.
    for (const sent of bench.sent) expect(sent.key ?? sent.path).toMatch(/key-1$/)
    expect(bench.stored !== undefined).toBe(stays)
  })

  test('an open request is looked up when it is made again', async () => {
    const bench = textBench()
    const { write, openRequest } = bench.work
    // One answer for each call: the POST is lost, its look-up finds the text still open, and the
    // last is left for the repeated press.
    bench.answers.push(refusal(503), open, succeeded(good))
    const first = write(path, body, 'copy', { operation: 'revision', baseline: '旧' })
    // Refused because the account is already at work, before any call is made, so it takes none of
    // the three answers.
    await expect(write(path, body, 'copy')).rejects.toThrow('当前文案正在处理中')
    await expect(first).rejects.toThrow()
    const signature = JSON.stringify({ path, body })
    expect(bench.stored).toEqual({ signature, key: 'key-1', kind: 'copy', operation: 'revision', baseline: '旧' })
    // Both readings come from the same stored request. The baseline is kept beside the signature,
    // not in it.
    expect(revisionReading(await openRequest())).toEqual({ path, body, kind: 'copy', baseline: '旧' })
    expect(creationReading(await openRequest())).toEqual({ mode: 'hooks', body })

    // The request must still be stored while `keep` runs. If it were removed first, a failure to
    // persist would leave no key to fetch the paid text with.
    const keep = vi.fn(async () => expect(bench.stored).toBeDefined())
    // The same path and body give the same signature, though the options differ, so this press
    // resumes the request instead of ordering again.
    expect(await write(path, body, 'copy', { keep })).toEqual(good)
    expect(keep).toHaveBeenCalledWith(good)
    expect(bench.sent.map(({ method }) => method)).toEqual(['POST', 'GET', 'GET'])
  })

  // Differs from the pressed request in text and in kind. An earlier text is accepted whatever its
  // kind, since the screen now asking isn't the one that takes it.
  const earlier = { signature: JSON.stringify({ path, body: { text: '吐司' } }), key: 'earlier', kind: 'rewrite' }
  const came = succeeded(written('旧', 'rewrite'))

  // What the cloud says about the text in the way, what was sent, how the press ends, the history, whose request stays.
  test.each<[string, unknown[], string, string, string[], string?]>([
    ['has come', [came], 'GET', '上一条文案已写好', ['旧']],
    ['has failed', [{ status: 'failed' }, good], 'GET POST', '新文案', []],
    ['never arrived', [refusal(404), good], 'GET POST', '新文案', []],
    [
      'never arrived, before this one is lost',
      [refusal(404), refusal(503), open],
      'GET POST GET',
      '点击原按钮',
      [],
      'key-1',
    ],
    ['is still being written', [open], 'GET', '上一条文案的结果尚待确认', [], 'earlier'],
    ['can’t be looked up', [refusal(503)], 'GET', '云端 503', [], 'earlier'],
  ])('a press finds that an earlier text %s', async (_, answers, methods, end, history, stays) => {
    const bench = Object.assign(textBench(), { answers, stored: earlier })
    // An undefined answer means that an earlier text came instead, so the toast is compared in its
    // place.
    const said = await bench.work.write(path, body, 'copy').then(answer => answer?.text ?? notices().join(), String)
    expect(said).toContain(end)
    expect(bench.sent.map(({ method }) => method).join(' ')).toBe(methods)
    expect(bench.sent[0]?.path).toMatch(/earlier$/)
    // The stored key tells whose request is left: `earlier` if its fate is still unknown, `key-1`
    // if it was cleared and the new one was then lost.
    expect([bench.history(), bench.stored?.key]).toEqual([new Set(history), stays])
    if (stays) return
    // With nothing pending, another press must get its own text. After an earlier text has come,
    // this is the first order for the new one.
    bench.answers.push(good)
    expect(await bench.work.write(path, body, 'copy')).toEqual(good)
  })

  test.each<[string, unknown, string[], boolean]>([
    ['whose text has come', came, ['旧'], false],
    ['that is still open', open, [], false],
    ['that never arrived', refusal(404), [], false],
    ['whose text is empty', succeeded(written('')), [], false],
    ['that the cloud refuses to look up', refusal(403), [], false],
    ['that can’t be looked up now', refusal(503), [], true],
    ['that can’t be looked up so often', refusal(429), [], true],
  ])('giving up a request %s', async (_, answer, history, stays) => {
    const bench = Object.assign(textBench(), { answers: [answer], stored: earlier, agrees: false })
    // Without the user's consent not even a look-up is sent.
    expect([await bench.work.giveUp(), bench.sent]).toEqual([false, []])
    bench.agrees = true
    // Giving up counts as settled when the look-up gave a clear answer. A 403 is one, so the
    // request is dropped, while 429 and 503 leave the outcome unclear and keep it.
    expect(await bench.work.giveUp()).toBe(!stays)
    expect([bench.history(), bench.stored !== undefined]).toEqual([new Set(history), stays])
    expect(bench.sent.map(({ method }) => method)).toEqual(['GET'])
  })

  test('a request that another screen is sending is neither looked up nor given up', async () => {
    // Collects the resolvers, so the test decides when the cloud answers and can act while the
    // first request is under way.
    const answers: ((answer: unknown) => void)[] = []
    const cloudRequest = vi.fn(() => new Promise(answer => void answers.push(answer)))
    vi.stubGlobal('window', { dovrelDesktop: { getSession: async () => session, cloudRequest } })
    const storage = memoryStorage()
    // Two ledgers over one storage, as two screens would have. They share only the module's set of
    // busy accounts, which is what makes the second refuse.
    const [one, other] = [1, 2].map(() => requestTextOnce('u', 1, never, () => storage))
    const first = one?.write(path, body, 'copy')
    // The request is stored before it is sent, so the call comes some steps after the press.
    await vi.waitFor(() => expect(cloudRequest).toHaveBeenCalledOnce())
    await expect(other?.write(path, { ...body, text: '吐司' }, 'copy')).rejects.toThrow('当前文案正在处理中')
    await expect(other?.giveUp()).rejects.toThrow('当前文案正在处理中')
    answers[0]?.(good)
    expect(await first).toEqual(good)
    expect(cloudRequest).toHaveBeenCalledOnce()
    vi.unstubAllGlobals()
  })

  test('a request whose answer comes after a change of account stays stored', async () => {
    const bench = textBench()
    // The account changes while the answer is on its way. `Object.assign` returns the bench, which
    // is truthy, so the expression still yields the text.
    bench.answers.push(() => Object.assign(bench, { user: 'other' }) && good)
    await expect(bench.work.write(path, body, 'copy')).rejects.toThrow('登录账号已变化，请重新操作')
    expect(bench.stored?.key).toBe('key-1')
  })

  test.each<[string, AccountSnapshot | Error, string]>([
    ['stays one although the session can’t be read afterwards', new Error('暂时无法连接账号服务'), '新文案'],
    ['isn’t shown to another account', { ...session, generation: 2 }, '登录账号已变化，请重新操作'],
  ])('a text that has come %s', async (_, afterwards, end) => {
    // Asked before and after the order, and once the text is stored.
    const sessions = [session, session, afterwards]
    // Each check takes the next session. The third is read when the request has already been
    // removed, so only a changed session may withhold the text; an unreadable one is ignored.
    vi.stubGlobal('window', { dovrelDesktop: { getSession: () => nextOf(sessions), cloudRequest: async () => good } })
    const storage = memoryStorage()
    const { write } = requestTextOnce('u', 1, never, () => storage)
    expect(await write(path, body, 'copy').then(answer => answer?.text, messageOf)).toBe(end)
    vi.unstubAllGlobals()
  })

  test('what could never be sent is refused before anything is stored', async () => {
    const long = { ...body, text: '长'.repeat(20_000) }
    await expect(requestTextOnce('u', 1, never).write(path, long, 'copy')).rejects.toThrow('请求内容过大')
    // The body is small enough here, so the refusal comes from the ledger, which does no work for
    // an empty user.
    await expect(requestTextOnce('', 0, never).write(path, body, 'copy')).rejects.toThrow('请先登录')
  })
})

test.each(['is lost', 'comes after its project was closed'])(
  'a text whose save’s answer %s stands once in the history',
  async answer => {
    const bench = textBench({ copyHistory: [{ id: 'a', title: '题', content: '文', createdAt: '' }] })
    const saveCopyHistory: TextWork['saveCopyHistory'] = async content => {
      // The save takes effect before the answer is lost or the project is left, so the cloud has
      // the text while the project still lists it.
      const saved = await bench.work.saveCopyHistory(content)
      if (answer === 'is lost') throw refusal(503)
      bench.left = true
      return saved
    }
    await moveHistory({ ...bench.work, saveCopyHistory })
    bench.left = false
    expect(bench.state.copyHistory).toHaveLength(1)
    await moveHistory(bench.work)
    // The second move finds the same content in the cloud, skips the save and only removes the
    // local entry.
    expect([bench.shared, bench.state.copyHistory]).toEqual([['文'], []])
  },
)

describe('the request of a revision', () => {
  const intent: CopyIntent = { path, kind: 'copy', body: { ...body, use_my_context: false } }

  test.each<[CopyIntent | undefined, string, string, string]>([
    [intent, '文', '改'.repeat(2001), '修改意见不能超过2000字'],
    [undefined, '文', ' ', '未保留最初的创作条件'],
    [intent, ' ', '改', '请先输入需要修改的文案'],
    [intent, '文'.repeat(11_990), '改', '原始资料与当前文案合计过长'],
    [{ ...intent, body: { context: '条'.repeat(1766) } }, '文', '改', '原始创作条件过长'],
  ])('refusal %#', (given, copy, notes, sentence) => {
    // The last row is about the sum: the lead-in checked below takes 227 characters, the line
    // break 1 and the label 7, so 1766 more make 2001.
    expect(() => buildCopyRevisionRequest(given, copy, notes)).toThrow(sentence)
  })

  test('keeps the first conditions', () => {
    // Empty notes ask for no change, so the first request is repeated as it was.
    expect(buildCopyRevisionRequest(intent, '文', '')).toEqual(intent)
    expect(buildCopyRevisionRequest(intent, '文', ' 改 ').body).toEqual({
      kind: 'copy',
      use_my_context: false,
      text: '{"original_input":"可颂","current_copy":"文","revision_notes":"改"}',
      context: expect.stringMatching(/^文案修改：.{222}\n最初创作条件：钩子创作：…$/),
    })
    // Notes of exactly 2000 characters pass. Without first conditions the context is the lead-in
    // alone, 5 + 222 = 227 characters, and since `.` matches no line break, no second line
    // follows.
    const typed = buildCopyRevisionRequest(undefined, '文', '改'.repeat(2000)).body
    expect(typed).toEqual({ kind: 'copy', text: expect.any(String), context: expect.stringMatching(/^.{227}$/) })

    const source = { kind: 'library', id: 's', version: 2 } as const
    const made = copyIntentForSource({ action: 'structured', source, structure_type: 'case', persona_id: null })
    // A text made from a source is revised by its own path and fields, not as free text. The null
    // persona is left out, and the copy keeps its outer spaces.
    expect(buildCopyRevisionRequest(made, ' 文 ', '改')).toEqual({
      path: '/v1/copy/generate',
      kind: 'structured_copy',
      body: {
        source_kind: 'library',
        source_id: 's',
        source_version: 2,
        action: 'structured',
        structure_type: 'case',
        revision_notes: '改',
        current_text: ' 文 ',
      },
    })
  })
})

test('texts outside the ledger run one at a time, and say nothing to a screen that is gone', async () => {
  const { acquireTextTask } = textBench().work.workflow
  const answers = [good, new Error(''), good, refusal(500)]
  const answer = <Answer>() => nextOf<Answer>(answers)
  let shown = true
  const cloud = { generateText: answer, generateFromSource: answer, fissionCopyHistory: answer }
  const { run } = createTextGeneration({ cloud, acquireTextTask, isShown: () => shown })
  // The second run finds the task taken and returns undefined at once, without using up an answer.
  expect(await Promise.all([run('rewrite', '一'), run('rewrite', '二')])).toEqual([good, undefined])
  // The error has an empty message, so the general sentence is shown in its place.
  expect(await run('rewrite', '三')).toBeUndefined()
  shown = false
  expect([await run('rewrite', '四'), await run('rewrite', '五')]).toEqual([undefined, undefined])
  // Five runs used four answers, as the one turned away never reached the cloud.
  expect(answers).toEqual([])
  // Only the third run is reported: the 500 arrived after the screen was gone.
  expect(notices()).toEqual(['文字生成失败'])
})
