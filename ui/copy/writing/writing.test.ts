/*
 * Runs the writing controller against a test bench that hands out prepared answers in order and
 * records requests, notices and history. The tests follow a text from the request to its place in
 * the project: it becomes the copy, waits as an unaccepted result, or goes to the history. They
 * also cover requests whose outcome stays unknown, which have to be looked up before another text
 * is ordered.
 */
import { expect, test } from 'vitest'
import type { CompanionReference } from '#ui/creation/model/workflow/copy-records.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { notices, refusal, succeeded, textBench, written } from '../requests/fixture.ts'
import { creationReading, PROJECT_LEFT } from '../requests/index.ts'
import { createWriting } from './controller.ts'
import { buildCopyCreationRequest } from './requests.ts'

/**
 * `page` records what the controller does to the screen: the error it shows and the route it
 * opens. Tests set `page.mode` to act as a user who changes the form while a request is running.
 */
function setUp(state: Partial<WorkflowState>) {
  const bench = textBench(state)
  const page = { mode: 'hooks', error: '', route: '' }
  const writing = createWriting({
    ...bench.work,
    shownMode: () => page.mode,
    showError: error => void Object.assign(page, { error }),
    open: async route => void Object.assign(page, { route }),
  })
  return { bench, page, writing }
}

/**
 * Two answers for one press: the request fails with 503, which leaves its outcome open, and the
 * look-up that follows still says pending.
 */
const unclear = [refusal(503), { status: 'pending' }]

test.each(['hooks', 'idea'] as const)('without the context, the instructions of %s leave it out', mode => {
  const [usual, without] = [true, false].map(use => buildCopyCreationRequest(mode, ' 可颂 ', '二选一', use))
  // Cuts the mention of the saved context out of the usual instructions, which must then equal
  // those built without it. The next check proves that something was cut; otherwise the comparison
  // would say nothing.
  const context = usual?.context.replace(/[和与]已保存的我的上下文/, '')
  expect(context).not.toBe(usual?.context)
  expect(without).toEqual({ kind: 'copy', text: ' 可颂 ', use_my_context: false, context })
  expect(usual).not.toHaveProperty('use_my_context')
})

test('a hook request that is looked up from the idea form waits until it is viewed', async () => {
  const { bench, page, writing } = setUp({ copyCreation: { topic: '可颂', hook: '二选一' } })
  // The first `generate` uses up the 503 and the pending answer. The third answer is left for the
  // look-up further down.
  bench.answers.push(...unclear, succeeded(written('新')))
  await writing.generate('hooks')
  expect(page.error).toContain('生成结果尚待确认')

  // Neither the other mode nor the new topic may affect the look-up, which passes the body of the
  // open request. That is why `copyIntent` still says 可颂 at the end.
  page.mode = 'idea'
  writing.edit({ topic: '别的' })
  await writing.generate('hooks', creationReading(await bench.work.openRequest())?.body)
  expect(notices()).toEqual(['文案已生成，可返回创作页查看结果'])
  expect(bench.state).toMatchObject({ copy: '', copyCreationResult: { mode: 'hooks', text: '新', accepted: false } })

  // Viewing is what turns the waiting result into the project's copy and marks it as accepted.
  await writing.viewCopy()
  expect(bench.state).toMatchObject({ copy: '新', copyLabel: '钩子创作', copyIntent: { body: { text: '可颂' } } })
  expect(bench.state.copyCreationResult?.accepted).toBe(true)
  expect(page).toMatchObject({ route: '/copy', error: '' })
})

test('the last copy goes to the history, and so does a result that was never shown', async () => {
  const { bench, page, writing } = setUp({ copyCreation: { topic: '可颂', hook: '二选一', idea: '吐司' } })
  // The first answer switches the page to the idea form before it returns its text, so the hook
  // result arrives unseen. `Object.assign` returns an object, which is truthy, so `&&` yields the
  // text.
  bench.answers.push(() => Object.assign(page, { mode: 'idea' }) && written('钩子'), written('想法'), written('又一条'))
  await writing.generate('hooks')
  expect(bench.history()).toEqual(new Set())
  // The unseen hook result would be overwritten by this one, so it moves to the history first. The
  // next call does the same with 想法, the copy in use.
  await writing.generate('idea')
  expect([bench.state.copy, bench.history()]).toEqual(['想法', new Set(['钩子'])])
  await writing.generate('idea')
  expect([bench.state.copy, bench.history()]).toEqual(['又一条', new Set(['钩子', '想法'])])

  // An unaccepted result beside a different copy: writing from a reference replaces both, so 没看
  // and 又一条 must both reach the history.
  const unseen = { mode: 'hooks', id: 'unseen', text: '没看', useContext: true, accepted: false } as const
  bench.state = { ...bench.state, copyCreationResult: unseen }
  bench.answers.push(written('仿写', 'rewrite'))
  await writing.writeFromReference(reference)
  expect([bench.state.copy, bench.history()]).toEqual(['仿写', new Set(['没看', '钩子', '想法', '又一条'])])
})

