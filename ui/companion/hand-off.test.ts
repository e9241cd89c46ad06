/*
 * Tests how a calendar topic becomes a project or an article, how finished work flows back to its
 * topic, and how a conversation with the mentor opens. Most tests run on setUp, whose fake cloud,
 * article store and calendar state last for one test, so a second start meets what the first one
 * left. Their requests pass through one function that logs the name and can run a planted failure,
 * which lets a test cut the sequence at a named step and look at what remains.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  type CompanionState,
  type CompanionTopic,
  type CreationLink,
  emptyCompanionState,
  variantOf,
} from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { fakeAccount } from '#ui/creation/cloud/fixture.ts'
import { readProjectDraft } from '#ui/creation/model/projects/drafts.ts'
import { idOf, projectOf } from '#ui/creation/model/workflow/fixture.ts'
import { CloudFailure, storageWith } from '#ui/creation/workspace/fixture.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import type { HandOffNeeds } from './hand-off.ts'
import { chatWithMentor, createOutputs, createStart, finishedVideoOutputs } from './hand-off.ts'

const topic = {
  id: 't',
  title: '面团为什么要醒',
  angle: '讲给新手',
  goal: '建立信任',
  prompt: '一分钟',
  version: 2,
  copy: '',
  referenceText: '',
  outputs: [],
} as unknown as CompanionTopic
/**
 * The text expected from the topic above: title, angle, labelled goal and prompt, one per line.
 * Tests compare it whole, so a change to the topic must be made here too.
 */
const brief = '面团为什么要醒\n讲给新手\n内容要求：建立信任\n一分钟'

