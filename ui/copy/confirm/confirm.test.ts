/*
 * Runs the copy step's actions and its history against a bench in memory, with a scripted cloud.
 * Answers stand in a queue and are taken in the order of the calls, so a test also fixes how many
 * calls are made and in which order. What counts is what remains afterwards: the workflow state,
 * the notices, the shared history and the stored record of an open variant. Several effects end
 * after the awaited call has returned, which is why some checks wait.
 */
import { describe, expect, test, vi } from 'vitest'
import { fakeAccount } from '#ui/creation/cloud/fixture.ts'
import { idOf, projectOf } from '#ui/creation/model/workflow/fixture.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { toastStore } from '#ui/kit/notices/toasts.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { nextOf, notices, refusal, succeeded, textBench, written } from '../requests/fixture.ts'
import { copyIntentForSource, KEPT_IN_HISTORY, keepInHistory } from '../requests/index.ts'
import { applyReview, beginHeartfeltVideo, checkCopy, reviseCopy } from './actions.ts'
import { createCopyHistory, createVariants, fissionPrefix } from './history.ts'

/**
 * Texts still held in the workflow state. Those saved successfully show up in `bench.shared`
 * instead.
 */
const own = ({ copyHistory }: WorkflowState) => copyHistory.map(({ content }) => content)

describe('a revision', () => {
  test('of a library copy keeps its source as the conditions of the next one', async () => {
    // There is no `copyIntent` here, so `reviseCopy` has to derive the conditions from this
    // source.
    const copyGeneration = { id: 'g', action: 'rewrite', source: { kind: 'library', id: 's', version: 1 } } as const
    const bench = textBench({ copy: '旧', copyTitle: '题', copyGeneration })
    bench.answers.push(written('新', 'rewrite'))
    expect(await reviseCopy(bench.work, '改')).toBe(true)
    expect(bench.sent).toMatchObject([{ path: '/v1/copy/generate', body: { current_text: '旧' } }])
    // The replacement clears the title and the generation. From then on `copyIntent` is the only
    // place where the next revision can find its conditions.
    expect(bench.state).toMatchObject({ copy: '新', copyTitle: undefined, copyGeneration: undefined })
    expect(bench.state.copyIntent).toEqual(copyIntentForSource(copyGeneration))
  })

  test('that comes after the copy was edited goes to the history only', async () => {
    const bench = textBench({ copy: '旧' })
    bench.answers.push(refusal(503), refusal(503), succeeded(written('新')))
    // No text comes, but the request stays open, and the notice offers to give it up.
    expect(await reviseCopy(bench.work, '改')).toBe(false)
    expect(toastStore.read()).toMatchObject([{ text: '云端 503', action: { label: '放弃原请求' } }])
    // The open request was made for '旧'. With '手改' in its place the baseline no longer matches, so
    // the text is not even offered as a replacement.
    bench.work.workflow.update({ copy: '手改' })
    // The empty notes have no effect: an open revision supplies its own path and body, and nothing
    // new is built from the notes.
    expect(await reviseCopy(bench.work, '')).toBe(true)
    expect([bench.state.copy, notices()]).toEqual(['手改', [KEPT_IN_HISTORY]])
    await vi.waitFor(() => expect([bench.shared, own(bench.state)]).toEqual([['新'], []]))
  })
})

test('a review counts only when it is whole and about this copy', async () => {
  const { workflow } = textBench({ copy: '最好' }).work
  // Whole in form, but about '别的' while the copy is '最好': only the comparison of the texts can
  // turn it down.
  const report = { original_text: '别的', reviewed_text: '很好', issues: [], change_count: 0, segments: [] }
  // This review has `issues` and none of the other fields, so it fails the shape check and no
  // report is returned.
  expect(await checkCopy(workflow, async () => ({ ...written('文'), review: { issues: [] } }))).toBeUndefined()
  expect(await applyReview(workflow, { report, token: workflow.captureCopyDraft() })).toBe('stale')
  expect([workflow.read().copy, ...notices()]).toEqual(['最好', '检查结果不完整，请重试', '文案已变化，请重新检查'])
})

