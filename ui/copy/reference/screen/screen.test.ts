/*
 * Tests the reference screen as a whole, through the operations that its parts use, against mocked
 * cloud calls and a workflow held in memory. `setUp` builds a new screen per test; a test then
 * overrides single cloud answers to make them slow, failing or endless, and checks the screen's
 * state, the project's state, the calls sent and the toasts shown. Time is faked, so waits pass
 * only when a test advances them. Much of what is checked concerns order: which answer may still
 * change the screen after the user has moved on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import type { CopyGeneration } from '#common/cloud/answers/texts.ts'
import { pause } from '#common/waiting.ts'
import { signedInWorkflowState, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import type { ReferenceTopic } from '../../library/topics.ts'
import { refusal } from '../../requests/fixture.ts'
import { KEPT_IN_HISTORY, keepInHistory, type TextGeneration } from '../../requests/index.ts'
import type { TopicPage, TopicSearch } from '../search/topic-search.ts'
import { createReferenceScreen } from './index.ts'
import type { ReferenceNeeds } from './state.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // The toast store outlives a test, and leftover notices would appear in the next one's
  // `notices()`.
  dismissAllToasts()
})

const LINK = 'https://www.douyin.com/video/1234567890'
const notices = () => toastStore.read().map(({ text }) => text)
/**
 * With an empty `sourceCopy` and no `libraryId`, a card has to be transcribed before its text can
 * be used. All cards share one link and differ by their id.
 */
const video = (id: string, likesCount = 1): ReferenceTopic => ({
  id,
  sourceKey: `douyin:${id}`,
  title: `标题${id}`,
  likes: '',
  likesCount,
  sourceCopy: '',
  sourceUrl: LINK,
})
const pageOf = (...items: ReferenceTopic[]): TopicPage => ({ items, receiptId: 'r', hasMore: true })
/**
 * For calls that must stay open: what a test sees change afterwards can't have come from their
 * answer.
 */
const never = () => new Promise<never>(() => {})

function setUp(start: Partial<WorkflowState> = {}) {
  // `agrees` is the user's reply when asked whether the current copy may be replaced; tests flip
  // it to refuse.
  const project = { state: { ...signedInWorkflowState, ...start }, agrees: true }
  const cloud = {
    searchTopics: vi.fn<TopicSearch['searchTopics']>(async () => pageOf(video('1'))),
    searchHistory: vi.fn<TopicSearch['searchHistory']>(async () => []),
    extractWithReceipt: vi.fn<ReferenceNeeds['extractWithReceipt']>(async () => ({ id: 't', transcript: '原  话' })),
    libraryDetail: vi.fn(async () => ({ clean_script: ' ', transcript: '转写' }) as LibraryItem),
    copyStructures: vi.fn<ReferenceNeeds['copyStructures']>(async () => ({ items: [] })),
    run: vi.fn<TextGeneration['run']>(async kind => ({ id: 'g', kind, text: '新稿' })),
    fromSource: vi.fn<TextGeneration['fromSource']>(async ({ source_kind: kind, source_id: id, ...how }) => {
      // Echoes the request's action and structure, so that the result shows what was asked for.
      // The title is deliberately unlike the card's, which makes visible whose title ends up on
      // the copy.
      return { id: 'g', text: '新稿', ...how, source: { kind, id, version: 1, title: '云端' } } as CopyGeneration
    }),
    openCopy: vi.fn(async () => {}),
    moveHistory: vi.fn(async () => {}),
  }
  const update: ReferenceNeeds['workflow']['update'] = change => {
    project.state = typeof change === 'function' ? change(project.state) : { ...project.state, ...change }
  }
  const read = () => project.state
  const screen = createReferenceScreen({
    // The real `keepInHistory` runs here on the project's state, so tests can look for written
    // copies in `copyHistory`.
    keep: written => keepInHistory({ workflow: { read, update }, flush: async () => {} }, written),
    ...cloud,
    userId: 'u',
    isPreview: false,
    topics: cloud,
    texts: () => cloud,
    industries: () => [],
    library: { searchLibraryForKeyword: async () => null, searchLibraryTopics: never },
    storage: { getItem: () => null, setItem() {} },
    workflow: {
      read,
      update,
      isTextTaskBusy: () => false,
      // Applies the change at once or not at all, and reports which, as the hand-over relies on
      // this result to decide whether to open the copy page.
      async requestCopyReplacement(_, apply) {
        if (project.agrees) update(apply)
        return project.agrees
      },
    },
  })
  return {
    screen,
    read: screen.store.read,
    cloud,
    project,
    // Read anew at each call, because searches replace the cards and a fetched text is added to
    // them.
    card: () => screen.store.read().results.items[0] as ReferenceTopic,
  }
}