/** A signed-in user with one topic, and a fake cloud and store that record the requests. */
function setUp(more: Partial<CompanionTopic> = {}) {
  const account = fakeAccount()
  const { storage } = storageWith()
  const state: CompanionState = { ...emptyCompanionState(), topics: [{ ...topic, ...more }] }
  const cloud = new Map<string, CreationProject>()
  const articles = new Map<string, object>()
  const calls: string[] = []
  const opened: unknown[] = []
  // Hooks by request name. A hook may throw to break the request off, or do something else in the
  // middle of it, such as switching the account.
  const trouble: Record<string, (() => unknown) | undefined> = {}
  // Two separate answers: "waits" is what start's caller reports, "isThere" is what the workspace
  // reports while a project is opening.
  const user = { waits: true, isThere: true }
  let ids = 0

  // The name is logged first and the hook runs before the fake changes its data, so a request that
  // fails still counts as a call but leaves nothing behind.
  async function happen(what: string) {
    calls.push(what)
    await Promise.resolve()
    trouble[what]?.()
  }
  const project = async (id: string) => {
    await happen('project')
    const found = cloud.get(id)
    // A deleted project shows itself as a 404, which the code under test has to tell from other
    // failures.
    if (!found) throw new CloudFailure(404, '项目不存在')
    return found
  }
  const needs: HandOffNeeds = {
    session: account.getSession,
    async operation(action, ...[input]) {
      await happen(action)
      if (action === 'record_outputs') {
        // The new list replaces whatever the topic had from this project and leaves the outputs of
        // other projects alone. An empty list therefore clears the project's outputs.
        const { outputs, projectId } = input as unknown as { outputs: CompanionTopic['outputs']; projectId: string }
        const recorded = outputs.map(output => ({ ...output, projectId }))
        state.topics = state.topics.map(each => ({
          ...each,
          outputs: [...each.outputs.filter(output => output.projectId !== projectId), ...recorded],
        }))
        // A clone, so that the caller holds a snapshot and does not see later changes to the
        // fake's state.
        return structuredClone(state)
      }
      const { replaces, ...creation } = input as unknown as CreationLink & { replaces?: string }
      const isSame = (link: CreationLink) => link.target === creation.target && variantOf(link) === variantOf(creation)
      // The newest link for the same target and variant is the one that counts; "copy" and its
      // rewrite are thus kept apart.
      const stored = state.creationLinks.findLast(isSame)
      // A new link is added when there is none, or when the caller replaces the one stored now. If
      // P1 is stored and P2 replaces P1, P2 is added; the same request again finds P2 as the
      // newest and adds nothing.
      if (!stored || stored.projectId === replaces) state.creationLinks.push({ ...creation, phase: 'prepared' })
      else if (action === 'link_creation') stored.phase = 'ready'
      return structuredClone(state)
    },
    articles: (async (operation: string, fields: { articleId?: string; creationId?: string; patch?: object }) => {
      await happen(operation)
      const id = fields?.articleId ?? fields?.creationId ?? ''
      if (operation === 'state') return { tasks: [{ articleId: 'written', result: { blocks: [{}] } }] }
      // Creating an article that exists keeps its content, so a repeated start may ask again
      // without harm.
      if (operation === 'create') articles.set(id, articles.get(id) ?? { title: '未命名文章', blocks: [] })
      if (operation === 'save') articles.set(id, { ...articles.get(id), ...fields.patch })
      // Stands after "create", which makes the article it asks for; reading an unknown id ends
      // here.
      if (!articles.has(id)) throw new Error('文章不存在')
      return { articleId: id, revisionId: `${id}-1`, ...articles.get(id) }
    }) as HandOffNeeds['articles'],
    projects: {
      project,
      async create(mode, id, name = '') {
        await happen('create')
        // Repeating a create with the same id returns the project made before. One create logs two
        // names, "create" and then "project".
        cloud.set(id, cloud.get(id) ?? projectOf({ id, mode, name }))
        return project(id)
      },
    },
    workspace: {
      flush: async () => null,
      async selectProject(id) {
        const found = await project(id)
        // The draft comes from local storage and not from the cloud project, so what a test writes
        // with draft() is what gets opened.
        return { ...found, draft: readProjectDraft(storage, account.ownerId, id) ?? {} }
      },
      // Passes a function rather than a value, so the answer is read at the moment it is asked
      // for.
      whileOpening: (_, open) => open(() => user.isThere),
    },
    storage: Object.assign(Object.create(storage), { ready: Promise.resolve(), settled: () => happen('settled') }),
    navigate: async place => void opened.push(place),
    // Predictable ids in the shape of a UUID: the first begins with 00000001, the second with
    // 00000002.
    newId: () => `${String(++ids).padStart(8, '0')}-0000-4000-8000-000000000000`,
  }
  const start = createStart(needs)
  return {
    account,
    state,
    cloud,
    articles,
    calls,
    opened,
    trouble,
    user,
    needs,
    ...createOutputs(needs),
    // Takes the topic from the state at the time of the call, since recording outputs replaces the
    // topic object.
    start: (target: CreationTargetId, variant?: 'rewrite') =>
      start(state.topics[0] ?? topic, target, () => user.waits, variant),
    draftOf: (target: CreationTargetId) => {
      const link = state.creationLinks.findLast(each => each.target === target)
      return readProjectDraft(storage, account.ownerId, link?.projectId ?? '')
    },
    // Writes a project's draft straight into storage, as if the user had worked there. Key and
    // schema have to be those that readProjectDraft looks for.
    draft: (id: string, workflow: object) =>
      storage.setItem(
        `morvia-project-draft:v1:${account.ownerId}:${id}`,
        JSON.stringify({ schema: 2, draft: { workflow } }),
      ),
  }
}

test('what breaks off goes on with the same project, and a third press only opens it', async () => {
  const { start, trouble, cloud, calls, state, opened } = setUp()
  // One step fails in each round. The link must stay "prepared" and nothing may open, so that the
  // next press can take up the same project.
  for (const step of ['create', 'settled', 'link_creation']) {
    trouble[step] = () => {
      throw new Error(step)
    }
    await expect(start('creative')).rejects.toThrow(step)
    expect([state.creationLinks[0]?.phase, opened]).toEqual(['prepared', []])
    trouble[step] = undefined
  }
  await start('creative')
  // Empties the log so that it shows the last press alone: the link is ready, hence no create and
  // no link_creation.
  calls.length = 0
  await start('creative')
  expect(calls).toEqual(['reserve_creation', 'project'])
  // Five presses, three of them broken off, have made a single project, the one that the link
  // names.
  expect([...cloud.keys()]).toEqual([state.creationLinks[0]?.projectId])
  expect(opened).toEqual([{ to: '/creative' }, { to: '/creative' }])
})

