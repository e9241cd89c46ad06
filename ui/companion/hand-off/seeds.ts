import { type ArticlePatch, type GrowthArticle, untitled } from '#common/articles/records.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { CompanionTopic, CreationVariant } from '#common/companion/state.ts'
import type { CreationTargetId } from '#common/companion/targets.ts'
import { commerceBriefDefaults, creationFormDefaults } from '#ui/creation/model/form/form.ts'
import { digitalProjectDraft } from '#ui/creation/model/projects/digital.ts'
import type { CompanionReference } from '#ui/creation/model/workflow/copy-records.ts'

/** What the store description of a video holds. */
const MOST_DESCRIPTION = 1000
const MOST_TITLE = 200

/** The title of what is made from a topic: articles and projects take a shorter one than the calendar. */
export const workTitleOf = ({ title }: CompanionTopic): string => title.slice(0, MOST_TITLE)

/** What is to be made, in words: the idea, wish and prompt that a screen starts from. */
export const briefOf = ({ title, angle, goal, prompt }: CompanionTopic): string =>
  [title, angle, goal && `内容要求：${goal}`, prompt].filter(Boolean).join('\n')

/** The text that a topic brings along; empty when it is only an idea. */
export const sourceTextOf = ({ copy, referenceText }: CompanionTopic): string => copy || referenceText

/** The first draft of the project that is made from a topic. `copy` is what a talking video starts with. */
export function seedOf(
  topic: CompanionTopic,
  target: CreationTargetId,
  variant: CreationVariant,
  copy: string,
): PlainRecord {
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

/** What an article is given to start from; null for one that somebody has begun to work on. */
export function articleSeedOf(topic: CompanionTopic, article: GrowthArticle): ArticlePatch | null {
  const { title, angle, prompt } = topic
  const isUntouched =
    Object.keys(article.writing ?? {}).length === 0 && article.blocks.length === 0 && article.title === untitled
  if (!isUntouched) return null
  return {
    title: workTitleOf(topic),
    writing: { tab: '自定义', title, angle, composer: prompt || angle, reference: sourceTextOf(topic) },
  }
}