test('an answer that comes after the user has moved on is dropped, and the keyword can be continued', async () => {
  const { screen, read, cloud, project } = setUp()
  cloud.searchTopics.mockImplementationOnce(() => pause(5000).then(() => pageOf(video('late'))))
  const slow = screen.submitSearch('花')
  // Lets the waiting promises run without any time passing, so that the search is under way when
  // it is stopped.
  await vi.advanceTimersByTimeAsync(0)
  screen.stopWaiting()
  expect([read().pending, read().error, project.state.industryStatus]).toEqual(['花', '', 'idle'])
  await screen.submitSearch('草')
  // The answer for 花 arrives now, after 草 has been shown, and must not replace it.
  await vi.advanceTimersByTimeAsync(5000)
  await slow
  expect(read().results).toMatchObject({ keyword: '草', items: [{ id: '1' }] })

  await screen.submitSearch('树')
  await screen.chooseHistoryEntry('草')
  // Three calls for 花, 草 and 树: going back to 草 shows its kept results and sends no fourth.
  expect([read().results.keyword, cloud.searchTopics.mock.calls.length]).toEqual(['草', 3])
})

test('a keyword copied from a spreadsheet is searched for without its tabs', async () => {
  const { screen, read, cloud } = setUp()
  await screen.searchFor('面包\t店\t')
  expect([cloud.searchTopics.mock.lastCall?.[0], read().results.keyword]).toEqual(['面包 店', '面包 店'])
})

test('a search that never ends is given up with a sentence', async () => {
  const { screen, read, cloud, project } = setUp()
  cloud.searchTopics.mockImplementation(never)
  void screen.searchFor('花')
  // 210 seconds are enough for the screen to give up. The keyword stays pending, so the search can
  // be continued, and the signal passed to the cloud is aborted.
  await vi.advanceTimersByTimeAsync(210_000)
  expect(read()).toMatchObject({ error: '搜索等待超时，重新点击将查询原请求', pending: '花', typed: '花' })
  expect([project.state.industryStatus, cloud.searchTopics.mock.lastCall?.[1].aborted]).toEqual(['error', true])
})

test('only a search that may have begun can be continued', async () => {
  const { screen, read, cloud } = setUp()
  // The first search meets the 500 and its continuation the 402. After the 500 the keyword remains
  // pending; the 402 clears it, leaving nothing to continue.
  cloud.searchTopics.mockRejectedValueOnce(refusal(500)).mockRejectedValueOnce(refusal(402))
  await screen.searchFor('花')
  expect(read()).toMatchObject({ error: '云端 500', pending: '花' })
  screen.openLibrary('')
  await screen.searchFor(read().pending)
  expect(read()).toMatchObject({ error: '云端 402', pending: '', libraryOpen: false })
})

test.each(['search', 'append'])('writing from a card leaves no %s waiting for ever', async what => {
  const { screen, read, cloud, project, card } = setUp()
  await screen.submitSearch('花')
  cloud.searchTopics.mockImplementation(never)
  // Not awaited, as neither call would return. The endless answer can't reset the state either, so
  // starting to write has to do it.
  void (what === 'search' ? screen.submitSearch('草') : screen.appendTopics())
  await screen.actOnTopic(card(), 'rewrite')
  expect([read().appending, project.state.industryStatus, read().result?.kind]).toEqual([false, 'done', 'source'])
})

