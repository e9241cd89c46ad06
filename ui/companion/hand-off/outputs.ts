import { isRecord } from '#common/checks.ts'
import type { CompanionState, CreationLink, TopicOutput } from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { Failure, messageOf, statusOf } from '#common/failure.ts'
import type { GrowthState } from '#ui/articles/request.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { readProjectDraft } from '#ui/creation/model/projects/drafts.ts'
import { reopenRouteFor } from '#ui/creation/model/projects/routes.ts'
import type { HandOffNeeds } from './needs.ts'

type Finished = Pick<TopicOutput, 'id' | 'target' | 'status'>

/** Videos that a project has used on its way, not made. */
const ingredients = ['reference', 'avatar', 'voice']

/**
 * The finished videos of a project, as a topic keeps them. Those of an earlier source count, too: a look at another
 * version must not take a video, or the note that it was published, off its topic.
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

/** The id of the copy that the writing forms of a project have brought forth last. */
export function finishedCopyOf(draft: unknown): string | null {
  const workflow = isRecord(draft) && isRecord(draft.workflow) ? draft.workflow : {}
  const { copyCreationResult: result } = workflow
  const isFinished = isRecord(result) && typeof result.id === 'string' && result.id && result.text
  return isFinished ? String(result.id) : null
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

  const isGone = (error: unknown) => statusOf(error) === 404 || messageOf(error) === '文章不存在'

  return {
    /** Records on the topics what their projects have brought forth since; the state afterwards. */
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
          const outputs = await own.finishedOf(link, account.scope.ownerId, state)
          const stored = topic.outputs.filter(output => output.target === target && output.projectId === projectId)
          const isSame = stored.length === outputs.length && stored.every(({ id }, index) => id === outputs[index]?.id)
          if (!isSame) latest = await own.operation('record_outputs', { topicId, target, projectId, outputs })
        } catch (error) {
          // A project that was deleted takes nothing from the others.
          if (!isGone(error)) throw error
        }
      }
      return latest
    },

    /** Opens the screen on which something finished was left. */
    async openOutput(target: CreationTargetId, projectId: string): Promise<void> {
      if (target === 'wechat')
        return navigate({ to: '/wechat-growth/$view', params: { view: 'write' }, search: { article: projectId } })
      await workspace.flush()
      const project = await workspace.selectProject(projectId)
      if (!project) throw new Failure('原工程暂时无法读取')
      const to = reopenRouteFor(projectId, [project])
      if (!to) throw new Failure('原工程类型无法识别')
      await navigate({ to })
    },
  }
}