test.each<CreationTargetId>(['creative', 'digital', 'wechat'])(
  'a topic whose %s was deleted begins anew, once, and with what was written there',
  async target => {
    const { start, state, cloud, articles, opened, draft, draftOf, openOutput } = setUp()
    // A function, because the newest link changes once the topic begins anew.
    const madeFor = () => state.creationLinks.at(-1)?.projectId ?? ''
    await start(target)
    const first = madeFor()
    draft(first, { creationMode: 'digital', copy: '醒面的三个理由' })
    // Both stores are cleared since the target decides which one holds the work. The local draft
    // stays, and the new project can take its text from there.
    cloud.delete(first)
    articles.delete(first)
    expect(await openOutput(target, first, () => true)).toBe(false)
    // The first start replaces the deleted project; the second must find the replacement and make
    // no third.
    await start(target)
    await start(target)
    // The old link remains in the list, still "ready", and the replacement follows it.
    expect(state.creationLinks.map(({ projectId, phase }) => [projectId, phase])).toEqual([
      [first, 'ready'],
      [madeFor(), 'ready'],
    ])
    expect([...cloud.keys(), ...articles.keys()]).toEqual([madeFor()])
    expect(opened.at(-1)).toEqual(opened.at(-2))
    if (target === 'digital') expect(draftOf(target)).toMatchObject({ workflow: { copy: '醒面的三个理由' } })
  },
)

test('an article is given the topic once; what somebody has begun there stays', async () => {
  const { start, trouble, articles, calls, opened } = setUp()
  // The break comes after the article has been created and filled, so the second start meets an
  // article that already has the topic in it.
  trouble.link_creation = () => {
    throw new Error('cut off')
  }
  await expect(start('wechat')).rejects.toThrow('cut off')
  trouble.link_creation = undefined
  await start('wechat')
  const [id, article] = [...articles][0] ?? []
  expect(article).toMatchObject({ title: topic.title, writing: { tab: '自定义', composer: '一分钟', reference: '' } })
  // One save over both starts: a second would overwrite what somebody may have written in the
  // meantime.
  expect(calls.filter(call => call === 'save')).toHaveLength(1)
  expect(opened).toEqual([{ to: '/wechat-growth/$view', params: { view: 'write' }, search: { article: id } }])
})

// Each row gives the target, its variant, the place that opens and the part of the draft that must
// be there. The reference text lands in a different field for each target that takes it, and a
// plain "copy" starts with empty copy.
test.each<[CreationTargetId, 'rewrite' | undefined, object, object]>([
  ['creative', undefined, { to: '/creative' }, { form: { intent: brief, prompt: brief, modelId: '' } }],
  ['store', undefined, { to: '/store-visit' }, { form: { commerce: { description: brief, speechText: '原文' } } }],
  ['digital', undefined, { to: '/copy' }, { workflow: { copy: '原文', copyCreation: { idea: brief } } }],
  ['copy', undefined, { to: '/industry', search: { mode: 'idea' } }, { workflow: { copy: '' } }],
  [
    ...(['copy', 'rewrite', { to: '/industry', search: { mode: 'reference' } }] as const),
    { workflow: { companionReference: { text: '原文', instructions: brief, mode: 'rewrite' } } },
  ],
])('a topic brings its brief along: %s %s', async (target, variant, place, draft) => {
  const { start, opened, draftOf } = setUp({ referenceText: '原文' })
  await start(target, variant)
  expect(opened).toEqual([place])
  expect(draftOf(target)).toMatchObject({ companionTopicId: 't', ...draft })
})

test('the longest title of the calendar fits into what is made from it', async () => {
  // 300 characters go in and 200 are expected, both as the title of an article and as the name of
  // a project.
  const { start, articles, cloud } = setUp({ title: '长'.repeat(300) })
  await start('wechat')
  await start('creative')
  const made = [...articles.values(), ...cloud.values()] as { title?: string; name?: string }[]
  expect(made.map(({ title, name }) => (title ?? name)?.length)).toEqual([200, 200])
})