test('the work that the user writes from isn’t lost to the results of a search, which waits to be continued', async () => {
  const { screen, read, cloud, card } = setUp()
  await screen.submitSearch('花')
  // The search would answer after one second, in the middle of the five that the transcript takes.
  // If its results were accepted, the card being written from would vanish.
  cloud.searchTopics.mockImplementationOnce(() => pause(1000).then(() => pageOf(video('2'))))
  cloud.extractWithReceipt.mockImplementationOnce(() => pause(5000).then(() => ({ id: 't', transcript: '慢慢来' })))
  void screen.submitSearch('草')
  void screen.actOnTopic(card(), 'rewrite')
  // Checked without an await in between: the waits must show as soon as the user has clicked.
  expect(read()).toMatchObject({ fetching: '1', rewriteWait: 'expanded', pending: '草' })
  await vi.advanceTimersByTimeAsync(5000)
  expect(read()).toMatchObject({ result: { kind: 'source' }, results: { keyword: '花' }, pending: '草' })
})

test('appending continues the search and adds each work once, in the order of likes', async () => {
  const { screen, read, cloud } = setUp()
  await screen.submitSearch('花')
  // Of these three cards, 1 is already listed and 2 comes twice, so the first append adds one card
  // and the second none. With 9 likes against 1, the added card moves to the front.
  cloud.searchTopics.mockResolvedValue(pageOf(video('1'), video('2', 9), video('2', 9)))
  await screen.appendTopics()
  await screen.appendTopics()
  // The receipt of the page before is sent along, which makes this a continuation and not a new
  // search.
  expect(cloud.searchTopics.mock.lastCall?.[2]).toBe('r')
  expect(read().results.items.map(({ id }) => id)).toEqual(['2', '1'])
  expect(notices()).toEqual(['已追加 1 条新文案', '暂无更多新文案'])
})

test('a link that is still being transcribed blocks others', async () => {
  const { screen, read, cloud, project } = setUp()
  // This failure means that the transcript is still being made, so the link stays pending and can
  // be asked for again.
  cloud.extractWithReceipt.mockRejectedValueOnce(new Error('视频文案仍在提取，请稍后再次打开'))
  await screen.submitSearch(`看看 ${LINK} 复制打开`)
  await screen.submitSearch('https://v.douyin.com/other/')
  expect(notices()).toEqual(['请先点击继续查询原结果，确认上一条链接的提取状态'])
  await screen.searchFor(read().pending)
  // Both calls carry the first link: the other one was turned away with a notice and never sent.
  expect(cloud.extractWithReceipt.mock.calls).toEqual([[LINK], [LINK]])
  // The copy keeps its two spaces, while the title made from it is put on one line with a single
  // space.
  expect(project.state).toMatchObject({ copy: '原  话', copyTitle: '原 话', copyLabel: '视频文案提取' })
})

test('a link to no work is told apart from a busy service, and what follows a link is not sent', async () => {
  const { screen, read, cloud } = setUp()
  for (const link of ['https://www.xiaohongshu.com/explore/1', 'https://www.douyin.com/user/MS4wLjABAAAA']) {
    await screen.submitSearch(`看看 ${link}`)
    expect(read().error).toBe('请粘贴有效的抖音或视频号作品链接')
  }
  await screen.submitSearch(`${LINK}?share=1，复制打开`)
  // One call in all, so the two links above were refused without asking the cloud, and the third
  // was cut before its query and the words after it.
  expect(cloud.extractWithReceipt.mock.calls).toEqual([[LINK]])
})

