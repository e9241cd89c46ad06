/*
 * Takes a topic of the calendar to the screen where its work is made. A call binds the cloud calls
 * to the signed-in account, reserves an id, and then reuses the linked work or creates and seeds
 * it, finishing the link last. Articles go through the article calls, while the other targets
 * share projects, local drafts and the workspace. Nothing is kept here between calls: the reserved
 * link tells the next press where to go on.
 */
import { isRecord } from '#common/checks.ts'
import {
  type CompanionTopic,
  type CopyVariant,
  type CreationLink,
  type CreationVariant,
  variantOf,
} from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure } from '#common/failure.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { readProjectDraft, seedProjectDraft } from '#ui/creation/model/projects/drafts.ts'
import type { HandOffNeeds } from './needs.ts'
import { finishedCopyOf } from './outputs.ts'
import { articleSeedOf, seedOf, sourceTextOf, workTitleOf } from './seeds.ts'

/**
 * Targets that become workspace projects, with the mode each is created in. A copy is a digital
 * project too, so the code below tells the two apart by target, not by mode.
 */
const modes = {
  digital: 'digital',
  creative: 'creative',
  store: 'store_visit',
  copy: 'digital',
} as const satisfies Partial<Record<CreationTargetId, CreationMode>>
type ProjectTarget = keyof typeof modes

const CHANGED = '登录账号已变化，请重新操作'

/**
 * Opens what is made from a topic, or makes it first. Its id is reserved before anything exists: whatever breaks off
 * goes on with the same project when the user presses again.
 */
export function createStart({ navigate, newId, storage, ...needs }: HandOffNeeds) {
  /** The screen where a project of this kind begins. */
  async function open(target: ProjectTarget, variant: CreationVariant, { draft }: CreationProject): Promise<void> {
    if (target === 'creative') return navigate({ to: '/creative' })
    if (target === 'store') return navigate({ to: '/store-visit' })
    const { workflow } = draft
    const copy = isRecord(workflow) && typeof workflow.copy === 'string' ? workflow.copy : ''
    // A video that already has its text skips the idea step. Blank text counts as none.
    if (target === 'digital' && copy.trim()) return navigate({ to: '/copy' })
    // A digital video has the variant 'default', which also differs from 'original', hence the
    // check of the target.
    const isRemake = target === 'copy' && variant !== 'original'
    return navigate({ to: '/industry', search: { mode: isRemake ? 'reference' : 'idea' } })
  }

  return async function start(
    topic: CompanionTopic,
    target: CreationTargetId,
    wanted: CopyVariant = 'original',
  ): Promise<void> {
    const account = await signedIn(needs.session, { sentence: CHANGED })
    const { ownerId } = account.scope
    const { operation, articles } = account.bind({ operation: needs.operation, articles: needs.articles })
    const projects = account.bind(needs.projects)
    const workspace = account.bind(needs.workspace)

    // Refused before the reservation, so that no link is left behind.
    if (target === 'xiaohongshu') throw new Failure('小红书创作模块正在规划中，选题已保留')
    const variant: CreationVariant = target === 'copy' ? wanted : 'default'
    const creation = { topicId: topic.id, target, variant, version: topic.version }
    // This id is only an offer: the code below uses link.projectId from the answer, which can stem
    // from an earlier press.
    const fresh = target === 'wechat' ? newId() : newId().replaceAll('-', '')
    const { creationLinks } = await operation('reserve_creation', { ...creation, projectId: fresh })
    const isOwn = (link: CreationLink) => link.topicId === topic.id && link.target === target
    // One topic can have a copy link for each variant, so topic and target alone could find the
    // wrong project.
    const link = creationLinks.find(each => isOwn(each) && variantOf(each) === variant)
    if (!link) throw new Failure('陪跑数据响应无效')
    const isReady = link.phase === 'ready'
    const finish = (projectId: string) => operation('link_creation', { ...creation, projectId })

    async function makeArticle(creationId: string): Promise<string> {
      const article = await articles('create', { kind: 'article', accountId: null, creationId })
      const { articleId, revisionId } = article
      const patch = articleSeedOf(topic, article)
      if (patch) await articles('save', { articleId, revisionId, patch })
      await finish(articleId)
      return articleId
    }

    /** The copy that was written from the same topic, for a video that would begin without one. */
    async function writtenCopy(): Promise<string> {
      const written = creationLinks.find(
        each => each.topicId === topic.id && each.target === 'copy' && variantOf(each) === 'original',
      )
      if (written?.phase !== 'ready') return ''
      await projects.project(written.projectId)
      const draft = readProjectDraft(storage, ownerId, written.projectId)
      const copy = isRecord(draft?.workflow) ? draft.workflow.copy : undefined
      return finishedCopyOf(draft) && typeof copy === 'string' && copy.trim() ? copy : ''
    }

    async function makeProject(kind: ProjectTarget, id: string): Promise<void> {
      const { draft } = await projects.create(modes[kind], id, workTitleOf(topic))
      // The topic's own source text wins; the written copy is looked for just when that is empty.
      const copy = sourceTextOf(topic) || (kind === 'digital' ? await writtenCopy() : '')
      await storage.ready
      // A draft that already has fields is kept, so going on after a break doesn't overwrite it
      // with the seed.
      const seed = Object.keys(draft).length > 0 ? draft : seedOf(topic, kind, variant, copy)
      seedProjectDraft(storage, ownerId, id, seed)
      // A ready link is never seeded again, so a kill must not take the brief.
      await storage.settled()
      await finish(id)
    }

    if (target === 'wechat') {
      const article = isReady ? link.projectId : await makeArticle(link.projectId)
      return navigate({ to: '/wechat-growth/$view', params: { view: 'write' }, search: { article } })
    }
    // If this fails, the hand-off stops before a project is made or selected, and the reserved
    // link serves the next press.
    await workspace.flush()
    if (!isReady) await makeProject(target, link.projectId)
    const project = await workspace.selectProject(link.projectId)
    if (!project) throw new Failure('原创作工程暂时无法打开，选题已保留')
    return open(target, variant, project)
  }
}
