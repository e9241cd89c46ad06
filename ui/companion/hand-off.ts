import { type ArticlePatch, type GrowthArticle, untitled } from '#common/articles/records.ts'
import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import {
  type CompanionState,
  type CompanionTopic,
  type CopyVariant,
  type CreationLink,
  type CreationVariant,
  type TopicOutput,
  variantOf,
} from '#common/companion/state.ts'
import { type CreationTargetId, findTarget } from '#common/companion/targets.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure, isGone, messageOf } from '#common/failure.ts'
import type { GrowthState, requestWechatGrowth } from '#ui/articles/request.ts'
import { accountIfAny, type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import type { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { commerceBriefDefaults, creationFormDefaults } from '#ui/creation/model/form/form.ts'
import { digitalProjectDraft } from '#ui/creation/model/projects/digital.ts'
import {
  knownProjects,
  parseStoredDraft,
  readProjectDraft,
  seedProjectDraft,
} from '#ui/creation/model/projects/drafts.ts'
import { reopenRouteFor } from '#ui/creation/model/projects/routes.ts'
import { storageKeys } from '#ui/creation/model/projects/storage.ts'
import type { CompanionReference } from '#ui/creation/model/workflow/copy-records.ts'
import type { CrashSafeStorage } from '#ui/creation/workspace/projects/crash-safe-storage.ts'
import { restOfDeleted } from '#ui/creation/workspace/projects/deleted-elsewhere.ts'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects/projects.ts'
import { leaveHandOff } from '#ui/helper/mentor-hand-off.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { CompanionOperation } from './calendar-request.ts'

/** Opening another project remounts the page, so none of these may be tied to a component. */
export type HandOffNeeds = {
  session: ReadSession
  operation: CompanionOperation
  articles: typeof requestWechatGrowth
  projects: Pick<typeof creationApi, 'create' | 'project'>
  workspace: Pick<WorkspaceOperations, 'flush' | 'selectProject' | 'whileOpening'>
  storage: CrashSafeStorage
  navigate: typeof navigate
  /** A random UUID. */
  newId(): string
}

/**
 * Whether the user still waits where the work was ordered. Otherwise it isn't opened: that would discard what is being
 * typed on another screen, or open that screen's question about unsaved changes under the user's hands.
 */
type IsAwaited = () => boolean

const modes = {
  digital: 'digital',
  creative: 'creative',
  store: 'store_visit',
  copy: 'digital',
} as const satisfies Partial<Record<CreationTargetId, CreationMode>>
type ProjectTarget = keyof typeof modes

/** The longest description that a store video takes. */
const MOST_DESCRIPTION = 1000
const MOST_TITLE = 200

/** The title of the article or project, which is shorter than the calendar allows. */
const workTitleOf = ({ title }: CompanionTopic): string => title.slice(0, MOST_TITLE)

/** The topic as a text, which prefills the idea or prompt of a creation screen. */
const briefOf = ({ title, angle, goal, prompt }: CompanionTopic): string =>
  [title, angle, goal && `内容要求：${goal}`, prompt].filter(Boolean).join('\n')

/** The finished or reference text of a topic; empty if it is only an idea. */
const sourceTextOf = ({ copy, referenceText }: CompanionTopic): string => copy || referenceText

/** The initial draft of the project made from a topic. `copy` is the script of a digital-human video. */
function seedOf(topic: CompanionTopic, target: CreationTargetId, variant: CreationVariant, copy: string): PlainRecord {
  const companionTopicId = topic.id
  const brief = briefOf(topic)
  if (target === 'creative' || target === 'store') {
    const form = { ...creationFormDefaults(), intent: brief, prompt: brief }
    if (target === 'creative') return { form, companionTopicId }
    const commerce = {
      ...commerceBriefDefaults(),
      description: brief.slice(0, MOST_DESCRIPTION),
      speechText: sourceTextOf(topic),
      speechEnabled: false,
    }
    return { form: { ...form, commerce }, companionTopicId }
  }
  const draft = digitalProjectDraft('video')
  const workflow = {
    ...draft.workflow,
    copyTitle: topic.title,
    copyCreation: { idea: brief, topic: topic.title, hook: '', expanded: false, useContext: true },
  }
  if (target === 'digital') return { ...draft, companionTopicId, workflow: { ...workflow, copy } }
  const companionReference: CompanionReference = {
    topicId: topic.id,
    title: topic.title,
    text: sourceTextOf(topic),
    instructions: brief,
    mode: variant === 'default' ? 'original' : variant,
  }
  return { ...draft, companionTopicId, workflow: { ...workflow, copy: '', companionReference } }
}

/** The initial content of the article made from a topic; null if the article has been worked on already. */
function articleSeedOf(topic: CompanionTopic, article: GrowthArticle): ArticlePatch | null {
  const { title, angle, prompt } = topic
  const isUntouched =
    Object.keys(article.writing ?? {}).length === 0 && article.blocks.length === 0 && article.title === untitled
  if (!isUntouched) return null
  return {
    title: workTitleOf(topic),
    writing: { tab: '自定义', title, angle, composer: prompt || angle, reference: sourceTextOf(topic) },
  }
}

type Finished = Pick<TopicOutput, 'id' | 'target' | 'status'>

/** Words in the roles of videos that a project uses as material. */
const ingredients = ['reference', 'avatar', 'voice']

/**
 * The finished videos of a project, as recorded on its topic. Videos of earlier source revisions count, too: otherwise
 * viewing another version would remove a video and its "published" mark from the topic.
 */
export function finishedVideoOutputs(project: CreationProject, target: CreationTargetId): Finished[] {
  const ids = project.outputs
    .filter(({ job_id, role, asset }) => {
      const isShown = asset.kind === 'video' && asset.available !== false
      return job_id && isShown && !ingredients.some(word => role.includes(word))
    })
    .map(({ asset }) => asset.id)
  return [...new Set(ids)].map(id => ({ id, target, status: 'succeeded' }))
}

/** The id of the last copy that was generated in a project; null without one. */
function finishedCopyOf(draft: unknown): string | null {
  const workflow = isRecord(draft) && isRecord(draft.workflow) ? draft.workflow : {}
  const { copyCreationResult: result } = workflow
  const isFinished = isRecord(result) && typeof result.id === 'string' && result.id && result.text
  return isFinished ? String(result.id) : null
}

const isDeleted = (error: unknown) => isGone(error) || messageOf(error) === '文章不存在'

/** For `catch`: undefined in place of a deleted project or article. */
function unlessDeleted(error: unknown): undefined {
  if (!isDeleted(error)) throw error
}

export function createOutputs({ session, operation, articles, projects, workspace, storage, navigate }: HandOffNeeds) {
  async function articleOutput({ projectId: articleId }: CreationLink, { tasks }: GrowthState): Promise<string | null> {
    const { blocks, revisionId } = await articles('read', { articleId })
    const isWritten = tasks.some(task => task.articleId === articleId && task.result?.blocks?.length)
    return blocks.length > 0 && isWritten ? revisionId : null
  }

  async function finishedOf(link: CreationLink, ownerId: string, state: GrowthState | null): Promise<Finished[]> {
    const { target, projectId } = link
    const single = (id: string | null): Finished[] => (id === null ? [] : [{ id, target, status: 'succeeded' }])
    if (target === 'wechat') return state ? single(await articleOutput(link, state)) : []
    const project = await projects.project(projectId)
    if (target !== 'copy') return finishedVideoOutputs(project, target)
    return single(finishedCopyOf(readProjectDraft(storage, ownerId, projectId) ?? project.draft))
  }

  async function openWork(target: CreationTargetId, projectId: string, isAwaited: IsAwaited): Promise<void> {
    if (target === 'wechat') {
      await articles('read', { articleId: projectId })
      if (!isAwaited()) return
      return navigate({ to: '/wechat-growth/$view', params: { view: 'write' }, search: { article: projectId } })
    }
    if (target === 'xiaohongshu') throw new Failure('原工程类型无法识别')
    await workspace.flush()
    if (!isAwaited()) return
    await workspace.whileOpening(modes[target], async isThere => {
      const project = await workspace.selectProject(projectId)
      if (!project) throw new Failure('原工程暂时无法读取')
      const to = reopenRouteFor(project.id, [project])
      if (!to) throw new Failure('原工程类型无法识别')
      if (isThere()) await navigate({ to })
    })
  }

  return {
    /** Records the results of the linked projects on their topics. Resolves to the new state. */
    async syncOutputs(companion: CompanionState): Promise<CompanionState> {
      const account = await signedIn(session)
      const own = account.bind({ articles, finishedOf, operation })
      const hasArticles = companion.creationLinks.some(({ target }) => target === 'wechat')
      const state = hasArticles ? await own.articles('state') : null
      let latest = companion
      for (const link of companion.creationLinks) {
        const { topicId, target, projectId } = link
        const topic = latest.topics.find(({ id }) => id === topicId)
        if (!topic) continue
        try {
          const finished = await own.finishedOf(link, account.scope.ownerId, state)
          const stored = topic.outputs.filter(output => output.target === target && output.projectId === projectId)
          // What was published stays so after the cloud's copy has expired, or another text was written.
          const published = stored.filter(({ id, published }) => published && !finished.some(each => each.id === id))
          const outputs = [...published.map(({ id }) => ({ id, target, status: 'succeeded' as const })), ...finished]
          const isSame = stored.length === outputs.length && stored.every(({ id }, index) => id === outputs[index]?.id)
          if (!isSame) latest = await own.operation('record_outputs', { topicId, target, projectId, outputs })
        } catch (error) {
          // A deleted project is skipped.
          if (!isDeleted(error)) throw error
        }
      }
      return latest
    },

    /** Opens the article or project in which a result was made. Resolves to false if it was deleted. */
    openOutput: (target: CreationTargetId, projectId: string, isAwaited: IsAwaited): Promise<boolean> =>
      openWork(target, projectId, isAwaited).then(
        () => true,
        error => unlessDeleted(error) ?? false,
      ),
  }
}

const CHANGED = '登录账号已变化，请重新操作'

function tellWaiting({ id }: CompanionTopic, target: CreationTargetId): false {
  const place = { to: '/ip-companion/$view', params: { view: 'calendar' }, search: { topic: id } } as const
  toast.info(`${findTarget(target)?.name}随时可以打开`, {
    description: '它在内容日历的选题里等你。',
    duration: 10_000,
    action: { label: '去打开', run: () => void navigate(place) },
  })
  return false
}

/**
 * Opens the article or project of a topic, and creates it first if needed. Its id is reserved in the calendar before
 * the creation, so that a retry after an interruption continues with the same one. If the user no longer waits for it,
 * it stays closed, a notice leads back to the topic, and the answer is false.
 */
export function createStart({ navigate, newId, storage, ...needs }: HandOffNeeds) {
  /** Opens the first screen for this kind of project. */
  async function open(target: ProjectTarget, variant: CreationVariant, { draft }: CreationProject): Promise<void> {
    if (target === 'creative') return navigate({ to: '/creative' })
    if (target === 'store') return navigate({ to: '/store-visit' })
    const { workflow } = draft
    const copy = isRecord(workflow) && typeof workflow.copy === 'string' ? workflow.copy : ''
    if (target === 'digital' && copy.trim()) return navigate({ to: '/copy' })
    const isRemake = target === 'copy' && variant !== 'original'
    return navigate({ to: '/industry', search: { mode: isRemake ? 'reference' : 'idea' } })
  }

  return async function start(
    topic: CompanionTopic,
    target: CreationTargetId,
    isAwaited: IsAwaited,
    wanted: CopyVariant = 'original',
  ): Promise<boolean> {
    const account = await signedIn(needs.session, { sentence: CHANGED })
    const { ownerId } = account.scope
    const { operation, articles } = account.bind({ operation: needs.operation, articles: needs.articles })
    const projects = account.bind(needs.projects)
    const workspace = account.bind(needs.workspace)

    if (target === 'xiaohongshu') throw new Failure('小红书创作模块正在规划中，选题已保留')
    const variant: CreationVariant = target === 'copy' ? wanted : 'default'
    const creation = { topicId: topic.id, target, variant, version: topic.version }
    const freshId = () => (target === 'wechat' ? newId() : newId().replaceAll('-', ''))
    const isOwn = (link: CreationLink) => link.topicId === topic.id && link.target === target
    function linkIn({ creationLinks }: CompanionState): CreationLink {
      const link = creationLinks.findLast(each => isOwn(each) && variantOf(each) === variant)
      if (!link) throw new Failure('陪跑数据响应无效')
      return link
    }
    const reserved = await operation('reserve_creation', { ...creation, projectId: freshId() })
    const { creationLinks } = reserved
    const link = linkIn(reserved)
    /** Links the topic to another project or article, because its own was deleted. */
    const relink = async (projectId: string) =>
      linkIn(await operation('reserve_creation', { ...creation, projectId, replaces: link.projectId }))
    const finish = (projectId: string) => operation('link_creation', { ...creation, projectId })

    async function makeArticle(creationId: string): Promise<string> {
      const article = await articles('create', { kind: 'article', accountId: null, creationId })
      const { articleId, revisionId } = article
      const patch = articleSeedOf(topic, article)
      if (patch) await articles('save', { articleId, revisionId, patch })
      await finish(articleId)
      return articleId
    }

    /** The copy written from the same topic, used as the script of a digital-human video. */
    async function writtenCopy(): Promise<string> {
      const written = creationLinks.findLast(
        each => each.topicId === topic.id && each.target === 'copy' && variantOf(each) === 'original',
      )
      if (written?.phase !== 'ready') return ''
      await projects.project(written.projectId).catch(unlessDeleted)
      const draft = readProjectDraft(storage, ownerId, written.projectId)
      const copy = isRecord(draft?.workflow) ? draft.workflow.copy : undefined
      return finishedCopyOf(draft) && typeof copy === 'string' && copy.trim() ? copy : ''
    }

    const draftOf = (id: string): PlainRecord | undefined => {
      const stored = parseStoredDraft(storage.getItem(storageKeys.projectDraft(ownerId, id)))
      return stored.state === 'read' ? stored.draft : undefined
    }

    /** The project in which the workspace goes on with what was written in the deleted one. */
    const successorOf = (kind: ProjectTarget) =>
      knownProjects(storage, ownerId).find(id => {
        const { companionTopicId, workflow } = draftOf(id) ?? {}
        if (companionTopicId !== topic.id || creationLinks.some(({ projectId }) => projectId === id)) return false
        const { creationMode, companionReference } = isRecord(workflow) ? workflow : {}
        const written = isRecord(companionReference) ? companionReference.mode : 'default'
        return creationMode === modes[kind] && written === variant
      })

    async function makeProject(kind: ProjectTarget, id: string): Promise<void> {
      const { draft } = await projects.create(modes[kind], id, workTitleOf(topic))
      const copy = sourceTextOf(topic) || (kind === 'digital' ? await writtenCopy() : '')
      await storage.ready
      // Texts that were written in a deleted project may be paid for.
      const deleted = id === link.projectId ? undefined : draftOf(link.projectId)
      const rest = deleted && restOfDeleted(deleted)?.draft
      const seed = Object.keys(draft).length > 0 ? draft : (rest ?? seedOf(topic, kind, variant, copy))
      seedProjectDraft(storage, ownerId, id, seed)
      // The draft must be on disk before the link becomes "ready": a ready link is never seeded again.
      await storage.settled()
      await finish(id)
    }

    if (target === 'wechat') {
      const articleOf = async ({ phase, projectId }: CreationLink) =>
        phase === 'ready' ? (await articles('read', { articleId: projectId })).articleId : makeArticle(projectId)
      const article = (await articleOf(link).catch(unlessDeleted)) ?? (await articleOf(await relink(freshId())))
      if (!isAwaited()) return tellWaiting(topic, target)
      await navigate({ to: '/wechat-growth/$view', params: { view: 'write' }, search: { article } })
      return true
    }

    const make = async ({ phase, projectId }: CreationLink) => {
      if (phase !== 'ready') await makeProject(target, projectId)
      return projectId
    }
    await workspace.flush()
    const made = await make(link).catch(unlessDeleted)
    if (!isAwaited()) return tellWaiting(topic, target)
    return needs.workspace.whileOpening(modes[target], async isThere => {
      let project = made === undefined ? made : await workspace.selectProject(made).catch(unlessDeleted)
      if (project !== null && project?.id !== link.projectId) {
        const next = await relink(project?.id ?? successorOf(target) ?? freshId())
        // An older main process keeps the link to the deleted project.
        if (next.projectId !== link.projectId) project = await workspace.selectProject(await make(next))
      }
      if (!project) throw new Failure('原创作工程暂时无法打开，选题已保留')
      if (!isThere()) return tellWaiting(topic, target)
      await open(target, variant, project)
      return true
    })
  }
}

/**
 * Opens a new conversation with the mentor, with the question in its composer. If the user no longer waits for it, a
 * notice leads there.
 */
export async function chatWithMentor(prompt: string, isAwaited: IsAwaited): Promise<void> {
  const bridge = getDesktopBridge()
  const account = await accountIfAny(bridge.getSession)
  // Outside the desktop program the bridge lacks this method.
  if (!('mentorAgent' in bridge) || !account) throw new Failure('请在桌面客户端使用Kessa老师')
  const created = await bridge.mentorAgent({ operation: 'create' })
  if (!(await account.isStill())) return
  if (!isRecord(created) || !isId(created.id)) throw new Failure('导师对话未能打开，请重试')
  leaveHandOff(account.scope.ownerId, { sessionId: created.id, prompt })
  const go = () => navigate({ to: '/mentor' })
  if (isAwaited()) return go()
  toast.info('Kessa老师来了', { duration: 10_000, action: { label: '去聊聊', run: () => void go() } })
}
