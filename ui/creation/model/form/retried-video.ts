import { isRecord } from '#common/checks.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { creationJobBody, type VideoIntent, videoIntentOf, voiceOverBody } from './intents.ts'
import { defaultModelOf, inEffect, modelsForScene } from './models.ts'
import { initialCreationForm, withoutLead } from './prompts.ts'

/** What an order asks for, without what differs between two orders of the same video. */
function askedFor({ body, voiceInput }: Pick<VideoIntent, 'body' | 'voiceInput'>): unknown {
  const { expected_catalog_version: _, source_revision: __, audio_id, prompt, commerce, ...settings } = body
  const sound = body.voice_mode === 'template' ? [voiceInput.reference_id, voiceInput.text] : audio_id
  return JSON.parse(JSON.stringify([settings, withoutLead(prompt), sound ?? null, commerce && inEffect(commerce)]))
}

/** Whether the project's form still asks for the video of an order. */
function asksForSame(project: CreationProject, catalog: ModelCatalog, order: VideoIntent): boolean {
  const { mode, draft } = project
  const form = initialCreationForm(defaultModelOf(catalog, mode), mode, draft.form)
  const model = modelsForScene(catalog, mode).find(({ id }) => id === form.modelId)
  const now = model && { body: creationJobBody(project, form, model), voiceInput: voiceOverBody(project, form) }
  return now !== undefined && deepEqual(askedFor(now), askedFor(order))
}

/**
 * The project after its failed video was ordered again in "我的作品": it waits for that job. Unchanged when the failed
 * job isn't its last one, or the form asks for another video by now.
 */
export function withRetriedVideo(
  project: CreationProject,
  catalog: ModelCatalog | null,
  failedId: string,
  jobId: string,
): CreationProject {
  const { generationFailure: failure } = project.draft
  const failed = isRecord(failure) ? { draft: { videoIntent: failure.order } } : undefined
  const orders = [videoIntentOf(project), failed && videoIntentOf(failed)]
  const order = orders.find(order => order?.jobId === failedId)
  if (!order || !catalog || !asksForSame(project, catalog, order)) return project
  const videoIntent: VideoIntent = { ...order, jobId, terminal: false }
  return { ...project, draft: { ...project.draft, videoIntent, generationFailure: undefined } }
}
