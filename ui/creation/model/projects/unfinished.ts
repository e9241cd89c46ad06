import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { hasPendingVideoIntent } from '../form/intents.ts'
import { initialCreationForm, withoutLead } from '../form/prompts.ts'
import { openingOf } from '../workflow/copy-history.ts'
import { titleSourceText } from './binding.ts'
import { nameOf } from './name.ts'

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const isWritten = (value: unknown) => typeof value === 'string' && value.trim() !== ''
const anyWritten = (record: PlainRecord, ...names: readonly string[]) => names.some(name => isWritten(record[name]))

/**
 * Whether "我的作品" lists the project's video. An order counts, since the result may not have reached the list of
 * projects. The source of a heartfelt project is only its input.
 */
const hasFilm = ({ mode, outputs, draft }: CreationProject) =>
  outputs.some(({ role }) => role === 'video' || (role === 'source' && mode !== 'heartfelt')) ||
  recordOf(draft.videoIntent).jobId !== undefined

/** Whether the user has dropped the digital human for a new text, voice or person, and has no new video yet. */
function hasBegunAnew({ mode, source, draft }: CreationProject): boolean {
  const { artifacts, pendingJobs } = recordOf(draft.workflow)
  const isThere = source !== null && source.available !== false
  return mode === 'digital' && isThere && !recordOf(artifacts).avatar && !recordOf(pendingJobs).avatar
}

/** Whether a digital-human project holds a copy, inputs for one, or paid results before the video. */
function holdsCopy({ workflow }: PlainRecord): boolean {
  const { copy, copyHistory, copyCreation, copyCreationResult, voicePreview, artifacts } = recordOf(workflow)
  const { audio, outfit } = recordOf(artifacts)
  return (
    isWritten(copy) ||
    // Paid texts that aren't in the cloud's history yet.
    (Array.isArray(copyHistory) && copyHistory.length > 0) ||
    anyWritten(recordOf(copyCreation), 'topic', 'idea', 'hook') ||
    Boolean(copyCreationResult || voicePreview || audio || outfit)
  )
}

/** Whether the user has filled in the video form. Texts that were filled in automatically don't count. */
function holdsBrief(mode: CreationMode, draft: PlainRecord): boolean {
  const form = recordOf(draft.form)
  const { prompt, refs, video, shots } = form
  const brief = recordOf(form.commerce)
  const touched = Array.isArray(draft.commerceContextTouched) ? draft.commerceContextTouched : []
  const isOwn = draft.commerceContextPrefilled !== true || touched.includes('description')
  const readyMade = () => initialCreationForm(undefined, mode, { refs: refs ?? [], video: video ?? null }).prompt
  return (
    anyWritten(form, 'intent', 'speechText') ||
    (isWritten(prompt) && withoutLead(String(prompt)) !== withoutLead(readyMade())) ||
    (Array.isArray(shots) && shots.some(shot => isWritten(recordOf(shot).prompt))) ||
    isWritten(brief.speechText) ||
    (isOwn && isWritten(brief.description)) ||
    isWritten(draft.candidate) ||
    isRecord(draft.commerceDirector)
  )
}

function holdsRemix({ intelligentRemix }: PlainRecord): boolean {
  const remix = recordOf(intelligentRemix)
  return anyWritten(remix, 'script', 'brief', 'aiSuggestion', 'transcriptText', 'jobId') || isRecord(remix.pending)
}

/** Whether a project holds the user's work but no finished or ordered video, so that "我的作品" doesn't list it. */
export function isUnfinished(project: CreationProject): boolean {
  const { mode, draft } = project
  if (hasFilm(project) && !hasBegunAnew(project)) return false
  if (mode === 'digital') return holdsCopy(draft)
  if (mode === 'heartfelt') return isWritten(recordOf(draft.heartfelt).text)
  if (mode === 'live') return holdsRemix(draft)
  return holdsBrief(mode, draft) || hasPendingVideoIntent(project)
}

/** The time of the last change in milliseconds; undefined for drafts of older versions. */
export const lastChangeOf = ({ draft: { changedAt } }: Pick<CreationProject, 'draft'>): number | undefined =>
  typeof changedAt === 'number' ? changedAt : undefined

/** What tells a project from others of its mode: the beginning of its text, or its name if it has none. */
export function labelOf(project: CreationProject): string {
  const { mode, draft } = project
  // Projects of filmed footage are named by the user.
  if (mode === 'live') return nameOf(project)
  const text = mode === 'digital' ? recordOf(draft.workflow).copy : titleSourceText(project)
  return (typeof text === 'string' && openingOf(text.trim())) || nameOf(project)
}

/** The unfinished projects of a mode, most recently changed first. */
export const unfinishedProjects = (projects: readonly CreationProject[], mode: CreationMode): CreationProject[] =>
  projects
    .filter(project => project.mode === mode && isUnfinished(project))
    .sort((a, b) => (lastChangeOf(b) ?? 0) - (lastChangeOf(a) ?? 0))