test('a video is transcribed once, also after a failure, and its structure is asked for first', async () => {
  const { screen, read, cloud, project, card } = setUp()
  await screen.submitSearch('花')
  cloud.extractWithReceipt.mockRejectedValueOnce(new Error('忙'))
  await screen.actOnTopic(card())
  expect(read().cardErrors).toEqual({ 1: '忙' })
  // The card is already expanded, but after a failure a second click fetches again instead of
  // hiding the text.
  await screen.actOnTopic(card())
  cloud.copyStructures.mockRejectedValue(new Error())
  await screen.actOnTopic(card(), 'structured')
  // `actOnTopic` doesn't wait for the list of structures, so its promises need a turn before the
  // result can be seen.
  await vi.advanceTimersByTimeAsync(0)
  // Two calls are the failed one and its repetition; the third action reuses the card's text and
  // receipt. The five structures are the built-in ones, used because the cloud's list failed.
  expect([cloud.extractWithReceipt.mock.calls.length, read().structures.length]).toEqual([2, 5])
  expect(notices()).toEqual(['获取结构类型失败'])

  const source = read().structureSource ?? expect.unreachable()
  // Two clicks at once: the first sets `generating` before it awaits anything, so the second
  // returns and only one text is written.
  await Promise.all([1, 2].map(() => screen.generateFromReference(source, 'structured', 'reveal')))
  const body = {
    source_kind: 'extraction',
    source_id: 't',
    source_version: 1,
    action: 'structured',
    structure_type: 'reveal',
  }
  expect(cloud.fromSource.mock.calls).toEqual([[body]])
  await screen.confirmGeneratedCopy()
  // The title is the card's and not the cloud's 云端, and the name 揭秘型 is looked up from the key
  // `reveal` in the built-in list.
  expect(project.state).toMatchObject({ copyTitle: '标题1', copyLabel: 'ORIGINAL · 揭秘型', copyIntent: { body } })
})

test('a text that is slow to come blocks no card that was found since, and is kept', async () => {
  const { screen, read, cloud, card } = setUp()
  const slowly = <Answer>(answer: Answer) => pause(5000).then(() => answer)
  await screen.submitSearch('花')
  cloud.extractWithReceipt.mockImplementationOnce(() => slowly({ id: 't', transcript: '慢慢来' }))
  void screen.actOnTopic(card(), 'rewrite')
  // Moving on ends the visible wait at once, though the transcript of card 1 is still on its way.
  screen.changeIndustry()
  expect(read()).toMatchObject({ fetching: null, rewriteWait: null })

  cloud.searchTopics.mockResolvedValueOnce(pageOf(video('2')))
  await screen.submitSearch('草')
  cloud.extractWithReceipt.mockImplementation(never)
  void screen.actOnTopic(card(), 'rewrite')
  await vi.advanceTimersByTimeAsync(5000)
  // The text of card 1 has come by now. Its cleanup must leave `fetching` alone, since that
  // belongs to card 2.
  expect(read()).toMatchObject({ fetching: '2', rewriteWait: 'expanded' })

  // The next results come while a card of the last ones is being opened: its text is no longer waited for.
  screen.stopWaiting()
  cloud.searchTopics.mockImplementationOnce(() => slowly(pageOf(video('3'))))
  void screen.submitSearch('树')
  await vi.advanceTimersByTimeAsync(1000)
  cloud.extractWithReceipt.mockImplementationOnce(() => slowly({ id: 't', transcript: '太晚' }))
  // Opening a card without an action doesn't cancel the running search, unlike a rewrite. The
  // search has four seconds left and the card's text five, so the results come first.
  void screen.actOnTopic(card())
  await vi.advanceTimersByTimeAsync(4000)
  expect(read()).toMatchObject({ fetching: null, rewriteWait: null, results: { keyword: '树' } })
  void screen.actOnTopic(card(), 'rewrite')
  await vi.advanceTimersByTimeAsync(5000)
  // The text of card 2 arrived one second into this wait. It neither clears the wait of card 3 nor
  // starts any writing.
  expect([read().fetching, cloud.fromSource.mock.calls]).toEqual(['3', []])

  await screen.chooseHistoryEntry('花')
  // The late transcript was stored with its card although the rewrite had been dropped, so it is
  // there when the earlier results are shown again.
  expect(read().results).toMatchObject({ receiptId: 'r', hasMore: true, items: [{ sourceCopy: '慢慢来' }] })
  expect(cloud.fromSource).not.toHaveBeenCalled()
  cloud.extractWithReceipt.mockResolvedValue({ id: 't', transcript: '慢慢来' })
  cloud.fromSource.mockImplementation(never)
  void screen.actOnTopic(card(), 'rewrite')
  await vi.advanceTimersByTimeAsync(0)
  // The wait goes on from fetching into writing, which never ends here.
  expect(read()).toMatchObject({ generating: true, rewriteWait: 'expanded' })
})

