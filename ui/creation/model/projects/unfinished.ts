import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { initialCreationForm } from '../form/form.ts'
import { hasPendingVideoIntent } from '../form/intents.ts'

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const isWritten = (value: unknown) => typeof value === 'string' && value.trim() !== ''
const anyWritten = (record: PlainRecord, ...names: readonly string[]) => names.some(name => isWritten(record[name]))

/**
 * "我的作品" shows its film, from the order on: what the cloud finishes later doesn't reach the list of known projects.
 * The video of a heartfelt project is only what it begins with.
 */
const hasFilm = ({ mode, outputs, draft }: CreationProject) =>
  outputs.some(({ role }) => role === 'video' || (role === 'source' && mode !== 'heartfelt')) ||
  recordOf(draft.videoIntent).jobId !== undefined

/** A new text, voice or person has put the digital human away: what is paid for since then belongs to no film yet. */
function hasBegunAnew({ mode, source, draft }: CreationProject): boolean {
  const { artifacts, pendingJobs } = recordOf(draft.workflow)
  const isThere = source !== null && source.available !== false
  return mode === 'digital' && isThere && !recordOf(artifacts).avatar && !recordOf(pendingJobs).avatar
}

/** The steps of a digital human: its copy, what the copy is written from, and what is paid for before the film. */
function holdsCopy({ workflow }: PlainRecord): boolean {
  const { copy, copyHistory, copyCreation, copyCreationResult, voicePreview, artifacts } = recordOf(workflow)
  const { audio, outfit } = recordOf(artifacts)
  return (
    isWritten(copy) ||
    // Paid texts that the history dialog hasn't taken to the cloud yet.
    (Array.isArray(copyHistory) && copyHistory.length > 0) ||
    anyWritten(recordOf(copyCreation), 'topic', 'idea', 'hook') ||
    Boolean(copyCreationResult || voicePreview || audio || outfit)
  )
}

/** The form of the generated videos. What the program has filled in by itself is no work of the user's. */
function holdsBrief(mode: CreationMode, draft: PlainRecord): boolean {
  const form = recordOf(draft.form)
  const { prompt, refs, video, shots } = form
  const brief = recordOf(form.commerce)
  const touched = Array.isArray(draft.commerceContextTouched) ? draft.commerceContextTouched : []
  const isOwn = draft.commerceContextPrefilled !== true || touched.includes('description')
  const readyMade = () => initialCreationForm(undefined, mode, { refs: refs ?? [], video: video ?? null }).prompt
  return (
    anyWritten(form, 'intent', 'speechText') ||
    (isWritten(prompt) && prompt !== readyMade()) ||
    (Array.isArray(shots) && shots.some(shot => isWritten(recordOf(shot).prompt))) ||
    isWritten(brief.speechText) ||
    (isOwn && isWritten(brief.description)) ||
    isWritten(draft.candidate) ||
    isRecord(draft.commerceDirector)
  )
}

function holdsRemix({ intelligentRemix }: PlainRecord): boolean {
  const remix = recordOf(intelligentRemix)
  return anyWritten(remix, 'script', 'brief', 'aiSuggestion', 'jobId') || isRecord(remix.pending)
}

/** Whether a project holds text or something paid for, but no film, ready or ordered: no list of works leads back to it. */
export function isUnfinished(project: CreationProject): boolean {
  const { mode, draft } = project
  if (hasFilm(project) && !hasBegunAnew(project)) return false
  if (mode === 'digital') return holdsCopy(draft)
  if (mode === 'heartfelt') return isWritten(recordOf(draft.heartfelt).text)
  if (mode === 'live') return holdsRemix(draft)
  return holdsBrief(mode, draft) || hasPendingVideoIntent(project)
}

/** When the user last changed something, in milliseconds; nothing for drafts from before this was noted. */
export const lastChangeOf = ({ draft: { changedAt } }: Pick<CreationProject, 'draft'>): number | undefined =>
  typeof changedAt === 'number' ? changedAt : undefined

/** The unfinished projects of a mode, the one that was changed last first. */
export const unfinishedProjects = (projects: readonly CreationProject[], mode: CreationMode): CreationProject[] =>
  projects
    .filter(project => project.mode === mode && isUnfinished(project))
    .sort((a, b) => (lastChangeOf(b) ?? 0) - (lastChangeOf(a) ?? 0))