test('a heartfelt video is begun in a project of its own, or not at all', async () => {
  const account = fakeAccount()
  const needs = { session: account.getSession, selectMode: async () => {}, patchDraft: vi.fn(), open: vi.fn() }
  // The flushed project decides: `beginHeartfeltVideo` goes on only if its mode is 'heartfelt'.
  const flushed = (mode: 'digital' | 'heartfelt') => ({ ...needs, flush: async () => projectOf({ mode }) })
  await expect(beginHeartfeltVideo('谢谢你', flushed('digital'))).rejects.toThrow('项目创建失败')
  // The mode is checked before the draft is patched, so a project of another kind keeps its draft.
  expect(needs.patchDraft).not.toHaveBeenCalled()
  await beginHeartfeltVideo('谢'.repeat(40), flushed('heartfelt'))
  // The layout follows the length of the text: forty characters are expected to fill two pages.
  const heartfelt = expect.objectContaining({ text: '谢'.repeat(40), confirmedText: '谢'.repeat(40), pages: 2 })
  expect(needs.patchDraft).toHaveBeenCalledWith({ heartfelt }, idOf('d0'))
  expect(needs.open).toHaveBeenCalledOnce()

  // By then another user's heartfelt video may be the open one.
  const selectMode = async () => account.signIn('b')
  // The account changes while `selectMode` runs. The operations are bound to the user who began,
  // so they reject before a draft is patched.
  await expect(beginHeartfeltVideo('谢谢你', { ...flushed('heartfelt'), selectMode })).rejects.toThrow('账号已变化')
  // Still the one call from the successful run above.
  expect(needs.patchDraft).toHaveBeenCalledOnce()
})

const [chosen, other] = [idOf('a'), idOf('b')]
/**
 * `created_at` counts seconds; the dialog multiplies it by 1000 before formatting.
 */
const listed = { items: [chosen, other].map(id => ({ id, title: '题', content: '文', created_at: 1 })) }

/** The history dialog with these answers of the cloud, and a pending request for a variant of the entry `pending`. */
function setUp(answers: unknown[], pending?: string, state: Partial<WorkflowState> = {}) {
  // The bench starts with an empty copy unless `state` brings one.
  const bench = textBench(state)
  const storage = memoryStorage()
  // The record lies under the prefix followed by the user id 'u'. Its key is recognisable, so a
  // test can count how often the old order goes out again.
  if (pending) storage.entries.set(`${fissionPrefix}u`, JSON.stringify({ id: pending, variant: 2, key: 'old-key-1' }))
  // One queue serves the list, the deletion, the look-up and the order, so `answers` must follow
  // the order of calls across all four.
  const answer = <Answer>() => nextOf<Answer>(answers)
  const keys: string[] = []
  const variants = createVariants({
    userId: 'u',
    storage,
    textRequest: answer,
    fromHistory(id, variant, key) {
      // The record must be stored before the order goes out. Otherwise an order whose answer got
      // lost could not be looked up later.
      expect(JSON.parse(storage.get(`${fissionPrefix}u`) ?? '')).toEqual({ id, variant, key })
      keys.push(key)
      return answer()
    },
    keep: text => keepInHistory(bench.work, text),
  })
  const cloud = { copyHistory: answer, deleteCopyHistory: answer }
  // Read at the time of asking, so a test may still change the bench's reply after `setUp`.
  const ask = async () => bench.agrees
  return { bench, storage, keys, history: createCopyHistory({ ...bench.work, cloud, variants, ask }) }
}

test('an entry is taken as it stands, and what it replaces goes to the history', async () => {
  const copyIntent = { path: '/v1/text/generate', kind: 'copy', body: {} } as const
  const { bench, history } = setUp([listed, listed], undefined, { copy: '手写 13800000000', copyIntent })
  // The second round takes the text that is already the copy. Nothing is replaced then, so the
  // shared history still holds one entry.
  for (const copy of ['文', '文']) {
    await history.open()
    history.select(chosen)
    await history.take()
    await vi.waitFor(() => expect([bench.state.copy, bench.shared]).toEqual([copy, ['手写 13800000000']]))
    expect(history.store.read().open).toBe(false)
  }
})