test('a copy of the library is used by its transcript where nothing was edited, and only where it may be', async () => {
  const { screen, cloud, project } = setUp()
  // The library hasn't said that this copy may be referenced, so the rewrite is refused before
  // anything is fetched.
  const card = { ...video('1'), libraryId: 'l' }
  await screen.actOnTopic(card, 'rewrite')
  expect([notices(), cloud.fromSource.mock.calls]).toEqual([['该作品尚无提取文案，不能用于二创'], []])
  await screen.actOnTopic({ ...card, libraryCanReference: true }, 'original')
  // The edited script of the mocked library copy is only a space, which counts as empty, so the
  // transcript is taken.
  expect(project.state).toMatchObject({ copy: '转写', copyTitle: '标题1', copyLabel: '直接使用原文' })
})

test('a written copy stays on offer when the old one is kept, or put back after a failure', async () => {
  // `copyUseContext` is false on purpose: a restore that fell back to true for any falsy value
  // would fail here.
  const old = { copy: '旧稿', title: '旧题', copyUseContext: false, coverBrief: '旧封面', coverAutomatic: false }
  const { screen, read, cloud, project } = setUp(old)
  project.agrees = false
  // The user refuses to replace the old copy with the transcript, which leaves the link on the
  // screen, as `rewriteExtraction` needs it.
  await screen.submitSearch(LINK)
  // Sixty characters, to exceed the 48 that a title may have, and different from the received
  // text, so that the source counts as edited.
  screen.set({ transcript: '字'.repeat(60) })
  await screen.rewriteExtraction()
  await screen.confirmGeneratedCopy()
  project.agrees = true
  // The replacement goes through and only opening the page fails, so the old copy has to be put
  // back.
  cloud.openCopy.mockRejectedValueOnce(new Error())
  await screen.confirmGeneratedCopy()
  expect(project.state).toMatchObject({ ...old, copyGeneration: undefined })
  expect(notices()).toEqual(['进入文案编辑失败，请重试'])
  expect(read().result?.generation.source).toMatchObject({
    title: `${'字'.repeat(48)}...`,
    text_kind: 'edited_transcript',
    platform: 'www.douyin.com',
    source_id: '1234567890',
  })
})

test('a written copy that is not taken now waits in the history, and one that is taken leaves it', async () => {
  const { screen, read, cloud, project, card } = setUp({ copy: '旧稿' })
  await screen.submitSearch('花')
  await screen.actOnTopic(card(), 'rewrite')
  // The copy is in the history while its dialog is still open, so it isn't lost if the user never
  // answers.
  expect(project.state.copyHistory).toMatchObject([{ id: 'g', content: '新稿' }])
  expect(cloud.moveHistory).not.toHaveBeenCalled()
  screen.leaveGeneratedCopy()
  expect(cloud.moveHistory).toHaveBeenCalledOnce()
  expect([read().result, project.state.copy, notices()]).toEqual([null, '旧稿', [KEPT_IN_HISTORY]])
  // Leaving the dialog doesn't add the copy a second time.
  expect(project.state.copyHistory).toHaveLength(1)
  await screen.actOnTopic(card(), 'rewrite')
  await screen.confirmGeneratedCopy()
  // The mock gives both copies the id `g`, and taking one removes the entries of that id from the
  // history.
  expect(project.state).toMatchObject({ copy: '新稿', copyHistory: [] })
})

test('the history is asked when the typing rests, and the highlight stays on its entry', async () => {
  const { screen, read, cloud } = setUp({ industry: '花店' })
  screen.readHistory()
  cloud.searchHistory.mockResolvedValueOnce(['花艺', '草'])
  screen.set({ historyOpen: true, typed: '华' })
  // Shorter than the 260 ms of the debounce, so the next change restarts it and 华 is never asked
  // for.
  await vi.advanceTimersByTimeAsync(200)
  screen.set({ typed: '花 ' })
  // The list holds only 花店, taken from the project's industry, so the step lands on index 0.
  screen.moveHighlight(-1)
  await vi.advanceTimersByTimeAsync(260)
  expect(cloud.searchHistory.mock.calls).toEqual([['花']])
  // The cloud's 花艺 comes in before 花店, and the highlight follows its keyword from 0 to 1. 草
  // doesn't match the typed text and is left out.
  expect(read()).toMatchObject({ history: ['花艺', '花店'], highlight: 1, historyStatus: 'ready' })
})