test('a copy that was edited meanwhile stays', async () => {
  const { bench, page, writing } = setUp({ copyCreation: { topic: '可颂', hook: '二选一' } })
  // Changes the copy while the request is out. The new text is then kept as a result, but the copy
  // stays 手写 and no page is opened.
  bench.answers.push(() => {
    bench.work.workflow.update({ copy: '手写' })
    return written('新')
  })
  await writing.generate('hooks')
  expect(bench.state).toMatchObject({ copy: '手写', copyCreationResult: { text: '新' } })
  expect(page.route).toBe('')
})

test('an idea is dubbed as it stands, and remembered as an idea', async () => {
  const { bench, page, writing } = setUp({ copyCreation: { idea: ' 可颂 ', useContext: false } })
  await writing.dubDirectly()
  // The text keeps its spaces, and the remembered body equals the one that a request for this idea
  // would carry, although nothing is sent.
  const body = buildCopyCreationRequest('idea', ' 可颂 ', '', false)
  expect(bench.state).toMatchObject({ copy: ' 可颂 ', copyUseContext: false, copyIntent: { body } })
  expect([page.route, bench.sent]).toEqual(['/voice', []])
})

const reference: CompanionReference = {
  topicId: 't',
  title: '选题',
  text: '原文',
  instructions: '要求',
  mode: 'rewrite',
}

test.each(['an idea', 'a reference'])(
  'the text of %s that comes after its project was left is not lost',
  async from => {
    const { bench, writing } = setUp({ copyCreation: { idea: '可颂' } })
    const press = () => (from === 'an idea' ? writing.generate('idea') : writing.writeFromReference(reference))
    const text = written('新', from === 'an idea' ? 'copy' : 'rewrite')
    // The project counts as left by the time the first answer arrives, so that text can't be
    // placed. The second answer is for the look-up after the return.
    bench.answers.push(() => Object.assign(bench, { left: true }) && text, succeeded(text))
    await press()
    expect(notices()).toEqual([PROJECT_LEFT])
    bench.left = false
    await press()
    expect(bench.state.copyCreationResult?.text).toBe('新')
    // The second press looks up the first order instead of placing another one.
    expect(bench.sent.map(({ method }) => method)).toEqual(['POST', 'GET'])
  },
)

test('a reference that was edited while its request was open blocks nothing', async () => {
  const { bench, page, writing } = setUp({})
  const edited = { ...reference, mode: 'secondary', text: '改过' } as const
  // Answers for three presses: 503 and pending for the first, the late result 旧 for the second,
  // and 新 for the third.
  bench.answers.push(...unclear, succeeded(written('旧', 'rewrite')), written('新'))
  await writing.writeFromReference(reference)
  // The open request belongs to the unedited reference. This press therefore only fetches its
  // result into the history and asks for another press; the edited reference hasn't been sent yet.
  await writing.writeFromReference(edited)
  expect([bench.state.copy, bench.history(), notices()]).toEqual([
    '',
    new Set(['旧']),
    [expect.stringContaining('请再点一次')],
  ])

  await writing.writeFromReference(edited)
  expect(bench.state).toMatchObject({ copy: '新', copyTitle: '选题', copyLabel: '选题结构二创' })
  expect([page.route, bench.history()]).toEqual(['/copy', new Set(['旧'])])
})

test('what was written from a reference is kept when the user keeps the old copy', async () => {
  const { bench, writing } = setUp({ copy: '旧' })
  // With `agrees` false, the question whether to replace the old copy is answered with no.
  Object.assign(bench, { agrees: false, answers: [written('新', 'rewrite')] })
  await writing.writeFromReference(reference)
  expect([bench.state.copy, bench.history()]).toEqual(['旧', new Set(['新'])])
})
