import { hasExactly, hasOnly, type PlainRecord } from '#common/checks.ts'
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import type { CoverSource, StaticCoverTemplate } from '#common/creation/templates.ts'
import { messageOf } from '#common/failure.ts'
import { applyCoverDefaults } from '#ui/creation/model/default-settings.ts'
import { coverBriefOf, coverJobBody, coverOfVideo, hasOwnCover } from '#ui/creation/model/requests/bodies.ts'
import {
  initialCoverSelection,
  isCoverAutomatic,
  normalizeCoverSource,
  sameCoverRequest,
} from '#ui/creation/model/templates/cover-requests.ts'
import {
  coverDocumentForRequest,
  coverEditorDocument,
  coverOrderFields,
  parseCoverDocument,
} from '#ui/creation/model/workflow/cover-document.ts'
import type { CoverDocument, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import type { CoverChoice } from './choices.ts'

type Change = Partial<WorkflowState>

/** A cover document without edits. */
export const plainDocument: CoverDocument = { version: 1, style: 0, edits: {}, photo: {} }

/** Whether the template supports a generated person. */
export const isPersonTemplate = ({ id }: { id: string }) => id.startsWith('durazu-cover-')

/** The account's default cover, for a video without a cover of its own; else undefined. */
export function defaultCover(state: WorkflowState, settings: DefaultSettings): Change | undefined {
  if (hasOwnCover(state)) return
  try {
    return applyCoverDefaults(settings)
  } catch {
    // A default that is no longer offered leaves the choice to the user.
    return undefined
  }
}

/** The current cover as the default settings name it. */
export const defaultCoverValue = ({ coverRecipe, coverStyle }: WorkflowState) => coverRecipe || `legacy-${coverStyle}`

/** The description that the cover's texts are about, or were before they were to be written anew. */
const textsFor = (state: WorkflowState) => (state.coverAutomatic === false ? coverBriefOf(state) : state.coverTextsFor)

function freshTemplate(state: WorkflowState, template: StaticCoverTemplate) {
  const { recipe, schema, content, source } = initialCoverSelection(template, {}, state.coverSource)
  return {
    coverRecipe: recipe,
    coverInputSchema: schema,
    coverContent: content,
    coverSource: source,
    coverAutomatic: true,
    coverTextsFor: textsFor(state),
    coverImageAssets: {},
    coverDocument: undefined,
    coverPhotoJobId: undefined,
    coverCandidateCount: 4,
  } satisfies Change
}

/** The shown cover's crop, at the moment that is chosen now. */
export function sourceOfShown({ coverSource }: WorkflowState, snapshot: PlainRecord): CoverSource {
  const made = normalizeCoverSource(snapshot.cover_source)
  return { ...made, frame_time_s: coverSource?.frame_time_s ?? made.frame_time_s }
}

/** What the shown cover was made with, for its own template; undefined if the video was described anew since. */
function fieldsOfShown(state: WorkflowState, template: StaticCoverTemplate): Change | undefined {
  const { snapshot = {} } = coverOfVideo(state) ?? {}
  const isOwn =
    snapshot.cover_recipe === template.id && snapshot.expected_cover_definition_sha256 === template.definition_sha256
  // An edited cover was ordered without a description. Unless noted, only the video's own text is surely unchanged.
  const described = snapshot.text ?? textsFor(state) ?? coverBriefOf({ ...state, coverBrief: undefined })
  if (!isOwn || coverBriefOf(state).trim() !== String(described).trim()) return undefined
  return { ...coverOrderFields(snapshot, [template]), coverSource: sourceOfShown(state, snapshot) }
}

/**
 * Selects a template. Selecting the current one again keeps edited texts and pictures, unless they no longer fit its
 * slots. The shown cover's template brings back what this was made with.
 */
export function chooseTemplate(state: WorkflowState, template: StaticCoverTemplate): Change {
  const isInUse =
    state.coverRecipe === template.id && state.coverInputSchema?.definition_sha256 === template.definition_sha256
  const { text_slots, image_slots = [] } = template
  const keysOf = (slots: readonly { key: string }[]) => slots.map(({ key }) => key)
  const textsFit = state.coverAutomatic !== false || hasExactly(state.coverContent, keysOf(text_slots))
  const picturesFit = hasOnly(state.coverImageAssets, keysOf(image_slots))
  return isInUse && textsFit && picturesFit ? {} : (fieldsOfShown(state, template) ?? freshTemplate(state, template))
}

export const chooseCover = (state: WorkflowState, { template, legacy }: CoverChoice): Change =>
  template
    ? chooseTemplate(state, template)
    : // Keeps the account's default cover from replacing the choice, also when that is the current style.
      { coverStyle: legacy, coverRecipe: '', coverDefaultsApplied: true }

/**
 * A new description has the texts rewritten, and the former one brings them back. A cover that was edited keeps its look
 * on its own template, and is ordered without further candidates.
 */
export function describeVideo(state: WorkflowState, text: string): Change {
  const { snapshot = {} } = state.artifacts.cover ?? {}
  const own = snapshot.cover_recipe === state.coverRecipe ? snapshot : {}
  const editor = coverEditorDocument(own)
  // "使用当前文案" with the same copy is a wish for other texts.
  const isSame = state.coverAutomatic === false && text === coverBriefOf(state)
  const coverTextsFor = isSame ? undefined : textsFor(state)
  return {
    coverBrief: text,
    coverTextsFor,
    coverAutomatic: text !== coverTextsFor || isCoverAutomatic(undefined, state.coverContent),
    coverDocument: parseCoverDocument(state.coverDocument) ?? (editor && coverDocumentForRequest(editor)),
    coverCandidateCount: own.cover_document || own.cover_content_plan ? 1 : 4,
  }
}

/** Whether the shown cover `matches` the settings, and what is `missing` before one can be made of them. */
export function coverStanding(state: WorkflowState): { matches: boolean; missing?: string } {
  const snapshot = state.artifacts.cover?.snapshot
  const isStyled = coverOfVideo(state) !== undefined && !state.coverRecipe && !snapshot?.cover_recipe
  try {
    const body = coverJobBody(state)
    return { matches: isStyled || sameCoverRequest(body, snapshot) }
  } catch (error) {
    return { matches: isStyled, missing: messageOf(error) }
  }
}