test('a talking video takes the copy that was written from the same topic', async () => {
  const { start, opened, state, draft, draftOf } = setUp()
  await start('copy')
  // The copy differs from the first result on purpose: the video must take the text as it stands
  // now, not the "初稿" that was generated.
  const written = { copy: '醒面的三个理由', copyCreationResult: { id: 'r1', text: '初稿' } }
  draft(state.creationLinks[0]?.projectId ?? '', written)
  await start('digital')
  expect(opened.at(-1)).toEqual({ to: '/copy' })
  expect(draftOf('digital')).toMatchObject({ workflow: { copy: '醒面的三个理由' } })
})

// The number is how often start may select the project. A user who no longer waits costs no
// selection; one who leaves while it is opening costs one.
test.each<[CreationTargetId, 'waits' | 'isThere', times: number]>([
  ['wechat', 'waits', 0],
  ['creative', 'waits', 0],
  ['creative', 'isThere', 1],
])('a user who has gone on by the time a %s can be opened is not moved, and told where it is', async (...row) => {
  const [target, state, times] = row
  onTestFinished(dismissAllToasts)
  const { start, openOutput, user, opened, needs, state: stored } = setUp()
  const selectProject = vi.spyOn(needs.workspace, 'selectProject')
  user[state] = false
  // False means only that the user was not moved. The work is complete, as the "ready" link shows,
  // and the notice offers the way to it.
  expect(await start(target)).toBe(false)
  expect([opened, selectProject.mock.calls.length, stored.creationLinks[0]?.phase]).toEqual([[], times, 'ready'])
  expect(toastStore.read()).toMatchObject([{ action: { label: '去打开' } }])

  // Opening an existing output obeys the same two answers, so the count doubles: 0 stays 0, and 1
  // becomes 2.
  await openOutput(target, stored.creationLinks[0]?.projectId ?? '', () => user.waits)
  expect([opened, selectProject.mock.calls.length]).toEqual([[], times * 2])
})

test('nothing is made for whoever signs in meanwhile', async () => {
  const { start, trouble, account, state, cloud, opened } = setUp()
  // The account changes during the create request, which still completes. Hence one project
  // exists, but the link stays "prepared" and nothing opens.
  trouble.create = () => account.signIn('b')
  await expect(start('creative')).rejects.toThrow('登录账号已变化，请重新操作')
  expect([state.creationLinks[0]?.phase, cloud.size, opened]).toEqual(['prepared', 1, []])
  await expect(start('xiaohongshu')).rejects.toThrow('小红书创作模块正在规划中，选题已保留')
  account.signIn(null)
  await expect(start('creative')).rejects.toThrow('请先登录')
})

/**
 * A finished video with a job behind it; "more" overrides fields of the output, "asset" those of
 * the file inside it.
 */
const film = (id: string, more = {}, asset = {}) => ({
  role: 'video',
  source_revision: 2,
  job_id: 'j',
  ...more,
  asset: { id, kind: 'video', name: id, created_at: 1, ...asset },
})

test('finished are all videos that a project has made, each once, whichever version it shows now', () => {
  // The project stands at revision 3 and these films at 2 or 1, so age alone excludes none. Left
  // out are the second "a", the film without a job, the image, the unavailable file and the avatar
  // video.
  const outputs = [
    film('a'),
    film('a', { role: 'effects' }),
    film('earlier', { source_revision: 1 }),
    film('source', { role: 'source', source_revision: 1 }),
    film('given', { job_id: null }),
    film('cover', {}, { kind: 'image' }),
    film('gone', {}, { available: false }),
    film('person', { role: 'avatar_video' }),
  ]
  const finished = finishedVideoOutputs(projectOf({ source_revision: 3, outputs }), 'store')
  expect(finished.map(({ id }) => id)).toEqual(['a', 'earlier', 'source'])
})

