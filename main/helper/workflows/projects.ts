/*
 * Finds or creates the creation project that a step works in, and sets the project's source video.
 * A project already stored with the step comes first, then one from an earlier step, then for work
 * on a video the project that holds it, and last a new one. The choice is written into the step
 * and saved before the project is used, so a later run returns to the same one.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import { referenceOf } from '#common/workflow-steps/references.ts'
import type { StepType } from '#common/workflow-steps/table.ts'
import { type MediaCall, newId, recordOf, ToolFailure } from '../media/frame/index.ts'
import { type FlowStep, rules, type Work } from './flow.ts'

/** Steps on a video that already has a project, unless the user filmed it. */
const onVideo: readonly StepType[] = ['effects', 'cover', 'timeline', 'subtitles']
/** The analysis of the user's material, and the steps that follow from it. */
const analysisSteps: readonly StepType[] = ['analyze', 'transcribe', 'remix_script']

export async function readAsset(call: MediaCall, id: unknown): Promise<PlainRecord> {
  return recordOf(recordOf(await call.request('GET', `/v1/assets/${rules.id(id)}/media`)).asset)
}

/**
 * Takes a bare array or an object with items. Entries that aren't records are dropped, and
 * anything without a list gives an empty one.
 */
export const listOf = (answer: unknown): PlainRecord[] => {
  const items = Array.isArray(answer) ? answer : recordOf(answer).items
  return Array.isArray(items) ? items.filter(isRecord) : []
}

/** The earlier step's project that this step continues. */
function inherited({ flow }: Work, { type, input, depends }: FlowStep): string | null {
  // Takes the first match in flow order that has a project; a matching step without one is passed
  // over.
  const projectOf = (wanted: (step: FlowStep) => boolean) =>
    flow.steps.find(step => wanted(step) && step.project_id)?.project_id ?? null
  const reference = referenceOf(input.reference_id)
  const ofReference = reference && projectOf(({ id }) => id === reference.id)
  // For most types the referenced step decides alone, even if it has no project. Remix steps may
  // also depend on an analysis through other fields, so their dependencies are searched next.
  if (ofReference || (type !== 'remix' && type !== 'remix_script')) return ofReference
  return depends.map(id => projectOf(step => step.id === id && analysisSteps.includes(step.type))).find(Boolean) ?? null
}

/** The project of the video that the step works on. */
async function projectOfVideo({ call }: Work, { reference_id, remix }: PlainRecord): Promise<PlainRecord | null> {
  const isWanted = (asset: unknown) => recordOf(asset).id === reference_id
  // A project matches by its source video. Its outputs count only when the input sets remix to
  // true.
  const found = listOf(await call.request('GET', '/v1/creation/projects')).find(
    ({ source, outputs }) =>
      isWanted(source) ||
      (remix === true && Array.isArray(outputs) && outputs.some(output => isWanted(recordOf(output).asset))),
  )
  if (found) return found
  const { kind } = await readAsset(call, reference_id)
  // Filmed footage may have no project yet, so null lets projectFor create one. Other videos must
  // already belong to a project.
  if (kind !== 'live_video')
    throw new ToolFailure('请选择作品所在项目的原片，或上传实拍原片', 'SOURCE_PROJECT_REQUIRED')
  return null
}

/** The creation project of a step. It is stored with the step before anything is made in it. */
export async function projectFor(
  work: Work,
  step: FlowStep,
  input: PlainRecord,
  mode: CreationMode,
): Promise<PlainRecord> {
  const { call, flow, save } = work
  const read = async (id: string) => recordOf(await call.request('GET', `/v1/creation/projects/${id}`))
  // With creating_project still set, the id is stored but the creation was never confirmed, so
  // reading it could fail. Such a step goes on to the request below.
  if (step.project_id && !step.creating_project) return read(step.project_id)

  const earlier = inherited(work, step)
  if (earlier) {
    step.project_id = earlier
    await save()
    return read(earlier)
  }
  const found = onVideo.includes(step.type) ? await projectOfVideo(work, input) : null
  if (found) {
    step.project_id = rules.id(found.id)
    await save()
    return found
  }

  // A repeated attempt reuses the stored id. If the program is killed after the save, the next run
  // asks for the same project instead of a second one.
  const id = step.project_id ?? newId()
  step.project_id = id
  step.creating_project = true
  await save()
  const project = await call.request('POST', '/v1/creation/projects', { id, mode, name: flow.name })
  // Cleared only after the answer; a request that throws leaves the mark in place for the next
  // run.
  step.creating_project = undefined
  await save()
  return recordOf(project)
}

/** Sets this asset as the project's current video. */
export async function withSource(call: MediaCall, project: PlainRecord, asset: unknown): Promise<PlainRecord> {
  const { id, version, source } = project
  // Nothing is sent if the video is already the source. Otherwise the request carries the version
  // that was read, and callers must go on with the returned record, not the one passed in.
  if (recordOf(source).id === asset) return project
  const body = { expected_version: version as number, asset_id: rules.id(asset) }
  return recordOf(await call.request('POST', `/v1/creation/projects/${rules.id(id)}/source`, body))
}