test('a save that fails keeps its entry on this machine, and the list is shown all the same', async () => {
  const copyHistory = ['一', '二'].map(id => ({ id, title: id, content: id, createdAt: '' }))
  const { bench, history } = setUp([listed], undefined, { copyHistory })
  // Only the save of '二' fails; '一' moves to the shared history and leaves the workflow state.
  bench.refused = '二'
  await history.open()
  expect([bench.shared, own(bench.state)]).toEqual([['一'], ['二']])
  // The error stands beside the items instead of replacing them, and `loading` has ended.
  expect(history.store.read()).toMatchObject({ ...listed, error: '本机旧文案迁移未完成：云端 500', loading: false })
})

describe('a variant', () => {
  // `fresh` answers an order directly, while `earlier` is the same kind of text wrapped as the
  // result of a look-up.
  const [fresh, earlier, open, blocked] = [
    written('新'),
    succeeded(written('旧')),
    { status: 'pending' },
    '请先核对上一次',
  ]

  // Whose variant is open, what the cloud says, the history (its first is the copy), the notice, whether a record
  // stays, and how often the open order goes out again.
  test.each<[string, string | undefined, unknown[], string[], string, boolean, number?]>([
    ['fails', undefined, [refusal(503)], [], '云端 503', true],
    ['can’t be paid', undefined, [refusal(402)], [], '云端 402', false],
    ['was written meanwhile', chosen, [earlier], ['旧'], '', false],
    ['has failed meanwhile', chosen, [{ status: 'failed' }], [], '上次文案裂变失败', false],
    ['is still being written', chosen, [succeeded({})], [], '仍在处理中', true],
    ['has not arrived yet', chosen, [refusal(404), fresh], ['新'], '', false, 1],
    ['arrives late', chosen, [refusal(404), refusal(503), earlier], ['旧'], '', false, 1],
    ['lost its entry elsewhere', chosen, [refusal(404), refusal(404)], [], '云端 404', false, 1],
    ['cannot be looked up', chosen, [refusal(503)], [], '无法确认', true],
    ['of another entry was written', other, [earlier, fresh], ['新', '旧'], '已写好，存入了“历史文案”', false],
    ['of another entry has failed', other, [{ status: 'failed' }, fresh], ['新'], '', false],
    ['of another entry never arrived', other, [refusal(404), fresh], ['新'], '', false],
    ['of another entry is still being written', other, [open], [], blocked, true],
  ])('%s', async (_, pending, said, kept, notice, stays, again = 0) => {
    // The list is read first, at opening. In 'has not arrived yet' the calls then run: look-up
    // refused with 404, order repeated under the old key, fresh text received.
    const answers = [listed, ...said]
    const { bench, storage, keys, history } = setUp(answers, pending)
    await history.open()
    history.select(chosen)
    await history.vary()
    // The copy becomes the first kept text, or stays '' when none came. The empty queue proves
    // that every scripted call was made.
    expect([bench.history(), bench.state.copy, answers]).toEqual([new Set(kept), kept[0] ?? '', []])
    expect(notices()).toEqual(notice ? [expect.stringContaining(notice)] : [])
    // The single entry in storage is the record. It stays as long as the outcome is unknown, as
    // after a 503, and goes once the request has ended, as after a 402.
    expect(storage.entries.size === 1).toBe(stays)
    // A 404 for the chosen entry repeats the order under its old key. For another entry the old
    // record is dropped, and the new order gets a key of its own.
    expect(keys.filter(key => key === 'old-key-1')).toHaveLength(again)
    // The dialog closes when a text has come and stays open for another try when none has.
    expect(history.store.read().open).toBe(kept.length === 0)
  })

  // Whose variant is open, what the cloud says when it is given up, the notice then, the history, whether it stays open.
  test.each<[string, string, unknown, string, string[], boolean]>([
    ['never ends', chosen, open, '已放弃原请求，可以重新生成', [], false],
    ['of another entry never ends', other, open, '已放弃原请求，可以重新生成', [], false],
    ['has come by now', chosen, earlier, '原请求的文案已写好，存入了“历史文案”', ['旧'], false],
    ['can’t be looked up', chosen, refusal(503), '原请求还不能放弃，请稍后再试', [], true],
  ])('that %s is given up', async (_, pending, said, notice, kept, stays) => {
    // After the list come two look-ups: `open` answers the press, `said` the attempt to give up.
    // The list is read again only if the request was really dropped.
    const answers = [listed, open, said, ...(stays ? [] : [listed])]
    const { bench, storage, history } = setUp(answers, pending)
    await history.open()
    history.select(chosen)
    await history.vary()
    // The notice's action starts the giving up and hands back nothing to await, so the checks
    // below wait for its traces.
    toastStore.read()[0]?.action?.run()
    await vi.waitFor(() => expect([notices(), answers]).toEqual([[notice], []]))
    await vi.waitFor(() => expect(history.store.read()).toMatchObject({ loading: false, varying: false }))
    expect([bench.history(), storage.entries.size === 1]).toEqual([new Set(kept), stays])
    // The selection survives the new reading of the list; `waiting` is cleared only together with
    // the record.
    expect(history.store.read()).toMatchObject({ selected: chosen, waiting: stays ? pending : null })
  })

  test('that another screen is sending is neither taken for lost nor given up', async () => {
    // The second answer never settles, so this order remains in the middle of being sent.
    const { storage, keys, history } = setUp([listed, () => new Promise(() => {}), listed])
    await history.open()
    history.select(chosen)
    // Not awaited, because it never ends.
    void history.vary()
    await vi.waitFor(() => expect(keys).toHaveLength(1))
    const { key } = JSON.parse(storage.get(`${fissionPrefix}u`) ?? '')
    // As the table above shows, a 404 for another entry's variant normally lets a new order go
    // out. The fresh text lies ready to show if that happened.
    const next = setUp([listed, refusal(404), written('新')], other)
    // Replaces the record from `setUp` by one with the key that is still being sent.
    next.storage.entries.set(`${fissionPrefix}u`, JSON.stringify({ id: other, variant: 1, key }))
    await next.history.open()
    next.history.select(chosen)
    await next.history.vary()
    toastStore.read()[0]?.action?.run()
    await vi.waitFor(() => expect(notices()).toEqual(['原请求还不能放弃，请稍后再试']))
    // No order went out and the record is still there, even after the attempt to give up.
    expect([next.keys, next.storage.entries.size]).toEqual([[], 1])
  })

  test('that is open is what the dialog opens on', async () => {
    // The first press gets the 503 and leaves the record, so the second opening selects the entry
    // again. The second press gets the text and clears the record, so the third opening selects
    // nothing.
    const { history } = setUp([listed, refusal(503), listed, earlier, listed], other)
    await history.open()
    expect(history.store.read()).toMatchObject({ selected: other, waiting: other })
    await history.vary()
    history.close()
    await history.open()
    expect(history.store.read()).toMatchObject({ selected: other, waiting: other })
    await history.vary()
    await history.open()
    expect(history.store.read()).toMatchObject({ selected: null, waiting: null })
  })

  test('that is being offered as the program ends is offered again at the next press', async () => {
    const { bench, storage, history } = setUp([listed, fresh])
    // The offer to replace the copy is never answered, as when the program ends with the question
    // on the screen.
    vi.spyOn(bench.work.workflow, 'requestCopyReplacement').mockReturnValue(new Promise(() => {}))
    await history.open()
    history.select(chosen)
    void history.vary()
    await vi.waitFor(() => expect(own(bench.state)).toEqual(['新']))
    // The text is already kept, yet the record must outlast the offer, or the next press would
    // order another text.
    expect(JSON.parse(storage.get(`${fissionPrefix}u`) ?? '')).toMatchObject({ id: chosen })
  })

  test('that cannot be stored is not ordered', async () => {
    const { storage, keys, history } = setUp([listed])
    // With the storage full the record can't be written, and without a record no order may go out.
    storage.full = true
    await history.open()
    history.select(chosen)
    await history.vary()
    expect([keys, notices()]).toEqual([[], ['无法保存裂变请求，请检查本地存储后重试']])
  })

  test('that is open keeps its entry from being deleted', async () => {
    // A single `{}` for two deletions: only that of `other` reaches the cloud, while `chosen` is
    // turned down beforehand.
    const { history } = setUp([listed, {}], chosen)
    await history.open()
    for (const id of [chosen, other]) {
      history.askToDelete(id)
      await history.remove()
    }
    // `toDelete` is cleared after the refusal, too, so the question doesn't stay open.
    expect(history.store.read()).toMatchObject({ items: [{ id: chosen }], toDelete: null })
    expect(notices()).toEqual(['请先核对这条文案的裂变请求，再删除历史'])
  })
})