test('topics follow what their projects have finished; one that is gone takes nothing from the others', async () => {
  const { state, cloud, articles, calls, syncOutputs, draft } = setUp()
  const [film1, copied] = [idOf('1'), idOf('2')]
  const link = { topicId: 't', version: 0, phase: 'ready' } as const
  // The first two links lead to work that no longer exists, and stand first so that their failure
  // would show in the results after them.
  state.creationLinks = [
    { ...link, target: 'wechat', projectId: 'deleted' },
    { ...link, target: 'store', projectId: idOf('9') },
    { ...link, target: 'wechat', projectId: 'written' },
    { ...link, target: 'wechat', projectId: 'by-hand' },
    { ...link, target: 'creative', projectId: film1 },
    { ...link, target: 'copy', projectId: copied },
  ]
  // Both articles have content, but the fake reports a task result just for "written"; the one
  // made by hand yields no output.
  articles.set('written', { blocks: [{}] }).set('by-hand', { blocks: [{}] })
  cloud.set(film1, projectOf({ id: film1, outputs: [film('a')] }))
  // The cloud holds an older result than the local draft set next, and the local one is expected
  // to win.
  cloud.set(copied, projectOf({ id: copied, draft: { workflow: { copyCreationResult: { id: 'old', text: '旧' } } } }))
  draft(copied, { copyCreationResult: { id: 'new', text: '新' } })
  const synced = await syncOutputs(state)
  expect(synced.topics[0]?.outputs.map(({ id, target }) => `${target} ${id}`)).toEqual([
    'wechat written-1',
    'creative a',
    'copy new',
  ])

  calls.length = 0
  // The same object comes back when nothing has changed, and no write reaches the store.
  expect(await syncOutputs(synced)).toBe(synced)
  expect(calls).not.toContain('record_outputs')
})

test('what the user has published stays on its topic when its project has it no longer', async () => {
  // The project now has just "c". Of the earlier outputs, "a" stays because it is published, and
  // "b" goes.
  const project = { projectId: idOf('1'), target: 'creative', status: 'succeeded' } as const
  const outputs = [
    { ...project, id: 'a', published: true },
    { ...project, id: 'b' },
  ]
  const { state, cloud, calls, syncOutputs } = setUp({ outputs })
  state.creationLinks = [{ topicId: 't', version: 0, phase: 'ready', target: 'creative', projectId: project.projectId }]
  cloud.set(project.projectId, projectOf({ id: project.projectId, outputs: [film('c')] }))
  const synced = await syncOutputs(state)
  expect(synced.topics[0]?.outputs.map(({ id }) => id)).toEqual(['a', 'c'])

  // The store carries the mark over.
  for (const output of synced.topics[0]?.outputs ?? []) if (output.id === 'a') output.published = true
  // The kept "a" is not among the project's films, yet it must not count as a difference, or each
  // sync would record the same list again.
  calls.length = 0
  await syncOutputs(synced)
  expect(calls).not.toContain('record_outputs')
})

test('a conversation that opens after another user has signed in ends without a word', async () => {
  const account = fakeAccount()
  const mentorAgent = vi.fn(async () => {
    // The user changes while the request is under way, so the conversation that comes back belongs
    // to the one before.
    account.signIn('b')
    return { id: idOf('1') }
  })
  const setItem = vi.fn()
  vi.stubGlobal('window', { dovrelDesktop: { getSession: account.getSession, mentorAgent } })
  vi.stubGlobal('sessionStorage', { setItem })
  await chatWithMentor('怎么起步？', () => true)
  expect(mentorAgent).toHaveBeenCalledOnce()
  // The question must not be stored, or the next user would find it. The call above also resolves
  // without an error.
  expect(setItem).not.toHaveBeenCalled()
})

test('a mentor who is late moves no user who has gone on, and keeps the question', async () => {
  onTestFinished(dismissAllToasts)
  const { getSession } = fakeAccount()
  const setItem = vi.fn()
  vi.stubGlobal('window', { dovrelDesktop: { getSession, mentorAgent: async () => ({ id: idOf('1') }) } })
  vi.stubGlobal('sessionStorage', { setItem })
  // The second argument says that the user has gone on. The question is stored all the same, and a
  // notice offers to open the conversation.
  await chatWithMentor('怎么起步？', () => false)
  expect(setItem).toHaveBeenCalledOnce()
  expect(toastStore.read()).toMatchObject([{ action: { label: '去聊聊' } }])
})
