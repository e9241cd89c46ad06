import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type CreationMode, creationModeLabels } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { digitalProjectAvatarMode, digitalProjectDraft, spokenPartOf } from '../../model/projects/digital.ts'
import { isUnfinished } from '../../model/projects/unfinished.ts'
import { currentHeartfeltOutput, heartfeltDraftOf } from '../heartfelt.ts'

/** What the user has written and chosen, in the drafts of all modes but digital-human videos. */
const own = [
  ...['heartfelt', 'intelligentRemix', 'liveEditor', 'keepSound', 'form', 'candidate', 'candidateFor', 'newName'],
  ...['commerceDirector', 'commerceStep', 'commerceContextPrefilled', 'commerceContextTouched', 'companionTopicId'],
]

/** The members of those that belong to orders and results, which were deleted with the project. */
const orders: Readonly<Record<string, readonly string[]>> = {
  heartfelt: ['intent', 'openIntents', 'output', 'earlierOutputs'],
  intelligentRemix: [
    ...['pending', 'jobId', 'selected', 'submitted', 'submittedAssets'],
    ...['aiIntent', 'derivedIntent', 'transcriptIntent'],
  ],
}

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})
const without = (value: unknown, names: readonly string[] = []) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).filter(([name]) => !names.includes(name))) : value

/** The draft with which a new project takes the place of a deleted one. */
export function draftForNewProject(project: Pick<CreationProject, 'mode' | 'draft'>): PlainRecord {
  const { mode, draft } = project
  if (mode !== 'digital') {
    // A plan without a script would be looked up for ever.
    const isPlanned = recordOf(draft.commerceDirector).status === 'succeeded'
    const kept = own.filter(name => name in draft && (isPlanned || name !== 'commerceDirector'))
    return Object.fromEntries(kept.map(name => [name, without(draft[name], orders[name])]))
  }
  const results = ['artifacts', 'voicePreview', 'voicePreviewFingerprint']
  // Paid texts that only this computer has.
  const { copyHistory = [] } = recordOf(draft.workflow)
  const fresh = digitalProjectDraft(digitalProjectAvatarMode(project), {
    ...recordOf(without(spokenPartOf(project), results)),
    copyHistory,
  })
  const { companionTopicId } = draft
  return {
    ...fresh,
    ...(companionTopicId !== undefined && { companionTopicId }),
    digitalProject: { ...fresh.digitalProject, ...recordOf(without(draft.digitalProject, ['completedAt'])) },
  }
}

const isMode = (value: unknown): value is CreationMode => typeof value === 'string' && value in creationModeLabels

/** Whether a remix was taken on to packaging, and no other script was written since, nor paid for and not yet adopted. */
function isRemixed({ remixConfirmed, intelligentRemix }: PlainRecord): boolean {
  const { script = '', aiSuggestion, transcriptText } = recordOf(intelligentRemix)
  const isNewest = isRecord(remixConfirmed) && ['', remixConfirmed.text].includes(String(script).trim())
  return isNewest && !aiSuggestion && !transcriptText
}

/** Whether the text has become a film: who deletes that deletes no work in progress. */
function isFilmed({ mode, draft }: Pick<CreationProject, 'mode' | 'draft'>): boolean {
  if (mode === 'heartfelt') return currentHeartfeltOutput(heartfeltDraftOf({ draft })) !== undefined
  if (mode === 'live' && isRemixed(draft)) return true
  if (mode !== 'digital') return Boolean(draft.selectedOutputId || recordOf(draft.videoIntent).jobId)
  const { copy, artifacts } = recordOf(draft.workflow)
  const { audio, avatar } = recordOf(artifacts)
  return isRecord(avatar) && recordOf(recordOf(audio).snapshot).text === copy
}

/** The same for a project of which only the stored draft is left; undefined if no text in it waits for its film. */
export function restOfDeleted(stored: PlainRecord): Pick<CreationProject, 'mode' | 'draft'> | undefined {
  const mode = recordOf(stored.workflow).creationMode
  if (!isMode(mode) || isFilmed({ mode, draft: stored })) return undefined
  const rest = { mode, draft: draftForNewProject({ mode, draft: stored }) }
  const unmade = { id: '', name: '', version: 0, source: null, source_revision: 0, outputs: [] }
  return isUnfinished({ ...unmade, ...rest }) ? rest : undefined
}
